import { spawn } from 'node:child_process';

/** A program that may go on when this one has ended. */
export interface StartedProgram {
  /** Why it never ran. */
  problem(): Error | undefined;
  /** Nothing while it runs; -1 when somebody ended it. */
  exitCode(): number | undefined;
  stop(): void;
  /** This program no longer waits for it. */
  leave(): void;
}

/** Without the system's shell, without a window, and with nothing to read or to write. */
export function startProgram(program: string, args: readonly string[], { detached = true } = {}): StartedProgram {
  const child = spawn(program, args, { detached, stdio: 'ignore', windowsHide: true });
  let problem: Error | undefined;
  let exitCode: number | undefined;
  child.on('error', (error) => {
    problem = error;
  });
  child.on('exit', (code) => {
    exitCode = code ?? -1;
  });
  return {
    problem: () => problem,
    exitCode: () => exitCode,
    stop: () => void child.kill(),
    leave: () => child.unref(),
  };
}
