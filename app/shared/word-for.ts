// What a table says for a key from outside, which may be one that it doesn't know, or `constructor`.
type Table<Value> = Readonly<Record<string, Value>>;

/** The table's own value for a key; nothing for one that it doesn't know. */
export const ownOf = <Value>(table: Table<Value>, key: string): Value | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined;

/** The word for a key. One that we have no word for is shown as it comes. */
export const wordFor = (words: Table<string>, key: string): string => ownOf(words, key) ?? key;
