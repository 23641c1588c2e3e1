const MOST = 6000;
const LONGEST = 1000;

/**
 * Keeps the results of a pure function of an address, or of a part of one. The same few thousand tabs are asked about
 * again and again, and naming a page costs two digests. Long addresses are rare, and not worth their memory.
 */
export function remember<Input, Result>(compute: (raw: Input) => Result): (raw: Input) => Result {
  // What nobody asked for while `recent` filled up goes with `older`.
  let recent = new Map<string, Result>();
  let older = new Map<string, Result>();
  return (raw) => {
    if (typeof raw !== 'string' || raw.length > LONGEST) return compute(raw);
    const known = recent.get(raw);
    if (known !== undefined) return known;
    const result = older.get(raw) ?? compute(raw);
    if (recent.size >= MOST) {
      older = recent;
      recent = new Map();
    }
    recent.set(raw, result);
    return result;
  };
}
