// What the log's targets are called. The log itself keeps no names: they are looked up when somebody reads it.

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

const NAME = `CASE kind
  WHEN 'setting' THEN '${JSON.stringify(SETTINGS)}' ->> target
  WHEN 'user' THEN (SELECT username FROM accounts WHERE id = target)
  WHEN 'guest' THEN (SELECT name FROM guests WHERE id = target)
  WHEN 'institution' THEN (SELECT name FROM institutions WHERE id = target)
  WHEN 'group' THEN (SELECT name FROM operator_groups WHERE id = target) END`;

/** From a row's columns `kind` and `target`: its kind, its name where it has one, and its id. */
export const TARGET = `iif(kind IS NULL, '—', concat_ws(' · ', coalesce('${JSON.stringify(WORDS)}' ->> kind, kind),
  iif(target IS NULL, 'Gelöschtes Konto', ${NAME}), target))`;

const named = (names: Readonly<Record<string, string>>) => (word: string) =>
  Object.keys(names).filter((key) => names[key]?.toLowerCase().includes(word));
/** The kinds, and the settings, that are meant by a word in small letters. */
export const kindsNamed = named(WORDS);
export const settingsNamed = named(SETTINGS);
