// What the help assistant asks of the server, and what it is answered.
import type { Language } from '../texts/language.ts';

export const HELP_ACTIONS = ['status', 'ask', 'transcribe'] as const;
export type HelpAction = (typeof HELP_ACTIONS)[number];

/** Where somebody asks from: the app, the web app, or the web site's pages. */
export const SURFACES = ['pcapp', 'webapp', 'website'] as const;
export type Surface = (typeof SURFACES)[number];

/** The cookie by which the server knows a conversation. */
export const HELP_COOKIE = 'tivora_help';
export const LONGEST_QUESTION = 1200;
/** How many characters a whole request with a recording may have. */
export const LONGEST_RECORDING = 1_300_000;
/** How many earlier turns go along: two questions and their answers. */
export const HISTORY = 4;
export const LONGEST_REMEMBERED = 1600;
/** How many answers can be asked about at once. */
export const SOURCE_CHECKS = 6;
export const SOURCE_TOKEN = /^[\w.-]{1,7800}$/;

export type InLanguages = Readonly<Partial<Record<Language, string>>>;

export interface HelpTopic {
  readonly id: string;
  readonly title: InLanguages;
  readonly question: InLanguages;
}

export interface HelpStatus {
  readonly topics: readonly HelpTopic[];
  readonly displayName?: string;
  readonly serial?: string;
  readonly documentationBase?: string;
  /** An outside service answers. */
  readonly enabled: boolean;
  readonly voiceEnabled: boolean;
  readonly voiceConfigured: boolean;
  readonly csrf?: string;
}

export interface HelpLink {
  readonly path: string;
  readonly title: string;
}

export interface HelpTurn {
  readonly role: 'user' | 'assistant';
  readonly content: string;
}

/** What others wrote may go again: a page that shows such an answer keeps asking whether it still stands. */
export interface SourceWatch {
  readonly token: string;
  readonly fallbackAnswer: string;
  readonly fallbackLinks: readonly HelpLink[];
}

export interface HelpAnswer {
  readonly answer: string;
  readonly mode: 'ai' | 'grounded' | 'guide' | 'clarification' | 'limited';
  readonly links: readonly HelpLink[];
  /** The answer counts for the moment, and is no part of the conversation. */
  readonly localOnly?: boolean;
  readonly communityPage?: { readonly cursor: string };
  readonly sourceWatch?: SourceWatch | null;
  readonly notice?: string;
}

export type HelpRequest =
  | { readonly action: 'status'; readonly language: Language }
  | {
      readonly action: 'ask';
      readonly language: Language;
      readonly question: string | { readonly sourceChecks: readonly string[] };
      readonly history: readonly HelpTurn[];
      readonly communityCursor?: string;
    }
  | { readonly action: 'transcribe'; readonly language: Language; readonly audioWavBase64: string };
