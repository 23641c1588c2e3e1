// One attempt to hand an installer over. App and worker talk by files beside the installer, which carry the attempt's
// token: the worker tells in a receipt how far it is, and the app takes its wish back by a file of its own.
import { createHash, randomUUID } from 'node:crypto';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { fileParts } from '../../../platform/files/file-parts.ts';
import { entryAt, namesIn } from '../../../platform/files/folders.ts';
import { writeNewFile } from '../../../platform/files/new-file.ts';
import { ReadError, readRegularFile } from '../../../platform/files/read-regular.ts';
import { recordIn } from '../../shared/is-record.ts';
import { isFailedPhase } from './failure-names.ts';
import type { HandoffError } from './handoff.ts';

/** How long the app waits for a worker that is ready. */
export const READY_TIMEOUT = 15_000;
/** The file names of receipts. */
export const RECEIPT = /^handoff-[0-9a-f-]{36}\.json$/;
const LARGEST_RECEIPT = 2048;
const LARGEST_PROGRAM = 314_572_800;
const WAITING = 'waiting-parent';

export interface Attempt {
  readonly token: string;
  readonly folder: string;
  readonly receipt: string;
}

export function newAttempt(installer: string): Attempt {
  const token = randomUUID();
  const folder = dirname(installer);
  return { token, folder, receipt: join(folder, `handoff-${token}.json`) };
}

/** Tells the worker to give up. If it was told before, nothing changes: it has found that file, or will. */
export function takeBack({ receipt, token }: Pick<Attempt, 'receipt' | 'token'>): void {
  try {
    writeNewFile(`${receipt}.cancel`, token);
  } catch {
    // The worker then ends by its own time limits.
  }
}

/** Stops workers that wait for the app's end: anyone who starts it again wants no installer in the middle of it. */
export function takeBackWaiting(folder: string): void {
  for (const name of namesIn(folder)) {
    const [, token] = /^(?:job|handoff)-([0-9a-f-]{36})\.json$/.exec(name) ?? [];
    if (!token) continue;
    const receipt = join(folder, `handoff-${token}.json`);
    try {
      // Without a receipt, its worker is only just starting.
      const { phase } = receiptAt(receipt) ?? { phase: WAITING };
      if (phase === WAITING) takeBack({ receipt, token });
    } catch {
      // This is no receipt that any worker goes by.
    }
  }
}

function receiptAt(path: string): Readonly<Record<string, unknown>> | undefined {
  try {
    return recordIn(readRegularFile(path, LARGEST_RECEIPT).toString());
  } catch (error) {
    if (error instanceof ReadError && error.problem === 'missing') return undefined;
    throw error;
  }
}

interface Wait {
  readonly every: number;
  readonly within: number;
  /** Fails when the worker can't answer any more. */
  refuseEnded(): void;
  /** What is wrong, for each way in which it may go wrong. */
  readonly invalid: HandoffError;
  readonly failed: (phase: string | undefined) => HandoffError;
  readonly late: HandoffError;
}

export async function waitForWorker({ receipt, token }: Attempt, wait: Wait): Promise<void> {
  for (const end = performance.now() + wait.within; ; await setTimeout(wait.every)) {
    wait.refuseEnded();
    let receiptContent: Readonly<Record<string, unknown>> | undefined;
    try {
      receiptContent = receiptAt(receipt);
    } catch (error) {
      throw error instanceof ReadError ? wait.invalid : error;
    }
    if (receiptContent?.token === token && receiptContent.parentId === process.pid) {
      if (receiptContent.phase === WAITING) return;
      if (receiptContent.phase === 'failed')
        throw wait.failed(isFailedPhase(receiptContent.stage) ? receiptContent.stage : undefined);
    }
    if (performance.now() >= end) throw wait.late;
  }
}

/** The digest of the app's program as it is now: the worker opens no other. */
export async function digestOfApp(path: string): Promise<string> {
  const named = isAbsolute(path) && ['tivora.exe', 'brennquist.exe'].includes(basename(path).toLowerCase());
  if (!named) throw new Error('Ungültiger Wiederanlauf.');
  const file = entryAt(path)?.kind === 'file' ? await fileParts(path) : undefined;
  if (!file || file.size > LARGEST_PROGRAM) throw new Error('Wiederanlauf nicht sicher.');
  const hash = createHash('sha256');
  for await (const part of file.read()) hash.update(part);
  return hash.digest('hex');
}
