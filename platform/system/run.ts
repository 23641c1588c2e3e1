import { execFile } from 'node:child_process';
import { promisify } from 'node:util';

/** Runs a program without a window and gives what it prints. Fails when it does, takes too long or prints too much. */
export async function run(
  program: string,
  args: readonly string[],
  { timeout, limit = 65_536, env = process.env }: { timeout: number; limit?: number; env?: NodeJS.ProcessEnv },
): Promise<string> {
  const options = { timeout, maxBuffer: limit, env, windowsHide: true, killSignal: 'SIGKILL' } as const;
  return (await promisify(execFile)(program, args, options)).stdout;
}
