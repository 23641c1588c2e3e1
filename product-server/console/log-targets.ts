// What the log's targets are called. The log itself keeps no names: they are looked up when somebody reads it.

/** A kind that isn't here is shown as it comes. */
const WORDS: Readonly<Record<string, string>> = {
  user: 'Konto',
  guest: 'Gast',
  group: 'Gruppe',
  setting: 'Einstellungen',
  content: 'Beitrag',
  comment: 'Kommentar',
  rating: 'Bewertung',
  'profile-post': 'Profilbeitrag',
  'profile-comment': 'Profilkommentar',
  'profile-media': 'Profilmedium',
};

/** Of those that have one, from the column `target`. */
export const TARGET_NAME = `CASE kind
  WHEN 'user' THEN (SELECT username FROM accounts WHERE id = target)
  WHEN 'guest' THEN (SELECT name FROM guests WHERE id = target)
  WHEN 'group' THEN (SELECT name FROM operator_groups WHERE id = target) END`;

export const GONE = 'Gelöschtes Konto';

export function targetText(kind: unknown, id: unknown, name: unknown): string {
  if (kind === null) return '—';
  const word = WORDS[String(kind)] ?? String(kind);
  if (id === null) return `${word} · ${GONE}`;
  return [word, name, id].filter((part) => part !== null).join(' · ');
}

/** The kinds that are meant by a word, in small letters. */
export const kindsNamed = (word: string): string[] =>
  Object.keys(WORDS).filter((kind) => WORDS[kind]?.toLowerCase().includes(word));
