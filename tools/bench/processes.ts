// Benchmarks with many clients live in several processes, which speak by messages.
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';

/** Starts the module under Node, unless another runtime is named. What it prints is no result. */
export const start = (module: string, args: readonly string[] = [], execPath = process.execPath): ChildProcess =>
  fork(new URL(module, import.meta.url), args, { execPath, stdio: ['ignore', 'ignore', 'inherit', 'ipc'] });

/** The process's next message. Its end may be seen before its last message is read, but not its disconnecting. */
export async function reply(from: ChildProcess): Promise<unknown> {
  const ended = once(from, 'disconnect').then(() => {
    throw new Error('A process of the benchmark ended without an answer');
  });
  const [message] = await Promise.race([once(from, 'message'), ended]);
  return message;
}
