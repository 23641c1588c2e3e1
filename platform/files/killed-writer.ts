// For tests: the calls of a writer that is killed in the middle. A killed process does nothing more, not even tidy up.
import { type Writing, writing } from './safe-write.ts';

const STEPS = [
  'openSync',
  'writeSync',
  'fsyncSync',
  'closeSync',
  'renameSync',
  'rmSync',
  'mkdirSync',
  'readdirSync',
] as const;

type Counts = (name: (typeof STEPS)[number], values: readonly unknown[]) => boolean;
/** Counts only the calls that change what is on the disk. */
export const changes: Counts = (name, [, how]) =>
  name === 'openSync' ? how !== 'r' : !['fsyncSync', 'closeSync', 'readdirSync'].includes(name);

/** Lets `write` be killed at its first step, at its second and so on, until it lives to its end. */
export function killAtEachStep(write: (io: Writing) => void, check: (step: number) => void, counts?: Counts): number {
  for (let step = 1; ; step++) {
    const lived = killAt(step, write, counts);
    check(step);
    if (lived) return step - 1;
  }
}

/** Lets `write` be killed at its step number `last`. True when it came to its end before. */
export function killAt(last: number, write: (io: Writing) => void, counts?: Counts): boolean {
  const { io, gone } = killedAt(last, counts);
  try {
    write(io);
  } catch {}
  return gone();
}

/** For asynchronous writers. Call `gone` once the writer has settled: it tells whether it ended before that step. */
export function killedAt(lastStep: number, counts: Counts = () => true): { readonly io: Writing; gone(): boolean } {
  let steps = 0;
  const openFiles = new Set<unknown>();
  const io: Writing = { ...writing };
  for (const name of STEPS) {
    const real = writing[name] as (...values: unknown[]) => unknown;
    Object.assign(io, {
      [name](...values: unknown[]) {
        const isCounted = counts(name, values);
        if (isCounted) steps++;
        if (steps < lastStep) {
          const result = real(...values);
          if (name === 'openSync') openFiles.add(result);
          if (name === 'closeSync') openFiles.delete(values[0]);
          return result;
        }
        // Half of the bytes may have arrived.
        if (isCounted && steps === lastStep && name === 'writeSync')
          real(values[0], (values[1] as Buffer).subarray(0, 3));
        throw new Error('killed');
      },
    });
  }
  return {
    io,
    gone() {
      // The system closes the files of a killed process. While one is open, Windows lets nobody replace it.
      for (const file of openFiles) writing.closeSync(file as number);
      return steps < lastStep;
    },
  };
}
