// Long work in a thread of its own: the windows answer at once meanwhile.
import { parentPort, Worker, workerData } from 'node:worker_threads';

type Message<Result, Report> = { readonly report: Report } | { readonly result: Result } | { readonly failure: string };

/** The thread ended without an answer. */
export class ThreadGone extends Error {}

/** Runs `module`, which calls `workInThread`. Of an error in there, only its message arrives here. */
export function runInThread<Result, Report>(
  module: URL,
  given: unknown,
  onReport: (report: Report) => void,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const thread = new Worker(module, { workerData: given });
    thread.on('message', (message: Message<Result, Report>) => {
      if ('report' in message) onReport(message.report);
      else if ('result' in message) resolve(message.result);
      else reject(new Error(message.failure));
    });
    thread.once('error', reject);
    thread.once('exit', () => reject(new ThreadGone()));
  });
}

/** Call it in the module that `runInThread` runs: it does the work there and sends back what comes of it. */
export async function workInThread<Given, Report>(
  work: (given: Given, report: (report: Report) => void) => unknown,
): Promise<void> {
  const send = (message: Message<unknown, Report>) => parentPort?.postMessage(message);
  try {
    send({ result: await work(workerData, (report) => send({ report })) });
  } catch (error) {
    send({ failure: error instanceof Error ? error.message : String(error) });
  }
}
