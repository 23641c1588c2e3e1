import { spawn } from 'node:child_process';

/** A program that may go on when this one has ended. */
export interface StartedProgram {
  /** Why the program never ran, if it didn't. */
  problem(): Error | undefined;
  /** Gives nothing while the program runs, and -1 when somebody ended it. */
  exitCode(): number | undefined;
  stop(): void;
  /** Lets this process end while the program still runs. */
  leave(): void;
}

/** Starts a program without a shell and without a window. It has no input, and nobody reads its output. */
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
