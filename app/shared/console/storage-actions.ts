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
  /** The server's thread holds the backup back. */
  readonly executionState?: 'paused';
  readonly pauseReason?: PauseReason;
  readonly phase: 'queued' | 'files' | 'sqlite' | 'completed' | 'failed' | 'cancelled';
  readonly created: number;
  /** When it last made progress. */
  readonly updated: number;
  readonly files: number;
  readonly bytes: number;
  readonly newBytes: number;
  /** How many bytes are in chunks that were there already. */
  readonly reusedBytes: number;
  readonly cancelRequested?: boolean;
  readonly error?: string;
  /** Only a complete backup has one. */
  readonly manifestSha256?: string;
  /** What this backup found damaged in all others, and the server no longer has. */
  readonly damage?: string;
}

export interface SystemBackup {
  /** A backup may be started. */
  readonly ready: boolean;
  /** The last complete backup is missing, or older than the owner wants. */
  readonly ageWarning: boolean;
  readonly reason: string;
  /** What the last complete backup found damaged, and could not mend. */
  readonly damage?: string;
  readonly lastCompletedAt?: number;
  readonly schedule: { readonly enabled: boolean; readonly intervalHours: number; readonly nextAt?: number };
  readonly executionPolicy?: BackupWindowPolicy;
  readonly executionStatus?: {
    readonly state: 'active' | 'idle' | 'paused' | 'inspection-required' | 'not-yet-observed';
    readonly pauseReason?: PauseReason;
  };
  /** The newest jobs come first. */
  readonly jobs: readonly SystemBackupJob[];
  readonly format?: string;
  readonly scope?: string;
  readonly consistency?: string;
  readonly security?: string;
  readonly retention?: string;
  readonly restore?: string;
}

/** Whole backups count as databases, published states as projects, and the records of publications as releases. */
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
  /** The state isn't published. */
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
  /** What the owner's PC last reported. */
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
    /** The state of each source that `sourceStates` doesn't name. */
    readonly inventoryState: InventoryState;
    readonly truncated: boolean;
    /** How many different versions there are among the projects. */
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

/** Tells how one would restore a backup. Nothing is restored by that. */
export interface RecoveryPreparation {
  readonly backup: Pick<BackupInventoryEntry, 'name' | 'bytes' | 'at' | 'kind'>;
  readonly verification: { readonly state: Verification; readonly note: string; readonly sha256?: string };
  readonly downloadUnavailableReason?: string;
  /** `BACKUP_DOWNLOADS` and 64 hexadecimal digits. */
  readonly downloadPath?: string;
  readonly steps: readonly string[];
}

/** The downloads of backups lie below this path. */
export const BACKUP_DOWNLOADS = '/review.php/storage/download/';

export interface StorageActions {
  'admin-storage': { in: object; out: StorageReport };
  'admin-storage-alerts': {
    in: object;
    out: { readonly health: Health; readonly alerts: readonly { readonly message: string }[]; readonly at: number };
  };
  'admin-storage-recovery': { in: { readonly id: string }; out: RecoveryPreparation };
  /** Succeeds as well while another backup runs, and begins nothing then. */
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
