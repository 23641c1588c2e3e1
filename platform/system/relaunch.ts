import { spawn } from 'node:child_process';

/** What starts this program: the system keeps it for logins and links. */
export const ownCommand = (): string[] => [process.execPath, process.argv[1] ?? ''];

/**
 * Starts this program anew, on its own feet. The caller ends itself.
 * `TIVORA_STARTER` names the script that starts it together with what it needs and what ends with it.
 */
export function relaunch(args: readonly string[]): void {
  const starter = process.env.TIVORA_STARTER;
  const [program = '', ...own] = starter ? [process.execPath, starter] : ownCommand();
  const options = { detached: true, stdio: 'ignore', windowsHide: true } as const;
  spawn(program, [...process.execArgv, ...own, ...args], options).unref();
}
