// What owners set beside the points: what each level may do, proposals for addresses, and mails.
import type { Traits } from '../action-traits.ts';
import type { LevelMatrix } from '../levels/features.ts';
import { rightsIn } from './rights.ts';

/** Times are seconds since 1970. */
export interface LevelAccessSettings {
  readonly enabled: boolean;
  readonly version: number;
  /** Missing while nobody has changed anything. */
  readonly updated?: number;
  readonly groups: readonly {
    readonly id: string;
    readonly name: string;
    readonly from: number;
    readonly to: number;
    readonly color: string;
  }[];
  readonly actions: readonly {
    readonly id: string;
    readonly label: string;
    /** The lowest level that may do it. */
    readonly minimum: number;
    readonly basic?: boolean;
    readonly always?: boolean;
  }[];
  readonly matrix: LevelMatrix;
}

export const MOST_ADDRESS_REQUESTS = 100_000;
export const ADDRESS_KEY_LENGTH = 200;

export interface AddressSuggestionSettings {
  readonly enabled: boolean;
  /** A key is stored. */
  readonly configured: boolean;
  readonly monthlyLimit: number;
}

export const RELEASE_MAIL = {
  releaseMailEnabled: 'Versionsneuigkeiten insgesamt versenden',
  releaseMailAppEnabled: 'Neuigkeiten zur PC-App',
  releaseMailWebEnabled: 'Neuigkeiten zur Web-App',
} as const;
export type ReleaseMailSwitch = keyof typeof RELEASE_MAIL;

export interface ReleaseNews {
  readonly settings?: Readonly<Record<ReleaseMailSwitch, boolean>>;
  /** The revision of the operating settings. */
  readonly revision?: number;
  readonly note?: string;
  readonly eligibility?: {
    readonly allowed: boolean;
    readonly reason: string;
    readonly build?: string;
    readonly at?: number;
    readonly components?: Readonly<Partial<Record<'pcapp' | 'webapp', { readonly changed?: boolean }>>>;
  };
  readonly lastWorker?: { readonly at: number };
  readonly applies?: string;
  readonly consent?: string;
}

export interface MailInventory {
  readonly transport: string;
  readonly note: string;
  readonly addresses: readonly { readonly address: string; readonly purpose: string; readonly source: string }[];
  readonly services: readonly { readonly label: string; readonly status: string; readonly at: number }[];
  readonly lastDelivery?: { readonly at: number; readonly state: string };
  /** Only owners get this part. */
  readonly releaseNews?: ReleaseNews;
}

type AddressSwitches = Pick<AddressSuggestionSettings, 'enabled' | 'monthlyLimit'>;

export interface FeaturesActions {
  'admin-level-access': { in: object; out: LevelAccessSettings };
  'admin-level-save': {
    in: { readonly enabled: boolean; readonly version: number; readonly matrix: LevelMatrix };
    out: object;
  };
  'admin-address': { in: object; out: AddressSuggestionSettings };
  'admin-address-save': {
    in: AddressSwitches & {
      /** An empty key keeps the stored one. */
      readonly key: string;
      readonly seen?: AddressSwitches;
    };
    out: object;
  };
  'admin-mail': { in: object; out: MailInventory };
}

const feature = rightsIn('feature');

export const FEATURES_ACTIONS = {
  'admin-level-access': { ...feature('owner', 'Stufenfreigaben ansehen'), again: true },
  'admin-level-save': feature('owner', 'Stufenfreigaben ändern'),
  'admin-address': { ...feature('owner', 'Adressvorschläge ansehen'), again: true },
  'admin-address-save': feature('owner', 'Adressvorschläge einstellen'),
  'admin-mail': { ...feature('admin', 'E-Mail-Dienste ansehen'), again: true },
} as const satisfies Traits<FeaturesActions>;
