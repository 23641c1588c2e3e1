// For tests: the calls of a writer that is killed in the middle. Whoever is killed does nothing more, not even tidy up.
import { type Writing, writing } from './safe-write.ts';

const STEPS = ['openSync', 'writeSync', 'fsyncSync', 'closeSync', 'renameSync', 'rmSync', 'readdirSync'] as const;

/** Lets `write` be killed at its first step, at its second and so on, until it lives to its end. */
export function killAtEachStep(write: (io: Writing) => void, check: (step: number) => void): number {
  for (let last = 1; ; last++) {
    let steps = 0;
    const io: Writing = { ...writing };
    for (const name of STEPS) {
      const real = writing[name] as (...values: unknown[]) => unknown;
      Object.assign(io, {
        [name](...values: unknown[]) {
          if (++steps < last) return real(...values);
          // Half of the bytes may have arrived.
          if (steps === last && name === 'writeSync') real(values[0], (values[1] as Buffer).subarray(0, 3));
          throw new Error('killed');
        },
      });
    }
    try {
      write(io);
    } catch {}
    check(last);
    if (steps < last) return last - 1;
  }
}
