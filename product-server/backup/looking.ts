// What takes long to find out about many files: a thread of its own does it, and ends with it.
//   const { now, ended } = look({ kind: 'measure', folder });      how far it is, and what it finds in the end
import { join } from 'node:path';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { entryAt, namesIn } from '../../platform/files/folders.ts';
import { type Check, check } from './check.ts';
import type { ManifestFile } from './manifests.ts';

/** What lies in a part of a folder. */
export interface Measured {
  readonly bytes: number;
  readonly files: number;
  /** The count didn't end at its limit. */
  readonly complete: boolean;
}

export interface Tasks {
  /** Each name in the folder, with all that lies below. */
  measure: { readonly in: { readonly folder: string }; readonly out: Readonly<Record<string, Measured>> };
  check: {
    readonly in: { readonly place: string; readonly manifest: ManifestFile; readonly milliseconds: number };
    readonly out: Check;
  };
}
type Task<Kind extends keyof Tasks> = { readonly kind: Kind } & Tasks[Kind]['in'];

export interface Looking<Found> {
  /** Nothing before the first word. */
  now(): Found | undefined;
  readonly ended: Promise<Found>;
}

export function look<Kind extends keyof Tasks>(task: Task<Kind>): Looking<Tasks[Kind]['out']> {
  let last: Tasks[Kind]['out'] | undefined;
  const worker = new Worker(new URL(import.meta.url), { workerData: task });
  worker.unref();
  const ended = new Promise<Tasks[Kind]['out']>((done, fail) => {
    worker.on('message', (found) => (last = found));
    worker.once('error', fail);
    worker.once('exit', () => (last === undefined ? fail(new Error('It ended too early')) : done(last)));
  });
  return { now: () => last, ended };
}

/** More than these take too long to count. */
const MOST = 1_000_000;
/** In milliseconds. */
const PACE = 50;

function measure(folder: string, tell: (found: Tasks['measure']['out']) => void): Tasks['measure']['out'] {
  const found: Record<string, { bytes: number; files: number; complete: boolean }> = {};
  let told = performance.now();
  for (const name of namesIn(folder)) {
    const sum = { bytes: 0, files: 0, complete: false };
    found[name] = sum;
    const open = [join(folder, name)];
    for (let path = open.pop(); path !== undefined && sum.files < MOST; path = open.pop()) {
      const entry = entryAt(path);
      if (entry?.kind === 'folder') for (const inside of namesIn(path)) open.push(join(path, inside));
      if (entry?.kind === 'file') {
        sum.files++;
        sum.bytes += entry.size;
      }
      if (performance.now() - told < PACE) continue;
      tell(found);
      told = performance.now();
    }
    sum.complete = open.length === 0;
  }
  return found;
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
