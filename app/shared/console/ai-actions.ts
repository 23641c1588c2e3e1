// What uses services that think for us: the workers on the server, their keys, what they used, and the agents that work on
// the project. Times are seconds since 1970, and days and months those of UTC.
import type { Traits } from '../action-traits.ts';
import type { AgentJob, ProjectStatusReport } from './agent-actions.ts';
import { rightsIn } from './rights.ts';
import type { Health } from './shell-actions.ts';
import type { DevelopmentWorker } from './source-jobs-actions.ts';

/** How many characters a key, a project's label and a model's name may have. */
export const KEY_LENGTH = 512;
export const PROJECT_LABEL_LENGTH = 120;
export const MODEL_LENGTH = 80;
/** What the feedback AI takes as a model; the help takes any text. */
export const MODEL = '[A-Za-z0-9._\\-]{2,80}';
/** How many calls the feedback AI may make in a day. */
export const MOST_CALLS = 100;

export type WorkerState = 'ready' | 'paused' | 'analyzing' | 'error' | 'unconfirmed';

export const WORKER_STATES: Readonly<Record<WorkerState, string>> = {
  ready: 'Bereit · letzter Serverlauf bestätigt',
  paused: 'Pausiert',
  analyzing: 'Analyse in Bearbeitung',
  error: 'Letzter Lauf fehlgeschlagen',
  unconfirmed: 'Serverlauf nicht frisch bestätigt',
};

export interface AiWorker {
  /** `public-help` has a panel of its own. */
  readonly id: string;
  readonly name: string;
  readonly state: WorkerState;
  readonly health: Health;
  readonly scope: string;
  readonly model: string;
  readonly enabled: boolean;
  readonly configured: boolean;
  readonly configurationRevision: number;
  readonly lastRun: { readonly at?: number };
  /** Counted in calls that were tried, never in money. */
  readonly usage: {
    readonly used: number;
    readonly remaining: number;
    readonly limit: number;
    readonly day: string;
    readonly connectionTestsToday: number;
    readonly otherReservedAttemptsToday: number;
  };
  readonly analyses?: {
    readonly withProposal: number;
    readonly automaticPrepared: number;
    readonly ownerApprovedPrepared: number;
    readonly recordedJobs: number;
    readonly states: Readonly<Record<string, number>>;
  };
}

export const CREDENTIAL_SLOTS = ['help', 'help-voice', 'feedback'] as const;
export type CredentialSlot = (typeof CREDENTIAL_SLOTS)[number];

export interface ApiCredentialSlot {
  readonly id: CredentialSlot;
  readonly name: string;
  readonly configured: boolean;
  readonly projectLabel: string;
  /** The sign by which one knows a key again; the key itself never leaves the server. */
  readonly fingerprint?: string;
  readonly updatedAt?: number;
  readonly testNote: string;
  readonly revision: number;
  /** No service is there that could use the key: nobody has to enter one. */
  readonly unused?: true;
}

export interface AiPurpose {
  /** The slot that holds its key. */
  readonly id: CredentialSlot;
  readonly name: string;
  readonly projectLabel: string;
  readonly configured: boolean;
  readonly model: string;
  /** What was used today: calls that were tried, or for `help-voice` seconds of sound. */
  readonly localUsage?: {
    readonly used?: number;
    readonly remaining?: number;
    readonly usedSeconds?: number;
    readonly remainingSeconds?: number;
  };
  readonly observedAt: number;
  readonly credentialUpdatedAt?: number;
  readonly usageMeaning: string;
  readonly dashboardUrl: string;
}

export interface PurposeAccounting {
  readonly purposes: readonly AiPurpose[];
  readonly costsApi: { readonly note: string; readonly requires: string; readonly documentation: string };
}

export interface HelpAssistantSettings {
  readonly enabled: boolean;
  /** Can't be switched on: no tour opens by itself. */
  readonly walkthroughEnabled: boolean;
  readonly model: string;
  readonly voiceEnabled: boolean;
  readonly voiceModel: string;
  readonly voiceDailySeconds: number;
  readonly voiceVisitorDailySeconds: number;
  readonly voiceMonthlySeconds: number;
  readonly maxDailyCalls: number;
  readonly perVisitorDaily: number;
  readonly monthlyTokenLimit: number;
  readonly maxOutputTokens: number;
}

/** The least and the most that each setting takes. */
export const HELP_BOUNDS = {
  voiceDailySeconds: [30, 86_400],
  voiceVisitorDailySeconds: [1, 3600],
  voiceMonthlySeconds: [30, 2_678_400],
  maxDailyCalls: [1, 10_000],
  perVisitorDaily: [1, 100],
  monthlyTokenLimit: [1000, 100_000_000],
  maxOutputTokens: [128, 2000],
} as const satisfies Partial<Record<keyof HelpAssistantSettings, readonly [number, number]>>;

export interface HelpAssistantOverview {
  readonly settings: HelpAssistantSettings & {
    readonly serial?: string;
    readonly configured: boolean;
    readonly credentialSource?: string;
    readonly voiceCredentialSource?: string;
    readonly credentialMigrationRequired: boolean;
  };
  /** The revision of the settings. */
  readonly revision?: number;
  readonly usage: {
    readonly used: number;
    readonly remaining: number;
    readonly monthlyTokensRemaining: number;
    readonly at: number;
  };
  readonly knowledge: { readonly documents: number; readonly version: string; readonly revision: string };
  readonly publicProductVersion?: string;
  readonly preparedProductVersion?: string;
  readonly voicePublished: boolean;
  readonly voiceUsage: {
    readonly usedSeconds: number;
    readonly remainingSeconds: number;
    readonly monthlyRemainingSeconds: number;
  };
  readonly scope: string;
  readonly deploymentNote?: string;
  readonly costNote: string;
}

/** A test of the connection that somebody made on purpose. */
export interface ConnectionProof {
  readonly passed: boolean;
  readonly httpStatus?: number;
  readonly at: number;
  readonly model?: string;
  readonly durationMs?: number;
  readonly tokens?: { readonly input: number; readonly output: number; readonly total: number };
}

/** An agent's report. Some say more than others. */
export interface AgentReport
  extends Pick<AgentJob, 'id' | 'state' | 'fresh'>,
    Partial<Omit<AgentJob, 'id' | 'state' | 'fresh'>> {
  readonly reportedState?: string;
  /** `server` for an agent that runs there; all others belong to the coding agent. */
  readonly execution?: string;
  readonly usage?: {
    readonly day: string;
    readonly used: number;
    readonly limit: number;
    readonly remaining: number;
    readonly at: number;
  };
}

/** The project's report, of which some hosts know less. */
export type ProjectReportWithNote = Partial<ProjectStatusReport> & { readonly note?: string };

/** A part that is missing has no panel. */
export interface AiOverview {
  /** No service is connected, as on most servers: whatever could be set up needs nobody. */
  readonly isAlone?: boolean;
  /** What one should know first, a sentence each. */
  readonly issues?: readonly string[];
  /** What one should know first, although nothing is wrong. */
  readonly notice?: string;
  readonly projectStatus?: ProjectReportWithNote;
  readonly purposeAccounting?: PurposeAccounting;
  readonly credentials?: { readonly note: string; readonly slots: readonly ApiCredentialSlot[] };
  readonly developmentWorker?: DevelopmentWorker;
  readonly workers?: readonly AiWorker[];
  readonly helpAssistant?: HelpAssistantOverview;
  /** The note below each worker's quota. */
  readonly accounting?: { readonly note: string };
  readonly verification?: ConnectionProof;
  /** How many agents are at work, by fresh reports. */
  readonly registry?: { readonly active: number };
  readonly agents?: readonly AgentReport[];
  readonly at?: number;
}

export interface AiActions {
  'admin-ai': {
    in: {
      /** Stands for the source files whose names the page knows: they aren't told again. */
      readonly sourceDigest?: string;
    };
    out: AiOverview;
  };
  'admin-ai-credential-save': {
    in: {
      readonly slot: CredentialSlot;
      readonly mode: 'replace' | 'delete';
      readonly revision: number;
      /** Empty when the key is deleted. */
      readonly apiKey: string;
      readonly projectLabel: string;
    };
    out: object;
  };
  'admin-help-assistant-save': {
    in: HelpAssistantSettings & {
      /** The settings that their owner knew: what another one has set meanwhile isn't replaced. */
      readonly revision?: number;
    };
    out: object;
  };
}

const development = rightsIn('development');

export const AI_ACTIONS = {
  'admin-ai': { ...development('admin', 'KI, Kontingente und Arbeiter ansehen'), again: true },
  'admin-ai-credential-save': development('owner', 'KI-Zugänge verwalten'),
  'admin-help-assistant-save': development('owner', 'Produkthilfe einstellen'),
} as const satisfies Traits<AiActions>;
