// Which member a free text names, in SQL and by index: strangers write there, too.

/** How many words of a text count. */
const MOST = 10;
const BETWEEN = [',', ';', ':', '/'];
const AROUND = `.!?()[]<>"„“”‚‘’»«#@`;

/** Gives the whole text and its first words, each as `word`. */
function wordsIn(text: string): string {
  const spaced = BETWEEN.reduce((sql, sign) => `replace(${sql}, '${sign}', ' ')`, `replace(${text}, char(160), ' ')`);
  const even = Array(3)
    .fill("'  '")
    .reduce((sql, two) => `replace(${sql}, ${two}, ' ')`, `trim(${spaced})`);
  const list = `'[' || json_quote(${text}) || ',' || replace(json_quote(${even}), ' ', '","') || ']'`;
  return `(SELECT key, value, trim(value, '${AROUND}') AS word FROM json_each(${list}) WHERE key <= ${MOST})`;
}

/** Finds one account at most: a contract or a document says more than a name, which may be any word. */
export function memberNamedIn(text: string): string {
  const words = wordsIn(text);
  return `coalesce(
    (SELECT account FROM ${words} JOIN contracts ON contracts.id = lower(word) ORDER BY key LIMIT 1),
    (SELECT account FROM ${words} JOIN bookings ON label IN (value, word) ORDER BY key LIMIT 1),
    (SELECT accounts.id FROM ${words} JOIN accounts ON username IN (value, word)
      ORDER BY EXISTS (SELECT 1 FROM contracts WHERE account = accounts.id) DESC, key LIMIT 1))`;
}
