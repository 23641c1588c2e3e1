// The small program that installs an update once the app has ended. It runs from a copy beside the installer, so that
// the installer can replace the one that it came with.
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { sha256 } from '../../../platform/files/digest.ts';
import { writeNewFile } from '../../../platform/files/new-file.ts';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import type { StartedProgram, startProgram } from '../../../platform/system/started-program.ts';
import { recordIn } from '../../shared/is-record.ts';
import { HandoffError, type HandoffTask, type Installation } from './handoff.ts';
import { type Attempt, digestOfApp, newAttempt, READY_TIMEOUT, takeBack, waitForWorker } from './handoff-attempt.ts';

const LARGEST_WORKER = 262_144;
const LARGEST_JOB = 16_384;
const WAIT_SECONDS = 120;
const START = 'start-native-worker';

const failure = (message: string, code: string, phase?: string) =>
  new HandoffError(message, { code: `UPDATE_NATIVE_${code}`, ...(phase && { phase }), nativeStopped: true });

/** The worker as it was built; fails when anything about it has changed. */
function readWorker(folder: string): { readonly path: string; readonly bytes: Buffer } {
  const record = recordIn(readRegularFile(join(folder, 'update-worker-integrity.json'), 4096).toString());
  const path = join(folder, 'update-worker.exe');
  const bytes = readRegularFile(path, LARGEST_WORKER);
  const source = readRegularFile(join(folder, 'update-worker.cs'), LARGEST_WORKER);
  const holds =
    record?.abi === 1 &&
    record.binaryBytes === bytes.length &&
    record.binarySha256 === sha256(bytes) &&
    record.sourceSha256 === sha256(source);
  if (!holds) throw new Error('The update worker is not the one that was built');
  return { path, bytes };
}

export const workerFile = (folder: string): string => readWorker(folder).path;

/** Writes the files of a hand-over: what the worker is to do, and a copy of the worker itself. */
async function prepare(attempt: Attempt, installer: string, task: HandoffTask, folder: string) {
  let worker: ReturnType<typeof readWorker>;
  try {
    worker = readWorker(folder);
  } catch {
    throw failure('Der unabhängige Updatehelfer ist nicht verfügbar.', 'HELPER_UNAVAILABLE');
  }
  const { token, receipt } = attempt;
  const { size, restartExecutable } = task;
  const restartSha256 = await digestOfApp(restartExecutable).catch((error: Error) => {
    throw failure(error.message, 'INVALID_METADATA');
  });
  const job = JSON.stringify({
    schema: 1,
    kind: 'tivora-verified-update-v1',
    token,
    parentId: process.pid,
    waitSeconds: WAIT_SECONDS,
    installer,
    receipt,
    size,
    sha256: task.sha256,
    restartExecutable,
    restartSha256,
    dryRun: false,
  });
  if (Buffer.byteLength(job) > LARGEST_JOB) throw failure('Ungültige Übergabegröße.', 'INVALID_METADATA');
  const jobPath = join(attempt.folder, `job-${token}.json`);
  const copy = join(attempt.folder, `native-worker-${token}.exe`);
  writeNewFile(jobPath, job);
  writeNewFile(copy, worker.bytes, 0o700);
  if (!readRegularFile(copy, LARGEST_WORKER).equals(worker.bytes)) {
    throw failure('Die geprüfte Helferkopie ist nicht vollständig.', 'HELPER_UNAVAILABLE');
  }
  return { copy, jobPath };
}

/** Tells whether the worker is gone: before that, no other may be tried. */
async function stop(program: StartedProgram): Promise<boolean> {
  const hasEnded = () => program.exitCode() !== undefined || program.problem() !== undefined;
  if (!hasEnded()) program.stop();
  for (const end = performance.now() + 2000; !hasEnded() && performance.now() < end; ) await setTimeout(20);
  return hasEnded();
}

export async function launchNativeInstaller(
  installer: string,
  task: HandoffTask,
  { worker: folder, runner }: Pick<Installation, 'worker' | 'runner'>,
  start: typeof startProgram,
): Promise<string> {
  const attempt = newAttempt(installer);
  const { copy, jobPath } = await prepare(attempt, installer, task, folder);
  task.onStatus({ phase: START, worker: 'native-v1' });
  const [program = copy, ...own] = runner ? [runner, copy] : [copy];
  const worker = start(program, [...own, '--job', jobPath]);
  try {
    await waitForWorker(attempt, {
      every: 50,
      within: READY_TIMEOUT,
      refuseEnded() {
        if (worker.problem()) throw failure('Der Windows-Helfer konnte nicht starten.', 'START_FAILED', START);
        if (worker.exitCode() === undefined) return;
        throw failure('Der Windows-Helfer wurde vor seiner Bereitschaft beendet.', 'EXITED', START);
      },
      invalid: failure('Ungültiger Windows-Status.', 'RECEIPT_INVALID', START),
      failed: (phase = START) =>
        failure('Der Windows-Helfer meldet einen Vorbereitungsfehler.', 'WORKER_FAILED', phase),
      late: failure('Der Windows-Helfer bestätigt seine Bereitschaft nicht.', 'TIMEOUT', 'wait-worker'),
    });
  } catch (error) {
    takeBack(attempt);
    const { message, phase = START } = error as HandoffError;
    if (!(await stop(worker))) {
      throw new HandoffError(message, { code: 'UPDATE_NATIVE_CANCEL_UNCONFIRMED', phase });
    }
    throw error instanceof HandoffError ? error : failure(message, 'START_FAILED', START);
  }
  worker.leave();
  task.onStatus({ phase: 'worker-ready', worker: 'native-v1' });
  return attempt.receipt;
}
