// The worker that prepares changes of the source: what it may cost, its jobs, and what came of them. Times are seconds
// since 1970, amounts millionths of a euro.
import type { Traits } from '../action-traits.ts';

export const TITLE_LENGTH = { least: 3, most: 180 } as const;
export const INSTRUCTION_LENGTH = { least: 10, most: 8000 } as const;
/** How many files one job may have, and how many bytes of source. */
export const MOST_FILES = 16;
export const MOST_SOURCE_BYTES = 196_608;
export const MOST_EURO = 10_000;
export const EURO = 1_000_000;
/** The id that the provider gives a call. */
export const RESPONSE = 'resp_[A-Za-z0-9_\\-]{1,160}';

/** The worker's states, and those of its jobs. */
export const SOURCE_WORK_STATES = {
  error: 'Serverlauf nicht erfolgreich',
  'inspection-requested': 'Vorhandenen Aufruf prüfen',
  unconfirmed: 'Serverlauf noch nicht frisch bestätigt',
  'setup-required': 'Eigener API-Zugang fehlt',
  paused: 'Pausiert',
  ready: 'Bereit',
  idle: 'Keine offenen Aufträge',
  queued: 'Wartet auf den Serverarbeiter',
  'request-starting': 'Aufruf reserviert',
  running: 'API-Arbeit läuft',
  'outcome-unknown': 'Unbekannter Ausgang · keine Wiederholung',
  'cancel-requested': 'Abbruch angefordert',
  'cancel-unconfirmed': 'Abbruch nicht bestätigt · vorhandenen Aufruf prüfen',
  cancelled: 'Abgebrochen',
  'needs-review': 'Vorschlag zur Prüfung bereit',
  'needs-rebase': 'Quellstand geändert · neuer Auftrag erforderlich',
  rejected: 'Ergebnis muss geprüft werden',
  failed: 'Auftrag nicht erfolgreich',
  'budget-wait': 'Monatsbudget reicht für den nächsten Aufruf nicht',
  'price-review-required': 'Preistabelle muss aktualisiert werden',
} as const;
export type SourceWorkState = keyof typeof SOURCE_WORK_STATES;

const ENDED: readonly string[] = ['cancelled', 'needs-review', 'failed', 'rejected', 'needs-rebase'];
export const mayCancel = (state: string): boolean => !ENDED.includes(state);
/** Only a look at the same call tells what became of it. */
export const mayInspect = (state: string): boolean => state === 'outcome-unknown';

export interface JobSummary {
  readonly id: string;
  readonly title: string;
  readonly state: SourceWorkState;
  readonly updated: number;
}

export interface ShellEvidence {
  readonly commands: readonly string[];
  readonly outcome: string;
  readonly exitCode?: number;
  readonly stdout: string;
  readonly stderr: string;
}

/** All of a result is text: nothing here applies or runs it. */
export interface SourceJobResult {
  readonly summary: string;
  readonly modelTestSummary: string;
  readonly patches: readonly { readonly path: string; readonly beforeSha256: string; readonly content: string }[];
  readonly providerShellObserved: boolean;
  readonly providerShellEvidence: readonly ShellEvidence[];
}

export interface SourceJob extends JobSummary {
  readonly created: number;
  readonly revision: number;
  readonly error?: string;
  readonly instruction: string;
  readonly result?: SourceJobResult;
  readonly events: readonly { readonly created: number; readonly event: string }[];
}

export interface DevelopmentWorker {
  readonly state: SourceWorkState;
  readonly scope: string;
  readonly model?: string;
  readonly configured: boolean;
  readonly enabled: boolean;
  readonly lastRun: { readonly at?: number };
  readonly runsWithPcOff: boolean;
  readonly budget: {
    readonly limitMicros: number;
    readonly committedAndReservedMicros: number;
    readonly remainingMicros: number;
    readonly priceBookValidUntil?: number;
    readonly conversionMeaning: string;
  };
  readonly limitations: readonly string[];
  readonly sourceCatalog: {
    readonly available: boolean;
    readonly files: Readonly<Record<string, { readonly bytes: number }>>;
    readonly revision: string;
    readonly sourceDigest: string;
  };
  readonly jobs: readonly JobSummary[];
  readonly configurationRevision: number;
  readonly credential: { readonly projectLabel: string; readonly revision: number };
}

interface Changed {
  readonly id: string;
  readonly revision: number;
}

export interface SourceJobsActions {
  'admin-development-configure': {
    in: {
      readonly revision: number;
      readonly enabled: boolean;
      readonly monthlyLimitEuro: number;
      readonly password: string;
    };
    out: object;
  };
  'admin-development-credential': {
    in: {
      readonly mode: 'replace' | 'delete';
      readonly revision: number;
      readonly apiKey: string;
      readonly projectLabel: string;
    };
    out: object;
  };
  'admin-development-submit': {
    in: {
      /** Sent again with the same id, it is the same job. */
      readonly requestId: string;
      readonly title: string;
      readonly instruction: string;
      readonly files: readonly string[];
      readonly sourceDigest: string;
    };
    out: object;
  };
  'admin-development-detail': { in: { readonly id: string }; out: { readonly job: SourceJob } };
  'admin-development-cancel': { in: Changed; out: object };
  'admin-development-inspect': { in: Changed & { readonly responseId: string }; out: object };
}

const owners = { for: 'operator', from: 'owner', category: 'development' } as const;

export const SOURCE_JOBS_ACTIONS = {
  'admin-development-configure': { ...owners, label: 'Entwicklungsarbeiter einstellen' },
  'admin-development-credential': { ...owners, label: 'Zugang des Entwicklungsarbeiters verwalten' },
  'admin-development-submit': { ...owners, label: 'Entwicklungsaufträge erteilen', length: 32_768 },
  'admin-development-detail': {
    for: 'operator',
    from: 'admin',
    category: 'development',
    label: 'Entwicklungsaufträge ansehen',
    again: true,
  },
  'admin-development-cancel': { ...owners, label: 'Entwicklungsaufträge abbrechen' },
  'admin-development-inspect': { ...owners, label: 'Aufrufe des Entwicklungsarbeiters prüfen' },
} as const satisfies Traits<SourceJobsActions>;
