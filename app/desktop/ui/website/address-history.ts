// Where somebody has been with the address bar. The website view remembers that by itself; the web app has none.

export function createAddressHistory() {
  const addresses: string[] = [];
  let here = -1;
  return {
    /** What lay ahead is forgotten. */
    add(address: string): void {
      if (addresses[here] !== address) addresses.splice(++here, Infinity, address);
    },
    at: (steps: number): string | undefined => addresses[here + steps],
    go(steps: number): void {
      here += steps;
    },
    clear(): void {
      addresses.length = 0;
      here = -1;
    },
  };
}
