// What the operators' file has to be like. What it leaves out has its usual value.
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
  record,
  regex,
  string,
  trim,
  union,
} from 'valibot';
import { SURFACES } from '../../app/shared/support/help.ts';
import { ERROR_CODES, PLAIN_ACTIONS, SEVERITIES, safeLink } from '../../app/shared/support/service-messages.ts';
import { id, whole } from '../shapes.ts';

const HOUR = 3600;
const DAY = 24 * HOUR;

const text = (length: number) => pipe(string(), trim(), minLength(1), maxLength(length));
const words = object({ title: text(140), body: text(4000) });
const texts = object({ de: words, en: exactOptional(words), es: exactOptional(words), fr: exactOptional(words) });
const severity = exactOptional(picklist(SEVERITIES), 'info');
const platforms = exactOptional(pipe(array(picklist(SURFACES)), minLength(1)), () => [...SURFACES]);
const version = exactOptional(nullable(pipe(string(), regex(/^\d{1,5}(?:\.\d{1,5}){2}$/))), null);
const link = pipe(
  string(),
  check((href) => safeLink(href) !== null, 'no public page of ours'),
);
const action = exactOptional(
  union([object({ kind: literal('link'), href: link }), object({ kind: picklist(PLAIN_ACTIONS) })]),
  { kind: 'none' },
);

const message = object({
  id,
  texts,
  severity,
  messageAction: action,
  targets: exactOptional(
    object({
      mode: exactOptional(picklist(['all', 'users']), 'all'),
      userIds: exactOptional(pipe(array(id), maxLength(100)), []),
      platforms,
      minVersion: version,
      maxVersion: version,
    }),
    {},
  ),
  /** In seconds, from its publication. */
  ttl: exactOptional(whole(60, 7 * DAY), DAY),
});
export type Draft = InferOutput<typeof message>;

const rule = object({
  enabled: exactOptional(boolean(), true),
  template: string(),
  cooldownSeconds: exactOptional(whole(300, DAY), HOUR),
  ttlSeconds: exactOptional(whole(60, DAY), HOUR),
  platforms,
});
const settings = pipe(
  object({
    enabled: exactOptional(boolean(), true),
    websiteEnabled: exactOptional(boolean(), true),
    pollSeconds: exactOptional(whole(10, 120), 60),
    maxAutomaticPerHour: exactOptional(whole(1, 12), 3),
    rules: exactOptional(record(picklist(ERROR_CODES), rule), {}),
    templates: exactOptional(record(string(), object({ texts, severity, action })), {}),
  }),
  check(
    ({ rules, templates }) => Object.values(rules).every(({ template }) => Object.hasOwn(templates, template)),
    'a rule names a template that is missing',
  ),
);

export const said = object({
  settings: exactOptional(settings, {}),
  messages: exactOptional(
    pipe(
      array(message),
      check((all) => new Set(all.map((each) => each.id)).size === all.length, 'two messages have the same id'),
    ),
    [],
  ),
});
export type Said = InferOutput<typeof said>;
