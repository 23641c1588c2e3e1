// Where somebody has been with the address bar. The website view remembers that by itself; the web app has none.

export function createAddressHistory() {
  const addresses: string[] = [];
  let position = -1;
  return {
    /** Adds an address, and forgets those that lay ahead. */
    add(address: string): void {
      if (addresses[position] !== address) addresses.splice(++position, Infinity, address);
    },
    at: (steps: number): string | undefined => addresses[position + steps],
    go(steps: number): void {
      position += steps;
    },
    clear(): void {
      addresses.length = 0;
      position = -1;
    },
  };
}
