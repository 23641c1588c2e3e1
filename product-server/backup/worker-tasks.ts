// Worker tasks: what takes long to find out about many files has a thread of its own, which ends with it.
//   const { now, ended } = startTask({ kind: 'measure', folder });      how far it is, and what it finds in the end
import { join } from 'node:path';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { entryAt, namesIn } from '../../platform/files/folders.ts';
import { type Check, check } from './check.ts';
import type { ManifestFile } from './manifests.ts';

/** What lies in a part of a folder. */
export interface FolderSize {
  readonly bytes: number;
  readonly files: number;
  /** Whether everything was counted: the count ends at a limit. */
  readonly complete: boolean;
}

export interface Tasks {
  /** Each name in the folder, with all that lies below. */
  measure: { readonly in: { readonly folder: string }; readonly out: Readonly<Record<string, FolderSize>> };
  check: {
    readonly in: { readonly place: string; readonly manifest: ManifestFile; readonly milliseconds: number };
    readonly out: Check;
  };
}
type Task<Kind extends keyof Tasks> = { readonly kind: Kind } & Tasks[Kind]['in'];

export interface RunningTask<Found> {
  /** Gives nothing before the task's first word. */
  now(): Found | undefined;
  readonly ended: Promise<Found>;
}

export function startTask<Kind extends keyof Tasks>(task: Task<Kind>): RunningTask<Tasks[Kind]['out']> {
  let latestFinding: Tasks[Kind]['out'] | undefined;
  const worker = new Worker(new URL(import.meta.url), { workerData: task });
  worker.unref();
  const ended = new Promise<Tasks[Kind]['out']>((done, fail) => {
    worker.on('message', (found) => (latestFinding = found));
    worker.once('error', fail);
    worker.once('exit', () =>
      latestFinding === undefined ? fail(new Error('It ended too early')) : done(latestFinding),
    );
  });
  return { now: () => latestFinding, ended };
}

/** More files than these take too long to count. */
const MOST = 1_000_000;
/** In milliseconds: how often a task tells how far it is. */
const REPORT_INTERVAL = 50;

function measure(folder: string, tell: (found: Tasks['measure']['out']) => void): Tasks['measure']['out'] {
  const measured: Record<string, { bytes: number; files: number; complete: boolean }> = {};
  let toldAt = performance.now();
  for (const name of namesIn(folder)) {
    const sum = { bytes: 0, files: 0, complete: false };
    measured[name] = sum;
    const pathsToVisit = [join(folder, name)];
    for (let path = pathsToVisit.pop(); path !== undefined && sum.files < MOST; path = pathsToVisit.pop()) {
      const entry = entryAt(path);
      if (entry?.kind === 'folder') for (const inside of namesIn(path)) pathsToVisit.push(join(path, inside));
      if (entry?.kind === 'file') {
        sum.files++;
        sum.bytes += entry.size;
      }
      if (performance.now() - toldAt < REPORT_INTERVAL) continue;
      tell(measured);
      toldAt = performance.now();
    }
    sum.complete = pathsToVisit.length === 0;
  }
  return measured;
}

if (!isMainThread && parentPort) {
  const port = parentPort;
  const task = workerData as Task<'measure'> | Task<'check'>;
  const tell = (found: unknown) => port.postMessage(found);
  if (task.kind === 'measure') tell(measure(task.folder, tell));
  else {
    const end = performance.now() + task.milliseconds;
    tell(check(task.place, task.manifest, () => performance.now() > end));
  }
}
