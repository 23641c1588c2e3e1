// The database's log can begin anew only while nobody writes. Whoever writes waits for that, and nobody who only reads.
import { setImmediate as nextRound } from 'node:timers/promises';
import type { Ground } from './endpoint.ts';
import { unlessFull } from './storage.ts';

/** To be awaited before anything is written. All who have waited go on at the same moment, and take turns again. */
export const untilWritable = ({ writable, pause }: Pick<Ground, 'writable' | 'pause'>): Promise<void> | undefined =>
  writable?.()?.then(nextRound).then(pause);

/** For what is noted of somebody who only reads, such as that they were given a message: they don't wait for it. */
export function noteOnceWritable({ writable }: Pick<Ground, 'writable'>, write: () => unknown): void {
  const note = () => unlessFull(write);
  const waiting = writable?.();
  if (waiting === undefined) note();
  else waiting.then(note).catch(console.error);
}
