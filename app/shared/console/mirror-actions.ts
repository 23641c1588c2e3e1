// The owner's PC keeps a copy of the server's backups: its worker takes orders from here, and tells how far it is. Times
// are seconds since 1970, sizes are bytes.
import type { Traits } from '../action-traits.ts';
import type { BackupWindowPolicy } from './backup-window.ts';
import { rightsIn } from './rights.ts';

export interface MirrorBudget {
  readonly label: string;
  readonly min: number;
  readonly max: number;
}
export const MIRROR_BUDGETS = {
  transferKiBps: { label: 'Übertragung · KiB/s', min: 256, max: 2048 },
  sessionSeconds: { label: 'Übertragungszeit je Lauf · Sekunden', min: 60, max: 1200 },
  verifySeconds: { label: 'Lokale Prüfzeit je Lauf · Sekunden', min: 300, max: 5400 },
  batchObjects: { label: 'Blöcke je Teilauftrag', min: 1, max: 8 },
  batchSeconds: { label: 'Zeit je Teilauftrag · Sekunden', min: 15, max: 90 },
  cooldownSeconds: { label: 'Sicherheitspause nach Störung · Sekunden', min: 300, max: 86_400 },
} as const satisfies Readonly<Record<string, MirrorBudget>>;

export type MirrorValues = Readonly<Record<keyof typeof MIRROR_BUDGETS, number>> & {
  /** The PC fetches each new backup by itself. */
  readonly enabled: boolean;
};
export type MirrorSettings = MirrorValues & { readonly revision: number };

export const MIRROR_ORDERS = ['start', 'pause', 'resume', 'retry', 'verify', 'cancel'] as const;
export type MirrorOrder = (typeof MIRROR_ORDERS)[number];

export type MirrorPhase =
  'planned' | 'pulling' | 'ready_to_verify' | 'verifying' | 'verified' | 'paused' | 'cancelled' | 'cooldown' | 'failed';

/** What an order is about: an order that was given on an older state is refused. */
export interface MirrorJob {
  readonly jobId: string;
  readonly revision: number;
  readonly runNonce: string;
}

export interface MirrorWorkerReport extends MirrorJob {
  readonly snapshotId: string;
  /** A `MirrorPhase`, or one that only newer PCs know. */
  readonly phase: string;
  /** The PC's own check has confirmed the whole backup. */
  readonly fullVerified: boolean;
  readonly pauseReason?: string;
  /** The settings that the PC goes by. */
  readonly settingsRevision?: number;
  readonly policyRevision?: number;
  readonly verifiedObjects?: number;
  readonly totalObjects?: number;
  readonly verifiedBytes?: number;
  readonly totalBytes?: number;
  readonly errorCode?: string;
}

export interface LocalMirrorState {
  readonly note: string;
  readonly migration?: string;
  readonly executionPolicy?: BackupWindowPolicy;
  readonly settings?: MirrorSettings;
  /** Missing while the PC has no job. */
  readonly worker?: MirrorWorkerReport;
  /** The PC has reported a moment ago. */
  readonly fresh: boolean;
  readonly lastSeenAt?: number;
  /** Since the owner paused or cancelled, nothing starts by itself. */
  readonly manualHold: boolean;
  /** The order that the PC hasn't confirmed yet. */
  readonly desired?: { readonly action: MirrorOrder; readonly issuedAt: number; readonly commandId: string };
  /** No PC took the order in time. */
  readonly commandExpired?: boolean;
  readonly delivery?: 'policy-deferred';
  readonly lastCommand?: { readonly action: MirrorOrder; readonly ackState: MirrorAnswer; readonly ackAt: number };
  readonly controlRevision: number;
  readonly canEdit: boolean;
}

export type MirrorAnswer = 'accepted' | 'completed' | 'rejected' | 'cancelled-before-delivery';

export interface MirrorCommand {
  readonly command: MirrorOrder | 'cancel-pending';
  readonly controlRevision: number;
  readonly confirmed: true;
  /** All three are null without a report. */
  readonly jobId: string | null;
  readonly revision: number | null;
  readonly runNonce: string | null;
  /** The backup that the order is about. */
  readonly snapshotId?: string;
  /** The id of the order that waits, or has expired. */
  readonly commandId?: string;
}

export interface MirrorActions {
  'admin-backup-mirror-command': { in: MirrorCommand; out: object };
  'admin-backup-mirror-settings': {
    in: {
      readonly revision: number;
      readonly values: MirrorValues;
      /** Needed where the PC shall go on by itself from now on. */
      readonly password?: string;
    };
    out: object;
  };
}

const storage = rightsIn('storage');

export const MIRROR_ACTIONS = {
  'admin-backup-mirror-command': storage('owner', 'Lokale Sicherung steuern'),
  'admin-backup-mirror-settings': storage('owner', 'Lokale Sicherung einstellen'),
} as const satisfies Traits<MirrorActions>;
