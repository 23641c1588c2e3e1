// The extension's packages, how each browser's store stands, and what the owner last submitted there. Times are seconds
// since 1970, sizes are bytes.
import type { Traits } from '../action-traits.ts';
import type { Language } from '../texts/language.ts';
import { rightsIn } from './rights.ts';

export const STORE_STATES: Readonly<Record<string, string>> = {
  published: 'Veröffentlicht',
  submitted: 'Zur Prüfung eingereicht',
  prepared: 'Lokal vorbereitet · Einreichung unbestätigt',
  'not-submitted': 'Nicht eingereicht',
  'not-configured': 'Noch nicht eingerichtet',
};

/** The stores that have a submission baseline. */
export const BASELINE_STORES = ['chromium', 'firefox'] as const;
export type BaselineStore = (typeof BASELINE_STORES)[number];

/** How many characters its texts may have. */
export const BASELINE_LENGTHS = { version: 20, evidence: 2000, packageSha256: 64 } as const;

export interface SubmissionBaseline {
  /** The owner confirmed a real submission. Without that, all else is only kept for them. */
  readonly known: boolean;
  readonly version: string;
  /** "2026-08-12", or empty. */
  readonly submittedOn: string;
  readonly evidence: string;
  readonly packageSha256: string;
}

/** What an earlier submission brought along. */
export interface StoreAssets {
  readonly imageCount: number;
  readonly bytes: number;
  readonly verified: boolean;
  /** The version of the app that the pictures show. */
  readonly rendererVersion?: string;
  readonly sha256?: string;
  readonly downloadUrl?: string;
  readonly galleryUrl?: string;
  readonly instructionsUrl?: string;
}

export interface ResubmissionPacket {
  readonly verified: boolean;
  readonly metadata?: {
    readonly pluginVersion?: string;
    readonly images?: readonly {
      readonly file: string;
      readonly width: number;
      readonly height: number;
      readonly language?: string;
      readonly kind?: string;
    }[];
  };
  /** Only there where a kept package is the one that the baseline names. */
  readonly selectedDelta?: {
    readonly baselineVersion: string;
    readonly notes: Readonly<Partial<Record<Language, readonly string[]>>>;
  };
  /** Why there is no delta: `baseline-unknown`, or another word where no kept package fits. */
  readonly deltaState?: string;
  readonly downloadUrl?: string;
  readonly instructionsUrl?: string;
}

export interface StoreEntry {
  readonly id: string;
  readonly name: string;
  readonly platform: string;
  /** One of `STORE_STATES`; any other is shown as it comes. */
  readonly state: string;
  readonly publishedStoreVersion?: string;
  readonly downloadVersion?: string;
  readonly preparedVersion?: string;
  readonly note?: string;
  readonly checkedAt?: number;
  readonly package?: {
    readonly bytes: number;
    readonly verified: boolean;
    readonly sha256: string;
    readonly url: string;
  };
  readonly interface?: {
    readonly locales: readonly string[];
    readonly localeSelection?: string;
    readonly wireProtocol?: number;
    readonly capabilityVersion?: number;
    readonly capabilities?: readonly string[];
  };
  readonly assets?: StoreAssets;
  readonly instructionsUrl?: string;
  readonly storeUrl?: string;
  readonly baselineRevision?: number;
  readonly submissionBaseline?: SubmissionBaseline;
  readonly resubmission?: ResubmissionPacket;
}

export interface StoresReport {
  readonly at: number;
  readonly automaticUpdates: string;
  readonly stores: readonly StoreEntry[];
  /** The newest entries come first. */
  readonly baselineHistory: readonly {
    readonly at: number;
    readonly store: string;
    readonly known: boolean;
    readonly version: string;
  }[];
}

export interface StoresActions {
  'admin-stores': { in: object; out: StoresReport };
  'admin-store-baseline-save': {
    in: SubmissionBaseline & { readonly store: BaselineStore; readonly revision: number };
    out: object;
  };
}

const development = rightsIn('development');

export const STORES_ACTIONS = {
  'admin-stores': { ...development('admin', 'Store-Pakete ansehen'), again: true },
  'admin-store-baseline-save': development('owner', 'Einreichungsbasis bestätigen'),
} as const satisfies Traits<StoresActions>;

/** The packages lie below this path, each by its checksum, and so does what belongs to them. */
export const EXTENSION_PACKAGES = '/review.php/extension-package/';
