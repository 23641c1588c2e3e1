// Each backup is made in a thread of its own, which asks the server for what only that knows.
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { type CapturedBackup, type CaptureHost, capture, NoRoom, type Progress } from './capture.ts';
import { FaultyDatabase } from './database-copy.ts';

/** After "rest", the backup goes on another time. */
const COMMANDS = ['go on', 'rest', 'stop'] as const;
export type BackupCommand = (typeof COMMANDS)[number];

export type Ending =
  | { readonly kind: 'done'; readonly captured: CapturedBackup }
  | { readonly kind: 'rest' }
  | { readonly kind: 'stop' | 'full' | 'faulty' }
  | { readonly kind: 'failed'; readonly error: unknown };

interface Duty {
  readonly id: string;
  readonly folder: string;
  /** When the backup began, by the server's clock. */
  readonly begun: number;
  /** One of `COMMANDS`, by its place there. */
  readonly command: Int32Array;
}
type Question = 'room' | 'hold' | 'release';
type Message =
  | { readonly asks: Question }
  | { readonly progress: Progress }
  | { readonly ending: Exclude<Ending, { kind: 'failed' }> };

export interface Running {
  readonly ended: Promise<Ending>;
  command(wanted: BackupCommand): void;
  /** Ends the thread as if it were killed. */
  close(): Promise<unknown>;
}

export interface Server {
  readonly folder: string;
  readonly begun: number;
  room(): Promise<number>;
  hold(): { release(): void };
  told(progress: Progress): void;
}

export function runBackup(id: string, { folder, begun, room, hold, told: reportProgress }: Server): Running {
  const command = new Int32Array(new SharedArrayBuffer(4));
  const worker = new Worker(new URL(import.meta.url), { workerData: { id, folder, begun, command } satisfies Duty });
  worker.unref();
  let heldFiles: ReturnType<typeof hold> | undefined;
  const answers: Readonly<Record<Question, () => unknown>> = {
    room,
    hold() {
      heldFiles = hold();
    },
    release() {
      heldFiles?.release();
      heldFiles = undefined;
    },
  };
  const ended = new Promise<Ending>((done) => {
    worker.on('message', async (message: Message) => {
      if ('ending' in message) done(message.ending);
      else if ('progress' in message) reportProgress(message.progress);
      else worker.postMessage(await answers[message.asks]());
    });
    worker.once('error', (error) => done({ kind: 'failed', error }));
  });
  worker.once('exit', answers.release);
  return {
    ended,
    command: (wanted) => void Atomics.store(command, 0, COMMANDS.indexOf(wanted)),
    close: () => worker.terminate(),
  };
}

/** In milliseconds: how often the thread tells how far it is. */
const REPORT_INTERVAL = 500;

class Interrupted extends Error {
  readonly command: 'rest' | 'stop';
  constructor(command: 'rest' | 'stop') {
    super(command);
    this.command = command;
  }
}

async function work(port: NonNullable<typeof parentPort>): Promise<void> {
  const { id, folder, begun, command }: Duty = workerData;
  const tell = (message: Message) => port.postMessage(message);
  /** Only one question may be open at a time. */
  const ask = (asks: Question) =>
    new Promise<unknown>((done) => {
      port.once('message', done);
      tell({ asks });
    });
  // The thread's own clock counts from the start of the whole server, too.
  const start = performance.now();
  let toldAt = 0;
  let phase: Progress['phase'] | undefined;
  let newest: Progress | undefined;
  const host: CaptureHost = {
    mayGoOn(phase) {
      const wanted = COMMANDS[Atomics.load(command, 0)];
      if (wanted === 'stop' || (wanted === 'rest' && phase === 'files')) throw new Interrupted(wanted);
    },
    room: async () => Number(await ask('room')),
    async holding(work) {
      await ask('hold');
      try {
        return await work();
      } finally {
        await ask('release');
      }
    },
    told(progress) {
      newest = progress;
      const now = performance.now();
      if (progress.phase === phase && now - toldAt < REPORT_INTERVAL) return;
      [toldAt, phase] = [now, progress.phase];
      tell({ progress });
    },
  };
  try {
    const captured = await capture(id, folder, host, () => begun + Math.round(performance.now() - start));
    // This tells what was written since the last word.
    if (newest) tell({ progress: newest });
    tell({ ending: { kind: 'done', captured } });
  } catch (error) {
    if (error instanceof Interrupted) tell({ ending: { kind: error.command } });
    else if (error instanceof NoRoom) tell({ ending: { kind: 'full' } });
    else if (error instanceof FaultyDatabase) tell({ ending: { kind: 'faulty' } });
    else throw error;
  }
}

if (!isMainThread && parentPort) await work(parentPort);
