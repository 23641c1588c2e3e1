// Unexpected errors of the last day: which kind, where, how often, and when last. Their messages stay out: they may hold
// what somebody wrote.
import { basename } from 'node:path';
import type { Clock } from '../../../platform/time/clock.ts';
import { inBerlin } from '../../in-berlin.ts';

const DAY = 86_400_000;
/** The most errors that are kept of one kind at one place. */
const MOST = 1000;
const time = inBerlin({
  day: '2-digit',
  month: '2-digit',
  year: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  second: '2-digit',
});

export interface Unexpected {
  /** `path` is the endpoint's, where there is one. */
  note(error: unknown, path: string | undefined): void;
  /** Tells of the errors in words, the latest first. */
  told(): Readonly<Record<string, string>>;
}

const kindOf = (error: unknown) => (error instanceof Error ? error.constructor.name : typeof error);

export function createUnexpected(clock: Clock): Unexpected {
  const times = new Map<string, number[]>();
  return {
    note(error, path) {
      const name = `${path ? basename(path) : 'Webseiten'} · ${kindOf(error)}`;
      const before = times.get(name) ?? [];
      times.delete(name);
      times.set(name, [...before.slice(1 - MOST), clock.now()]);
    },
    told() {
      const since = clock.now() - DAY;
      const lately = Array.from(times, ([name, all]) => [name, all.filter((at) => at > since)] as const);
      const sentences = lately.flatMap(([name, all]) => {
        const last = all.at(-1);
        if (last === undefined) return [];
        const count = `${all.length === MOST ? 'mindestens ' : ''}${all.length}`;
        return [[name, `Unerwarteter Fehler · ${count} in 24 Stunden · zuletzt ${time.format(last)}`] as const];
      });
      return Object.fromEntries(sentences.reverse());
    },
  };
}
