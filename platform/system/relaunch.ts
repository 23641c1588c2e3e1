import { spawn } from 'node:child_process';

/** What starts this program: the system keeps it for logins and links. */
export const ownCommand = (): string[] => [process.execPath, process.argv[1] ?? ''];

/** Starts this program anew, on its own feet. The caller ends itself. */
export function relaunch(args: readonly string[]): void {
  const [program = '', ...own] = ownCommand();
  const options = { detached: true, stdio: 'ignore', windowsHide: true } as const;
  spawn(program, [...process.execArgv, ...own, ...args], options).unref();
}
