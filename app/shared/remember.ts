/**
 * Keeps the results of a pure function of an address. The same few thousand tabs are asked about again and again,
 * and naming a page costs two digests. Long addresses are rare, and not worth their memory.
 */
export function remember<Result>(
  compute: (raw: unknown) => Result,
  { most = 6000, longest = 1000 } = {},
): (raw: unknown) => Result {
  // What nobody asked for while `recent` filled up goes with `older`.
  let recent = new Map<string, Result>();
  let older = new Map<string, Result>();
  return (raw) => {
    if (typeof raw !== 'string' || raw.length > longest) return compute(raw);
    const known = recent.get(raw);
    if (known !== undefined) return known;
    const result = older.get(raw) ?? compute(raw);
    if (recent.size >= most) {
      older = recent;
      recent = new Map();
    }
    recent.set(raw, result);
    return result;
  };
}
