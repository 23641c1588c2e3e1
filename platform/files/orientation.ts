// Cameras note how they were held, and browsers turn the picture by that.

const ORIENTATION = 0x0112;
/** A single short number: browsers pass over any other. */
const SHORT = 3;
/** In bytes. */
const [HEAD, ENTRY] = [8, 12];

/** Gives nothing for notes that are damaged, or turn nothing: else 2 to 8, and from 5 on the picture lies on its side. */
export function orientationIn(notes: Buffer): number | undefined {
  const order = notes.toString('latin1', 0, 4);
  const little = order === 'II*\0';
  if (!little && order !== 'MM\0*') return undefined;
  const short = (at: number) => (little ? notes.readUInt16LE(at) : notes.readUInt16BE(at));
  const long = (at: number) => (little ? notes.readUInt32LE(at) : notes.readUInt32BE(at));
  const list = notes.length >= HEAD ? long(4) : notes.length;
  const entries = list + 2 <= notes.length ? short(list) : 0;
  for (let at = list + 2, left = entries; left > 0 && at + ENTRY <= notes.length; at += ENTRY, left--) {
    if (short(at) !== ORIENTATION || short(at + 2) !== SHORT || long(at + 4) !== 1) continue;
    const orientation = short(at + 8);
    if (orientation > 1 && orientation <= 8) return orientation;
  }
  return undefined;
}
