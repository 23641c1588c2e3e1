// What the app finds when it looks at its own updates.

export const HANDOFF_PHASES = [
  'waiting-parent',
  'installer-started',
  'installation-complete',
  'installation-failed',
  'installer-unconfirmed',
  'failed',
  'failed-reopened',
  'verified-dry-run',
] as const;
export type HandoffPhase = (typeof HANDOFF_PHASES)[number];

/** What a worker said of its work, as far as it is shown. */
export interface ReceiptSummary {
  readonly phase: HandoffPhase;
  readonly stage: string;
  /** The time as the worker wrote it. */
  readonly at: string;
  readonly worker: 'native-v1' | 'powershell-v1';
  readonly installerExitCode?: number;
}

export interface RepairReport {
  readonly schema: 1;
  /** Unix seconds. */
  readonly at: number;
  readonly version: string;
  readonly build: number;
  /** The program that installs updates. */
  readonly helper: 'verified' | 'unavailable';
  readonly partialDownloads: number;
  /** False when there was more than it looked at. */
  readonly inventoryComplete: boolean;
  readonly lastReceipt: ReceiptSummary | null;
  readonly failure: { readonly build: number; readonly code: string; readonly phase: string } | null;
  readonly update: { readonly status: string; readonly phase: string };
  readonly profileDataTouched: false;
  readonly kernelRollback: false;
}
