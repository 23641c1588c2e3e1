// What operators ask about the messages that they write to users, and about those that the server sends by itself.
import type { Traits } from '../action-traits.ts';
import type { Surface } from '../support/help.ts';
import type {
  ErrorCode,
  MessageAction,
  OperatorSettings,
  OperatorTemplate,
  Severity,
  Words,
  WordsIn,
} from '../support/service-messages.ts';
import type { Language } from '../texts/language.ts';
import { rightsIn } from './rights.ts';

export const TITLE_LENGTH = 140;
export const BODY_LENGTH = 4000;
export const MOST_ACCOUNTS = 100;
/** How many messages of each kind are listed. */
export const MESSAGES_SHOWN = 50;

export interface MessageTargets {
  readonly mode: 'all' | 'users';
  /** Empty unless the message is for chosen accounts. */
  readonly userIds: readonly string[];
  readonly platforms: readonly Surface[];
  /** Null sets no limit. */
  readonly minVersion: string | null;
  readonly maxVersion: string | null;
}

/** Times are seconds since 1970, and spans are seconds. */
export interface MessageContent {
  readonly texts: WordsIn;
  readonly severity: Severity;
  readonly action: MessageAction;
  readonly targets: MessageTargets;
  /** How long the message holds, from its publication on. */
  readonly ttl: number;
}

export interface OperatorMessageDraft extends Omit<MessageContent, 'texts' | 'action'> {
  /** Empty for a new one. */
  readonly id: string;
  readonly revision: number;
  /** A half-finished translation may be among them: the server leaves it out. */
  readonly texts: { readonly de: Words } & Readonly<Partial<Record<Language, Words>>>;
  /** Here it can't be called `action`: that names what is asked of the server. */
  readonly messageAction: MessageAction;
}

export const COUNTERS = [
  'offered',
  'shown',
  'acknowledged',
  'dismissed',
  'actionClicked',
  'actionSucceeded',
  'actionFailed',
] as const;
export type DeliveryCounters = Readonly<Record<(typeof COUNTERS)[number], number>>;

export interface OperatorMessageRow extends MessageContent {
  readonly id: string;
  readonly revision: number;
  readonly status: 'draft' | 'published' | 'cancelled';
  readonly expired: boolean;
  readonly created: number;
  readonly published: number | null;
  readonly expires: number | null;
  readonly delivery: DeliveryCounters;
}

export interface AutomaticNoticeRow {
  readonly id: string;
  readonly texts: WordsIn;
  readonly error_code: ErrorCode;
  readonly status: 'published' | 'resolved';
  readonly created: number;
  readonly expires: number;
  readonly delivery: DeliveryCounters;
}

/** A page that has asked for messages. */
export interface ReportedClient {
  readonly id: string;
  /** Only accounts that others see online have a name here; all others are sessions. */
  readonly username: string | null;
  readonly platform: Surface;
  readonly version: string | null;
  /** The page has asked within the last five minutes. */
  readonly fresh: boolean;
  readonly last_seen: number;
  readonly capabilities: { readonly appRepair: 0 | 1 };
  readonly last_error: string;
}

export interface ReceiverCoverage {
  readonly note: string;
  readonly relay: {
    readonly available: boolean;
    readonly versions: readonly {
      readonly label: string;
      readonly count: number;
      readonly messageSupport: 'unavailable' | 'unconfirmed';
    }[];
  };
  /** The newest of the pages that have asked. */
  readonly reportedClients: readonly ReportedClient[];
  /** How many pages have asked within the last five minutes, also beside the list. */
  readonly compatible: number;
}

export type ConsoleTemplate = OperatorTemplate & { readonly id: string };
export interface ConsoleMessageSettings extends OperatorSettings {
  readonly templates: Readonly<Record<string, ConsoleTemplate>>;
}

export interface OperatorMessagesOverview {
  readonly messages: readonly OperatorMessageRow[];
  readonly automatic: readonly AutomaticNoticeRow[];
  readonly settings: { readonly revision: number; readonly values: ConsoleMessageSettings };
  readonly canManageRules: boolean;
  readonly semantics: Readonly<Record<'draft' | 'offline' | 'offered' | 'shown' | 'acknowledged' | 'privacy', string>>;
  readonly coverage: ReceiverCoverage;
  /** The errors of the last day. */
  readonly events: readonly { readonly code: ErrorCode; readonly count: number; readonly lastAt: number }[];
}

export interface OperatorMessagePreview {
  readonly preview: MessageContent & { readonly revision: number };
  readonly digest: string;
  /** What the first of the chosen accounts are called. */
  readonly receivers?: readonly string[];
  readonly knownCompatibleSessions: number;
  readonly notice: string;
}

interface DraftRevision {
  readonly id: string;
  readonly revision: number;
}

export interface MessagesActions {
  'admin-operator-messages': { in: object; out: OperatorMessagesOverview };
  'admin-operator-messages-save': { in: OperatorMessageDraft; out: DraftRevision };
  'admin-operator-messages-preview': { in: DraftRevision; out: OperatorMessagePreview };
  'admin-operator-messages-send': {
    in: DraftRevision & { readonly digest: string; readonly confirmed: true };
    out: object;
  };
  'admin-operator-messages-cancel': { in: DraftRevision; out: object };
  'admin-operator-messages-settings': {
    in: { readonly revision: number; readonly values: ConsoleMessageSettings };
    out: object;
  };
}

/** A message has four languages, and some of its signs become six in JSON. */
const LONG = 131_072;

const messages = rightsIn('operator');

export const MESSAGES_ACTIONS = {
  'admin-operator-messages': { ...messages('admin', 'Servicemeldungen ansehen'), again: true },
  'admin-operator-messages-save': { ...messages('admin', 'Servicemeldungen vorbereiten'), length: LONG },
  'admin-operator-messages-preview': { ...messages('admin', 'Versandvorschau ansehen'), again: true },
  'admin-operator-messages-send': messages('admin', 'Servicemeldungen bereitstellen'),
  'admin-operator-messages-cancel': messages('admin', 'Servicemeldungen zurückziehen'),
  'admin-operator-messages-settings': {
    ...messages('owner', 'Fehlerregeln und Vorlagen ändern'),
    length: LONG,
  },
} as const satisfies Traits<MessagesActions>;
