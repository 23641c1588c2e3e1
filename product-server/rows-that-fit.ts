// The app takes only so much of an account's answer: of a list that may grow for years, it gets the newest rows.

const REPLY_LIMIT = 16_384;
/** In bytes: what `ok`, the list's name and its brackets take. */
const FRAME = 100;

const bytesOf = (value: unknown) => Buffer.byteLength(JSON.stringify(value));

/** The first rows that fit into one answer, beside all else that it says. */
export function rowsThatFit<Row>(rows: readonly Row[], beside: object): Row[] {
  let left = REPLY_LIMIT - FRAME - bytesOf(beside);
  const fitting: Row[] = [];
  for (const row of rows) {
    left -= bytesOf(row) + 1;
    if (left < 0) break;
    fitting.push(row);
  }
  return fitting;
}
