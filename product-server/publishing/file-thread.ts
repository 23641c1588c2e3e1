// Files are read and copied in a thread of their own: nobody who is served waits for them.
import { isMainThread, parentPort, Worker } from 'node:worker_threads';
import { type Done, type Findings, type Task, work } from './file-work.ts';

export type FileWork = (task: Task, tell?: (done: Done) => void) => Promise<Findings>;

interface Question {
  readonly id: number;
  readonly task: Task;
}
type Answer = { readonly id: number } & (
  | { readonly done: Done }
  | { readonly found: Findings }
  | { readonly error: unknown }
);

/** In milliseconds: how often the thread tells how far it is, and how long it stays without work. */
const REPORT_INTERVAL = 200;
const IDLE_TIMEOUT = 30_000;

export function openFileThread(): { readonly work: FileWork; close(): Promise<void> } {
  const callbacks = new Map<number, (answer: Answer) => void>();
  let count = 0;
  let worker: Worker | undefined;
  let idleTimer: ReturnType<typeof setTimeout> | undefined;

  async function end(): Promise<void> {
    clearTimeout(idleTimer);
    const ended = worker;
    worker = undefined;
    ended?.ref();
    await ended?.terminate();
  }
  function begin(): Worker {
    const newWorker = new Worker(new URL(import.meta.url));
    newWorker.unref();
    newWorker.on('message', (answer: Answer) => callbacks.get(answer.id)?.(answer));
    newWorker.on('error', (error) => {
      if (worker === newWorker) worker = undefined;
      for (const [id, answer] of callbacks) answer({ id, error });
    });
    return newWorker;
  }

  return {
    work: (task, tell) =>
      new Promise((done, fail) => {
        clearTimeout(idleTimer);
        const id = ++count;
        callbacks.set(id, (answer) => {
          if ('done' in answer) return tell?.(answer.done);
          callbacks.delete(id);
          if (callbacks.size === 0) idleTimer = setTimeout(() => void end(), IDLE_TIMEOUT).unref();
          if ('found' in answer) done(answer.found);
          else fail(answer.error);
        });
        worker ??= begin();
        worker.postMessage({ id, task } satisfies Question);
      }),
    close: end,
  };
}

if (!isMainThread && parentPort) {
  const port = parentPort;
  port.on('message', ({ id, task }: Question) => {
    let toldAt = 0;
    const tell = (done: Done) => {
      if (performance.now() - toldAt < REPORT_INTERVAL) return;
      toldAt = performance.now();
      port.postMessage({ id, done } satisfies Answer);
    };
    try {
      port.postMessage({ id, found: work(task, tell) } satisfies Answer);
    } catch (error) {
      port.postMessage({ id, error } satisfies Answer);
    }
  });
}
