import { spawn } from 'node:child_process';

/**
 * What starts this program: the system keeps it for logins and links. An installation has a starter of its own, which
 * `TIVORA_PROGRAM` names: it knows what the program needs.
 */
export function ownCommand(): string[] {
  const starter = process.env.TIVORA_PROGRAM;
  return starter ? [starter] : [process.execPath, process.argv[1] ?? ''];
}

/**
 * Starts this program anew, on its own feet. The caller ends itself.
 * In a checkout, `TIVORA_STARTER` names the script that starts it together with what it needs and what ends with it.
 */
export function relaunch(args: readonly string[]): void {
  const script = process.env.TIVORA_STARTER;
  const [program = '', ...own] = script ? [process.execPath, script] : ownCommand();
  const options = { detached: true, stdio: 'ignore', windowsHide: true } as const;
  // Node's own options make sense only when Node itself is started again, not for an installed starter.
  const forNode = program === process.execPath ? process.execArgv : [];
  spawn(program, [...forNode, ...own, ...args], options).unref();
}
