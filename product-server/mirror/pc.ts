// What the server and the owner's PC tell each other. The PC fetches the backups and checks them by itself.
import {
  array,
  boolean,
  exactOptional,
  finite,
  type InferOutput,
  maxLength,
  minValue,
  nullable,
  number,
  object,
  picklist,
  pipe,
  string,
} from 'valibot';
import type { BackupWindowPolicy } from '../../app/shared/console/backup-window.ts';
import type { MirrorOrder, MirrorSettings } from '../../app/shared/console/mirror-actions.ts';

/** An order waits for the PC, which knows it again by its id. */
export interface PcOrder {
  readonly id: string;
  readonly action: MirrorOrder;
  /** The backup that the order is about. */
  readonly snapshotId?: string;
}

export interface ForPc {
  readonly settings: MirrorSettings;
  readonly policy: BackupWindowPolicy | undefined;
  /** Nothing starts by itself until the owner says so. */
  readonly held: boolean;
  readonly order: PcOrder | undefined;
}

const MOST = 100;
const text = pipe(string(), maxLength(200));
const amount = pipe(number(), finite(), minValue(0));

export const pcReport = object({
  /** Without a job, there is no worker. */
  worker: nullable(
    object({
      jobId: text,
      revision: number(),
      runNonce: text,
      snapshotId: text,
      phase: text,
      fullVerified: boolean(),
      pauseReason: exactOptional(text),
      settingsRevision: exactOptional(number()),
      policyRevision: exactOptional(number()),
      verifiedObjects: exactOptional(amount),
      totalObjects: exactOptional(amount),
      verifiedBytes: exactOptional(amount),
      totalBytes: exactOptional(amount),
      errorCode: exactOptional(text),
    }),
  ),
  /** What became of an order. */
  answer: exactOptional(object({ id: text, state: picklist(['accepted', 'completed', 'rejected']) })),
  volumes: pipe(array(object({ label: text, freeBytes: amount, freePercent: amount })), maxLength(MOST)),
  groups: pipe(array(object({ label: text, bytes: amount, files: amount, complete: boolean() })), maxLength(MOST)),
});
export type PcReport = InferOutput<typeof pcReport>;

/** Gives nothing while the PC can't be reached: then it got no order either. */
export type AskPc = (told: ForPc) => Promise<PcReport | undefined>;
