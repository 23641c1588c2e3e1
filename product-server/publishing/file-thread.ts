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

/** In milliseconds: how often it tells how far it is, and how long it stays without work. */
const PACE = 200;
const PATIENCE = 30_000;

export function openFileThread(): { readonly work: FileWork; close(): Promise<void> } {
  const waiting = new Map<number, (answer: Answer) => void>();
  let count = 0;
  let worker: Worker | undefined;
  let rest: ReturnType<typeof setTimeout> | undefined;

  async function end(): Promise<void> {
    clearTimeout(rest);
    const ended = worker;
    worker = undefined;
    ended?.ref();
    await ended?.terminate();
  }
  function begin(): Worker {
    const begun = new Worker(new URL(import.meta.url));
    begun.unref();
    begun.on('message', (answer: Answer) => waiting.get(answer.id)?.(answer));
    begun.on('error', (error) => {
      if (worker === begun) worker = undefined;
      for (const [id, answer] of waiting) answer({ id, error });
    });
    return begun;
  }

  return {
    work: (task, tell) =>
      new Promise((done, fail) => {
        clearTimeout(rest);
        const id = ++count;
        waiting.set(id, (answer) => {
          if ('done' in answer) return tell?.(answer.done);
          waiting.delete(id);
          if (waiting.size === 0) rest = setTimeout(() => void end(), PATIENCE).unref();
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
    let told = 0;
    const tell = (done: Done) => {
      if (performance.now() - told < PACE) return;
      told = performance.now();
      port.postMessage({ id, done } satisfies Answer);
    };
    try {
      port.postMessage({ id, found: work(task, tell) } satisfies Answer);
    } catch (error) {
      port.postMessage({ id, error } satisfies Answer);
    }
  });
}
