// What a message to users may be, whoever writes it: an operator for once, or an owner for each error of a kind.
import {
  array,
  boolean,
  check,
  exactOptional,
  type InferOutput,
  literal,
  maxLength,
  minLength,
  nullable,
  object,
  picklist,
  pipe,
  readonly,
  record,
  regex,
  string,
  transform,
  trim,
  union,
} from 'valibot';
import { BODY_LENGTH, MOST_ACCOUNTS, TITLE_LENGTH } from '../../app/shared/console/messages-actions.ts';
import { SURFACES } from '../../app/shared/support/help.ts';
import {
  ERROR_CODES,
  PLAIN_ACTIONS,
  SEVERITIES,
  SHORTEST_COOLDOWN,
  safeLink,
  type WordsIn,
} from '../../app/shared/support/service-messages.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { id, whole } from '../schemas.ts';

const HOUR = 3600;
const DAY = 24 * HOUR;
/** These refusals are for operators, in German. */
const forOperators = (message: string) => message as Text;

const NO_TEXT = forOperators('Bitte einen deutschen Titel und Text eingeben.');
const TOO_LONG = forOperators('Ein Titel darf 140 Zeichen haben, ein Text 4.000.');
const text = (length: number) => pipe(string(), trim(), maxLength(length, TOO_LONG));
const textFields = { title: text(TITLE_LENGTH), body: text(BODY_LENGTH) };
const german = object({
  title: pipe(textFields.title, minLength(1, NO_TEXT)),
  body: pipe(textFields.body, minLength(1, NO_TEXT)),
});
const other = exactOptional(object(textFields));
/** A translation that is only begun stays with its draft, and goes out once it is whole. */
const texts = pipe(
  object({ de: german, en: other, es: other, fr: other }),
  transform(({ de, ...others }): WordsIn => {
    const begun = Object.entries(others).filter(([, { title, body }]) => title || body);
    return { de, ...Object.fromEntries(begun) };
  }),
);
const severity = picklist(SEVERITIES);
const platforms = pipe(array(picklist(SURFACES)), readonly());
const version = nullable(
  pipe(
    string(),
    regex(/^\d{1,5}(?:\.\d{1,5}){2}$/, forOperators('Eine App-Version hat drei Zahlen, zum Beispiel 0.68.0.')),
  ),
);
const link = pipe(
  string(),
  check((href) => safeLink(href) !== null, forOperators('Der Link muss auf eine öffentliche Seite von Tivora führen.')),
);
const action = union(
  [object({ kind: literal('link'), href: link }), object({ kind: picklist(PLAIN_ACTIONS) })],
  forOperators('Der Link muss auf eine öffentliche Seite von Tivora führen.'),
);

export const draft = {
  texts,
  severity,
  messageAction: action,
  targets: object({
    mode: picklist(['all', 'users']),
    userIds: pipe(array(id), maxLength(MOST_ACCOUNTS, forOperators('Bitte höchstens 100 Konten auswählen.'))),
    platforms: pipe(platforms, minLength(1, forOperators('Bitte mindestens eine Plattform wählen.'))),
    minVersion: version,
    maxVersion: version,
  }),
  /** In seconds: how long the message stands from its publication on. */
  ttl: whole(HOUR, 7 * DAY),
};

const rule = object({
  enabled: boolean(),
  template: string(),
  cooldownSeconds: whole(SHORTEST_COOLDOWN, DAY),
  ttlSeconds: whole(60, DAY),
  platforms,
});
export const messageSettings = object({
  enabled: boolean(),
  websiteEnabled: boolean(),
  pollSeconds: whole(10, 120),
  maxAutomaticPerHour: whole(1, 12),
  rules: record(picklist(ERROR_CODES), rule),
  templates: record(string(), object({ id: string(), texts, severity, action })),
});
export type MessageSettings = InferOutput<typeof messageSettings>;
