// What the operators tell people: its records on their way, and what a page takes of them. Times are Unix seconds.

import type { Traits } from '../action-traits.ts';
import { MAKER_HOST } from '../build-settings.ts';
import { isRecord } from '../is-record.ts';
import { isServerId } from '../server-ids.ts';
import type { Language } from '../texts/language.ts';
import type { Surface } from './help.ts';

/** The most urgent severity stands first. */
export const SEVERITIES = ['critical', 'attention', 'info'] as const;
export type Severity = (typeof SEVERITIES)[number];

/** The errors that a page reports of itself. */
export const ERROR_CODES = [
  'update-failed',
  'update-integrity',
  'server-slow',
  'server-offline',
  'app-repair-needed',
] as const;
export type ErrorCode = (typeof ERROR_CODES)[number];
export const isErrorCode = (value: unknown): value is ErrorCode => ERROR_CODES.some((code) => code === value);

/** The one button that a message may bring. Nothing happens before it is pressed. */
export const PLAIN_ACTIONS = ['none', 'open-help', 'open-updates', 'check-update', 'app-repair'] as const;
export type MessageAction =
  { readonly kind: (typeof PLAIN_ACTIONS)[number] } | { readonly kind: 'link'; readonly href: string };

export const RECEIPTS = ['shown', 'acknowledged', 'action-clicked', 'action-succeeded', 'action-failed'] as const;
export type Receipt = (typeof RECEIPTS)[number];

const KINDS = ['manual', 'automatic', 'local'] as const;

export interface OperatorMessage {
  readonly id: string;
  /** Written by an operator, made by the server for an error, or by the page itself while there is no server. */
  readonly kind: (typeof KINDS)[number];
  readonly severity: Severity;
  readonly title: string;
  readonly body: string;
  readonly published: number;
  readonly expires: number;
  readonly action: MessageAction;
  readonly language?: Language;
  /** The error behind an automatic or local message. */
  readonly errorCode?: ErrorCode;
}

export type Words = { readonly title: string; readonly body: string };
export type WordsIn = { readonly de: Words } & { readonly [Other in Exclude<Language, 'de'>]?: Words };

/** The words that may go out: where a language lacks a title or a text, its readers get German instead. */
export function wholeIn({ de, ...others }: WordsIn): WordsIn {
  const whole = Object.entries(others).filter(([, { title, body }]) => title && body);
  return { de, ...Object.fromEntries(whole) };
}

export interface OperatorTemplate {
  readonly texts: WordsIn;
  readonly severity: Severity;
  readonly action: MessageAction;
}

export interface OperatorRule {
  readonly enabled: boolean;
  readonly template: string;
  readonly cooldownSeconds: number;
  readonly ttlSeconds: number;
  readonly platforms: readonly Surface[];
}

export interface OperatorSettings {
  readonly enabled: boolean;
  readonly websiteEnabled: boolean;
  readonly pollSeconds: number;
  readonly maxAutomaticPerHour: number;
  readonly rules: Readonly<Partial<Record<ErrorCode, OperatorRule>>>;
  readonly templates: Readonly<Record<string, OperatorTemplate>>;
}

/** What a page says of itself with each request. */
export interface OperatorClientInfo {
  readonly client: string;
  readonly platform: Surface;
  readonly version: string | null;
  readonly language: Language;
  readonly capabilities: {
    readonly operatorMessages: 1;
    readonly appRepair: 0 | 1;
    readonly nativeWindows: boolean;
    readonly checkUpdate: boolean;
  };
}

export interface OperatorEvent {
  readonly id: string;
  readonly code: ErrorCode;
  /** The error is over, and only mentioned. */
  readonly resolved?: true;
}

export interface OperatorPollReply {
  /** Names whom this reply is for. */
  readonly scope: string;
  readonly enabled: boolean;
  readonly pollSeconds: number;
  readonly messages: readonly OperatorMessage[];
  readonly revoked: readonly string[];
  readonly settingsRevision: number;
  /** `rules` and `templates` are left out for pages that have them in this revision. */
  readonly rules?: OperatorSettings['rules'];
  readonly templates?: OperatorSettings['templates'];
  readonly maxAutomaticPerHour: number;
  readonly rulesValidUntil: number;
  readonly serverTime: number;
}

export interface ServiceMessageActions {
  'operator-message-poll': {
    in: OperatorClientInfo & {
      readonly settingsRevision: number;
      readonly events: readonly OperatorEvent[];
      readonly resolved: readonly ErrorCode[];
    };
    out: OperatorPollReply;
  };
  'operator-message-ack': {
    in: OperatorClientInfo & { readonly message: string; readonly status: Receipt };
    out: object;
  };
}

export const SERVICE_MESSAGE_ACTIONS = {
  'operator-message-poll': { for: 'anybody', again: true },
  'operator-message-ack': { for: 'anybody' },
} satisfies Traits<ServiceMessageActions>;

/** How many messages a reply brings, and a page takes. */
export const MOST_MESSAGES = 10;
export const MOST_EVENTS = 3;
/** For how many seconds the last rules hold without a server, and so does what a page made by them. */
export const RULES_HOLD = 300;
/** How many seconds lie at least between two messages about the same error. */
export const SHORTEST_COOLDOWN = 300;
const TITLE_LENGTH = 560;
const BODY_LENGTH = 16_000;

const PAGES = 'index|ANLEITUNG|downloads|konto|funktionen|datenschutz|impressum|open|mitmachen|roadmap';
const OWN_PATH = new RegExp(`^/(?:app/|(?:${PAGES})(?:\\.(?:en|es|fr))?\\.html)?$`);

/** A public page of ours, and nothing else: its full address, or null. */
export function safeLink(raw: unknown): string | null {
  const url = typeof raw === 'string' ? URL.parse(raw, `https://${MAKER_HOST}/`) : null;
  if (!url || url.origin !== `https://${MAKER_HOST}` || url.username || url.password || url.search) return null;
  return OWN_PATH.test(url.pathname) && /^(?:#[\w-]{1,80})?$/.test(url.hash) ? url.href : null;
}

function soundAction(value: unknown): MessageAction | undefined {
  if (!isRecord(value)) return undefined;
  const kind = PLAIN_ACTIONS.find((known) => known === value.kind);
  if (kind) return { kind };
  const href = value.kind === 'link' ? safeLink(value.href) : null;
  return href === null ? undefined : { kind: 'link', href };
}

/** A message as it came, or null for one that can't be shown: with a bad link, it goes as a whole. */
export function normalized(row: unknown): OperatorMessage | null {
  if (!isRecord(row)) return null;
  const { id, kind, severity, title, body, expires } = row;
  const isText = (value: unknown, length: number) => typeof value === 'string' && value.length <= length;
  const action = soundAction(row.action);
  const sound =
    isServerId(id) &&
    KINDS.some((known) => known === kind) &&
    SEVERITIES.some((known) => known === severity) &&
    isText(title, TITLE_LENGTH) &&
    isText(body, BODY_LENGTH) &&
    Number.isFinite(expires);
  return sound && action ? ({ ...row, action } as unknown as OperatorMessage) : null;
}
