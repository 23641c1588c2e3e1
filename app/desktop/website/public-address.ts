// Which network addresses the whole internet reaches. Stricter than the rules for host names:
// a name of the public can lead to a machine in this house.

const PRIVATE_V4: readonly (readonly [network: string, bits: number])[] = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.0.2.0', 24],
  ['192.88.99.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['198.51.100.0', 24],
  ['203.0.113.0', 24],
  ['224.0.0.0', 3],
];

const number = (address: string) => address.split('.').reduce((sum, octet) => sum * 256 + Number(octet), 0);

export function publicAddress(text: string): boolean {
  if (/^(?:\d{1,3}\.){3}\d{1,3}$/.test(text)) {
    // "999.1.1.1" lies in no private network, but it is no address either.
    if (URL.parse(`http://${text}/`)?.hostname !== text) return false;
    const address = number(text);
    return !PRIVATE_V4.some(([network, bits]) => {
      const size = 2 ** (32 - bits);
      return Math.floor(address / size) === Math.floor(number(network) / size);
    });
  }
  if (!/^[0-9a-f:.]+$/i.test(text) || !URL.canParse(`http://[${text}]/`)) return false;
  const [first = 0, second = 0] = text.split(':').map((group) => Number.parseInt(group || '0', 16));
  if (first < 0x2000 || first >= 0x3ff0) return false;
  // Tunnels, documentation and the addresses of the old transition to version 6.
  return first !== 0x2002 && !(first === 0x2001 && (second <= 0x1ff || second === 0xdb8));
}
