// Reads CBOR (RFC 8949) as far as the devices that hold passkeys write it: whole numbers, bytes, texts, lists and maps,
// each with its length ahead.

export type Cbor = number | string | boolean | null | Buffer | readonly Cbor[] | CborMap;
export type CborMap = ReadonlyMap<Cbor, Cbor>;

const DEEPEST = 8;

export class CborError extends Error {}

/** Gives the value that begins there, and where it ends. */
export function readCbor(bytes: Buffer, start = 0, depth = 0): { readonly value: Cbor; readonly end: number } {
  let at = start;
  const take = (length: number) => {
    const part = bytes.subarray(at, at + length);
    if (part.length < length || depth > DEEPEST) throw new CborError('Cut off');
    at += length;
    return part;
  };
  const inner = () => {
    const { value, end } = readCbor(bytes, at, depth + 1);
    at = end;
    return value;
  };
  const first = take(1).readUInt8();
  const [kind, short] = [first >> 5, first & 31];
  const size = short < 24 ? 0 : [1, 2, 4][short - 24];
  if (size === undefined) throw new CborError('Not for us');
  const number = size === 0 ? short : take(size).readUIntBE(0, size);
  const value = (): Cbor => {
    switch (kind) {
      case 0:
        return number;
      case 1:
        return -1 - number;
      case 2:
        return take(number);
      case 3:
        return take(number).toString('utf8');
      // Each entry takes a byte at least: a length that lies ends with the bytes.
      case 4: {
        const list: Cbor[] = [];
        while (list.length < number) list.push(inner());
        return list;
      }
      case 5: {
        const map = new Map<Cbor, Cbor>();
        for (let entry = 0; entry < number; entry++) map.set(inner(), inner());
        return map;
      }
      default: {
        const plain = kind === 7 && size === 0 ? { 20: false, 21: true, 22: null }[number] : undefined;
        if (plain === undefined) throw new CborError('Not for us');
        return plain;
      }
    }
  };
  return { value: value(), end: at };
}
