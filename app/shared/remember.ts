/**
 * Keeps the results of a pure function of an address. The same few thousand tabs are asked about again and again,
 * and naming a page costs two digests. Long addresses are rare, and not worth their memory.
 */
export function remember<Result>(
  compute: (raw: unknown) => Result,
  { most = 12_000, longest = 1000 } = {},
): (raw: unknown) => Result {
  const known = new Map<string, Result>();
  return (raw) => {
    if (typeof raw !== 'string' || raw.length > longest) return compute(raw);
    const found = known.get(raw);
    if (found !== undefined) return found;
    const result = compute(raw);
    if (known.size >= most) {
      // In the order in which they came: the oldest goes.
      const [oldest] = known.keys();
      if (oldest !== undefined) known.delete(oldest);
    }
    known.set(raw, result);
    return result;
  };
}
