// The repair's work, in a thread of its own.
import { workInThread } from '../../../platform/system/thread.ts';
import type { RecoveryProgress } from '../../shared/recovery/repair-window.ts';
import { catalogue } from './catalogue.ts';
import { type GuardOptions, loadGuards } from './guards.ts';
import { recover } from './recover.ts';

export interface RepairJob extends GuardOptions {
  /** Without a choice, the profiles are only listed. */
  readonly choice?: string;
}

/** The pause between two reports of a stage, in milliseconds: thousands of small files would keep the window busy. */
const REPORT_PAUSE = 100;

await workInThread<RepairJob, RecoveryProgress>(async ({ choice, ...options }, report) => {
  const { appData } = options;
  if (choice === undefined) return catalogue(appData);
  let last = { stage: '', at: 0 };
  const progress = (now: RecoveryProgress) => {
    const at = Date.now();
    if (now.stage === last.stage && now.files < now.totalFiles && at - last.at < REPORT_PAUSE) return;
    last = { stage: now.stage, at };
    report(now);
  };
  return recover({ appData, choice, progress, ...(await loadGuards(options)) });
});
