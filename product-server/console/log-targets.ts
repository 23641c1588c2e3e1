// What the log's targets are called. The log itself keeps no names: they are looked up when somebody reads it, as far as
// that reader may see the thing, and go with its author's account. Comments and chat lines have none.
import { PUBLIC_KINDS } from '../../app/shared/moderation/public-parts.ts';
import { nameOfThing } from '../../app/shared/moderation/thing-names.ts';

/** A kind that isn't here is shown as it comes. */
const WORDS: Readonly<Record<string, string>> = {
  user: 'Konto',
  guest: 'Gast',
  group: 'Gruppe',
  setting: 'Einstellungen',
  message: 'Servicemeldung',
  institution: 'Institution',
  contract: 'Vertrag',
  order: 'Bestellung',
  payment: 'Zahlung',
  'payment-dispute': 'Zahlungskonflikt',
  'payment-provider': 'Zahlungsanbieter',
  cancellation: 'Kündigung',
  export: 'Export',
  content: 'Beitrag',
  comment: 'Kommentar',
  rating: 'Bewertung',
  'profile-post': 'Profilbeitrag',
  'profile-comment': 'Profilkommentar',
  'profile-media': 'Profilmedium',
  chat: 'Chatnachricht',
  report: 'Meldung',
  appeal: 'Einspruch',
  feedback: 'Rückmeldung',
  case: 'Archivvorgang',
  backup: 'Systemsicherung',
  mirror: 'Lokale Sicherung',
  'ai-access': 'KI-Zugang',
  'page-state': 'Arbeitsstand',
  question: 'Rückfrage',
  development: 'Entwicklungsauftrag',
};

const SETTINGS: Readonly<Record<string, string>> = {
  operating: 'Betrieb',
  'site-discovery': 'Sichtbarkeit',
  'level-access': 'Stufenfreigaben',
  'level-ups': 'Aufstiegsmeldungen',
  xp: 'Aktionsgewichte',
  addresses: 'Adressvorschläge',
  billing: 'Tarife & Abrechnung',
  'support-links': 'Beitragslinks',
  mirror: 'Lokale Sicherung',
  'help-assistant': 'Produkthilfe',
  'development-worker': 'Entwicklungsarbeiter',
  'service-messages': 'Fehlerregeln & Vorlagen',
  'submission-chromium': 'Einreichung im Chrome Web Store',
  'submission-firefox': 'Einreichung bei Firefox Add-ons',
};

/** What the log's reader may see, as queries get it. */
export interface LogReader {
  /**
   * The parts as `public-parts.ts` names them, in JSON lists: what the reader may see while it is there, and once it is
   * deleted.
   */
  readonly parts: string;
  readonly archived: string;
  /** The reader's id: nobody learns here who reported or deleted their own things. */
  readonly self: string;
}
const within = (part: string, parts: string) => `instr(${parts}, '"' || ${part} || '"') > 0`;

/** Stars are called like what they are for. */
const rated = (kind: string, target: string) => `CASE ${kind}
  WHEN 'content' THEN (SELECT title FROM layer_contents WHERE id = ${target})
  WHEN 'website' THEN (SELECT url FROM layers WHERE id = ${target})
  WHEN 'user' THEN (SELECT username FROM accounts WHERE id = ${target}) END`;
const COPIED = `CASE copy.kind WHEN 'content' THEN record ->> 'title' WHEN 'profile-media' THEN record ->> 'name'
  WHEN 'rating' THEN ${rated("record ->> 'kind'", "record ->> 'target'")} END`;
const payerIn = (table: string) => `(SELECT username FROM ${table} AS paid JOIN accounts ON accounts.id = paid.account
  WHERE paid.id = operator_log.target)`;
/** A comment is called by the title of what it stands below. */
const REPORTED = `iif(reports.kind IN ('comment', 'profile-comment') AND title <> '',
  replace('${nameOfThing({ kind: 'comment', title: '%' })}', '%', title), title)`;

/** `nameOf` makes words of a thing's title and its author's id. Deleted things have both in the archive's copy. */
function nameFor({ parts, archived, self }: LogReader, nameOf: (title: string, author: string) => string): string {
  const isVisibleCopy = (part: string) => `${within(part, archived)} AND copy.author IS NOT ${self}`;
  return `CASE operator_log.kind
    WHEN 'setting' THEN '${JSON.stringify(SETTINGS)}' ->> operator_log.target
    WHEN 'user' THEN (SELECT username FROM accounts WHERE id = operator_log.target)
    WHEN 'guest' THEN (SELECT name FROM guests WHERE id = operator_log.target)
    WHEN 'institution' THEN (SELECT name FROM institutions WHERE id = operator_log.target)
    WHEN 'group' THEN (SELECT name FROM operator_groups WHERE id = operator_log.target)
    WHEN 'contract' THEN ${payerIn('contracts')}
    WHEN 'order' THEN ${payerIn('orders')}
    WHEN 'payment' THEN (SELECT label FROM bookings WHERE bookings.id = operator_log.target)
    WHEN 'appeal' THEN (SELECT coalesce(username, guests.name) FROM appeals
      LEFT JOIN accounts ON accounts.id = substr(person, 3) LEFT JOIN guests ON guests.id = person
      WHERE appeals.id = operator_log.target)
    WHEN 'report' THEN (SELECT ${nameOf(REPORTED, 'reports.author')} FROM reports
      WHERE reports.id = operator_log.target AND ${within('part', parts)} AND reports.author IS NOT ${self})
    WHEN 'case' THEN (SELECT ${nameOf(COPIED, 'copy.author')}
      FROM deletion_cases AS cases CROSS JOIN protected_copies AS copy USING (number)
      WHERE cases.removal = operator_log.target AND ${isVisibleCopy('part')})
    ELSE coalesce(
      iif(operator_log.kind = 'content', (SELECT ${nameOf('title', 'author')} FROM layer_contents
        WHERE id = operator_log.target AND ${within('type', parts)}), NULL),
      iif(operator_log.kind = 'rating', (SELECT ${nameOf(rated('kind', 'rating_names.target'), 'account')} FROM rating_names
        WHERE id = operator_log.target AND ${within("'rating'", parts)}), NULL),
      iif(${within('operator_log.kind', `'${JSON.stringify(PUBLIC_KINDS)}'`)}, (SELECT ${nameOf(COPIED, 'copy.author')}
        FROM protected_copies AS copy WHERE copy.target = operator_log.target AND copy.kind = operator_log.kind
          AND ${isVisibleCopy("iif(copy.kind = 'content', record ->> 'type', copy.kind)")}
        ORDER BY number DESC LIMIT 1), NULL)) END`;
}

const KIND = `coalesce('${JSON.stringify(WORDS)}' ->> operator_log.kind, operator_log.kind)`;
const target = (name: string) => `iif(operator_log.kind IS NULL, '—', concat_ws(' · ', ${KIND},
  iif(operator_log.target IS NULL, 'Gelöschtes Konto', nullif(${name}, '')), operator_log.target))`;

/** For queries: the kind of what a row of the log is about, its name where it has one, and its id. */
export const targetFor = (reader: LogReader): string => target(nameFor(reader, (title) => title));
/** All that such a row is found by: also who did it, and whose the thing is. */
export const searchedFor = (reader: LogReader): string => {
  const usernameOf = (id: string) => `(SELECT username FROM accounts WHERE id = ${id})`;
  const name = nameFor(reader, (title, author) => `concat_ws(' ', ${title}, ${usernameOf(author)})`);
  return `concat_ws(' ', action, ${usernameOf('actor')}, ${target(name)})`;
};
