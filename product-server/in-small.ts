// Searching without regard to capital letters.

/** SQL for a text in small letters: SQLite itself knows only those of English. */
export const inSmall = (text: string): string =>
  `replace(replace(replace(lower(${text}), 'Ä', 'ä'), 'Ö', 'ö'), 'Ü', 'ü')`;
