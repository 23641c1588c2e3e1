import { spawn } from 'node:child_process';

/** Starts this program anew, on its own feet. The caller ends itself. */
export function relaunch(args: readonly string[]): void {
  const program = process.argv[1] ?? '';
  spawn(process.execPath, [...process.execArgv, program, ...args], { detached: true, stdio: 'ignore' }).unref();
}
