// What fills the disk, which backups there are, and how a backup of the whole server is made. Times are seconds since
// 1970, sizes are bytes.
import type { Traits } from '../action-traits.ts';
import type { BackupWindowPolicy, PauseReason } from './backup-window.ts';
import type { LocalMirrorState } from './mirror-actions.ts';
import { rightsIn } from './rights.ts';
import type { Health } from './shell-actions.ts';

export type BackupState =
  | 'queued'
  | 'running'
  | 'completed'
  | 'failed'
  | 'cancelled'
  | 'paused_window'
  | 'paused_work'
  | 'revalidation_required';

export interface SystemBackupJob {
  readonly id: string;
  readonly state: BackupState;
  /** Its thread holds it back. */
  readonly executionState?: 'paused';
  readonly pauseReason?: PauseReason;
  readonly phase: 'queued' | 'files' | 'sqlite' | 'completed' | 'failed' | 'cancelled';
  readonly created: number;
  /** Its last progress. */
  readonly updated: number;
  readonly files: number;
  readonly bytes: number;
  readonly newBytes: number;
  /** In chunks that were there already. */
  readonly reusedBytes: number;
  readonly cancelRequested?: boolean;
  readonly error?: string;
  /** Once it is complete. */
  readonly manifestSha256?: string;
  /** What it found damaged in all backups, and the server no longer has. */
  readonly damage?: string;
}

export interface SystemBackup {
  /** One may be started. */
  readonly ready: boolean;
  /** The last complete one is missing, or older than the owner wants. */
  readonly ageWarning: boolean;
  readonly reason: string;
  /** What the last complete one found damaged, and could not mend. */
  readonly damage?: string;
  readonly lastCompletedAt?: number;
  readonly schedule: { readonly enabled: boolean; readonly intervalHours: number; readonly nextAt?: number };
  readonly executionPolicy?: BackupWindowPolicy;
  readonly executionStatus?: {
    readonly state: 'active' | 'idle' | 'paused' | 'inspection-required' | 'not-yet-observed';
    readonly pauseReason?: PauseReason;
  };
  /** The newest first. */
  readonly jobs: readonly SystemBackupJob[];
  readonly format?: string;
  readonly scope?: string;
  readonly consistency?: string;
  readonly security?: string;
  readonly retention?: string;
  readonly restore?: string;
}

/** Whole backups are databases, published states projects, and the records of publications releases. */
export type BackupKind = 'project' | 'database' | 'release';

export interface BackupInventoryEntry {
  readonly id: string;
  readonly name: string;
  readonly kind: BackupKind;
  readonly at: number;
  /** Null for what is counted in files. */
  readonly bytes: number | null;
  readonly files: number;
  readonly version?: string;
  /** Not published. */
  readonly draft?: boolean;
  /** What was public at that time. */
  readonly publishedVersion?: string;
  readonly current?: boolean;
}

export type InventoryState = 'ok' | 'missing' | 'partial' | 'unreadable';

export interface StorageGroup {
  readonly label: string;
  readonly bytes: number;
  readonly files: number;
  /** False where the count ended at its limit. */
  readonly complete: boolean;
}

export interface StorageVolume {
  readonly label: string;
  readonly freeBytes: number;
  readonly freePercent: number;
  readonly health: StorageHealth;
}

export type StorageHealth = 'ok' | 'warning' | 'critical';

export interface StorageReport {
  /** When it was measured. */
  readonly at: number;
  readonly fresh: boolean;
  readonly cached: boolean;
  readonly context: { readonly preview: boolean; readonly note?: string };
  readonly server: {
    readonly health: StorageHealth;
    readonly freeBytes: number | null;
    readonly freePercent: number | null;
    readonly totalBytes: number | null;
    /** What the measurement covers. */
    readonly quotaNote: string;
  };
  /** As the owner's PC last reported. */
  readonly local: {
    readonly fresh: boolean;
    readonly at: number | null;
    readonly volumes: readonly StorageVolume[];
    readonly groups: readonly StorageGroup[];
  };
  readonly thresholds: { readonly warningFreePercent: number; readonly criticalFreePercent: number };
  readonly scan: { readonly note: string };
  readonly groups: readonly StorageGroup[];
  readonly databases: readonly {
    readonly label: string;
    readonly name: string;
    readonly bytes: number;
    readonly walBytes: number;
    readonly sharedMemoryBytes: number;
    readonly at: number;
  }[];
  readonly backups: Readonly<Record<BackupKind, readonly BackupInventoryEntry[]>> & {
    readonly sourceStates: Readonly<Partial<Record<BackupKind, InventoryState>>>;
    /** Of a source that isn't named there. */
    readonly inventoryState: InventoryState;
    readonly truncated: boolean;
    /** Different ones among the projects. */
    readonly projectVersions: number;
  };
  readonly retention: {
    readonly items: readonly { readonly kind: string; readonly policy: string }[];
    readonly note: string;
  };
  readonly recovery: { readonly note: string };
  readonly systemBackup?: SystemBackup;
  readonly localMirror?: LocalMirrorState;
}

export type Verification =
  'verified' | 'mismatch' | 'checksum-calculated' | 'server-check-required' | 'preparation-required' | 'open';

/** Nothing is restored: it tells how one would. */
export interface RecoveryPreparation {
  readonly backup: Pick<BackupInventoryEntry, 'name' | 'bytes' | 'at' | 'kind'>;
  readonly verification: { readonly state: Verification; readonly note: string; readonly sha256?: string };
  readonly downloadUnavailableReason?: string;
  /** `DOWNLOADS` and 64 hexadecimal digits. */
  readonly downloadPath?: string;
  readonly steps: readonly string[];
}

/** Below it lie the downloads of backups. */
export const BACKUP_DOWNLOADS = '/review.php/storage/download/';

export interface StorageActions {
  'admin-storage': { in: object; out: StorageReport };
  'admin-storage-alerts': {
    in: object;
    out: { readonly health: Health; readonly alerts: readonly { readonly message: string }[]; readonly at: number };
  };
  'admin-storage-recovery': { in: { readonly id: string }; out: RecoveryPreparation };
  /** Succeeds as well while one runs, and begins nothing then. */
  'admin-system-backup-start': { in: { readonly confirmed: true }; out: object };
  'admin-system-backup-cancel': { in: { readonly id: string; readonly confirmed: true }; out: object };
}

const storage = rightsIn('storage');

export const STORAGE_ACTIONS = {
  'admin-storage': { ...storage('admin', 'Speicher und Sicherungen ansehen'), again: true },
  'admin-storage-alerts': { ...storage('owner', 'Speicherwarnungen erhalten'), again: true },
  'admin-storage-recovery': { ...storage('admin', 'Wiederherstellung vorbereiten'), again: true },
  'admin-system-backup-start': storage('admin', 'Systemsicherung anstoßen'),
  'admin-system-backup-cancel': storage('admin', 'Systemsicherung stoppen'),
} as const satisfies Traits<StorageActions>;
