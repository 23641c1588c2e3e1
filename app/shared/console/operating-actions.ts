// How the service runs, which owners set: one record for all of it, changed a group at a time.
import type { Traits } from '../action-traits.ts';
import type { ConsolePage } from './pages.ts';
import { rightsIn } from './rights.ts';

/** The settings by their keys: switches, and numbers within their bounds. Times of day are their minute in Berlin. */
export type OperatingValues = Readonly<Record<string, boolean | number>>;
export type OperatingSettings = OperatingValues & { readonly revision: number };

/** Each group has its row in `product-server/operating.ts`. */
export type OperatingGroup = 'control' | 'sessions' | 'monitoring' | 'recovery' | 'backup' | 'releaseMail';

export interface SettingsFieldSpec {
  readonly label: string;
  /** A switch, or a whole number. */
  readonly type: 'boolean' | 'number';
  /** The number is a minute of the day. */
  readonly display?: 'time';
  readonly unit?: string;
  readonly min?: number;
  readonly max?: number;
  /** The field is shown, and sent as it is. */
  readonly readOnly?: true;
}

export interface SettingsGroupSpec {
  readonly title: string;
  readonly fields: Readonly<Record<string, SettingsFieldSpec>>;
}

/** A page of the console, and what one does there. */
export interface FeatureCatalogEntry {
  readonly id: string;
  readonly title: string;
  readonly group: string;
  readonly description: string;
  readonly controls: string;
  readonly page: ConsolePage;
  readonly settingsGroup?: OperatingGroup;
}

export interface HumanOperationStep {
  readonly step: string;
  readonly detail: string;
  readonly page: ConsolePage;
}

/** The Control Room as a program to try, for Windows. */
export interface ControlAppPackage {
  readonly version: string;
  readonly url: string;
  readonly sha256: string;
  /** When the checksum was last compared, in seconds since 1970. */
  readonly verifiedAt: number;
}

export interface FeatureCenter {
  readonly catalog: readonly FeatureCatalogEntry[];
  readonly groups: Readonly<Record<OperatingGroup, SettingsGroupSpec>>;
  readonly settings: OperatingSettings;
  readonly humanOperation: readonly HumanOperationStep[];
  /** What nobody can set. */
  readonly limits: readonly string[];
  /** Whether the hours of backups can be set, and why not. */
  readonly backupPolicyCapability: { readonly windowEditable: boolean; readonly reason?: string };
  readonly controlApp?: ControlAppPackage;
  /** All of it is an example, and nothing can be saved. */
  readonly preview?: boolean;
  readonly at: number;
}

export interface OperatingActions {
  'admin-feature-center': { in: object; out: FeatureCenter };
  'admin-feature-save': {
    in: {
      readonly group: OperatingGroup;
      readonly revision: number;
      /** All values of the group. */
      readonly values: OperatingValues;
      /** Needed where the change turns something on that only the owner's password turns on. */
      readonly password?: string;
    };
    out: {
      readonly settings: OperatingSettings;
      /** Says from when on the change counts. */
      readonly applies: string;
    };
  };
}

const feature = rightsIn('feature');

export const OPERATING_ACTIONS = {
  'admin-feature-center': { ...feature('owner', 'Funktionsübersicht ansehen'), again: true },
  'admin-feature-save': feature('owner', 'Betriebseinstellungen ändern'),
} as const satisfies Traits<OperatingActions>;
