// Where the space goes in the server's folder. With many files that takes longer than a page may: it has the last figures
// while they are counted anew, or what was counted so far.
import { setTimeout as pause } from 'node:timers/promises';
import type { StorageGroup } from '../../../app/shared/console/storage-actions.ts';
import { namesIn } from '../../../platform/files/folders.ts';
import { type FolderSize, type RunningTask, startTask } from '../../backup/worker-tasks.ts';
import type { Ground } from '../../endpoint.ts';

/**
 * In milliseconds: how long the figures count as new, how long they are shown while others are counted, and how long a
 * page waits for its first ones.
 */
const REMEMBERED = 60_000;
const STILL_GOOD = 150_000;
const TIMEOUT = 500;

const REST = 'Mails, Schlüssel & Übriges';
const AREAS: readonly (readonly [label: string, holds: RegExp])[] = [
  ['Datenbank', /^server\.sqlite/],
  ['Dateien der Mitglieder', /^files$/],
  ['Systemsicherungen', /^backups$/],
  ['Veröffentlichte Seiten', /^pages$/],
  ['Pakete der App und der Erweiterung', /^(?:published-apps|extension-packages)$/],
  [REST, /(?:)/],
];
const labelOf = (name: string) => AREAS.find(([, holds]) => holds.test(name))?.[0] ?? REST;

type MeasuredEntries = Readonly<Record<string, FolderSize>>;

function groupsOf(found: MeasuredEntries, isWhole: boolean): StorageGroup[] {
  const named = Map.groupBy(Object.entries(found), ([name]) => labelOf(name));
  return AREAS.flatMap(([label]) => {
    const parts = (named.get(label) ?? []).map(([, part]) => part);
    if (parts.length === 0) return [];
    const sum = (key: 'bytes' | 'files') => parts.reduce((all, part) => all + part[key], 0);
    const complete = isWhole && parts.every((part) => part.complete);
    return [{ label, bytes: sum('bytes'), files: sum('files'), complete }];
  });
}

export interface SpaceUsed {
  /** When the files were counted, in milliseconds. */
  readonly at: number;
  readonly cached: boolean;
  readonly groups: readonly StorageGroup[];
}

/** `anew` counts past whatever is remembered. */
export function createSpaceUsed({
  folder,
  clock,
}: Pick<Ground, 'folder' | 'clock'>): (anew: boolean) => Promise<SpaceUsed> {
  let lastResult: Omit<SpaceUsed, 'cached'> | undefined;
  let running: RunningTask<MeasuredEntries> | undefined;

  const uncounted = (): MeasuredEntries =>
    Object.fromEntries(namesIn(folder).map((name) => [name, { bytes: 0, files: 0, complete: false }]));
  async function finishCounting(counting: RunningTask<MeasuredEntries>): Promise<void> {
    try {
      const found = await counting.ended;
      lastResult = { at: clock.now(), groups: groupsOf(found, true) };
    } catch (error) {
      console.error(error);
    } finally {
      running = undefined;
    }
  }
  return async (anew) => {
    const age = lastResult ? Math.abs(clock.now() - lastResult.at) : Number.POSITIVE_INFINITY;
    if (lastResult && !anew && age < REMEMBERED) return { ...lastResult, cached: true };
    if (!running) {
      running = startTask({ kind: 'measure', folder });
      void finishCounting(running);
    }
    const counting = running;
    if (lastResult && !anew && age < STILL_GOOD) return { ...lastResult, cached: true };
    await Promise.race([counting.ended.catch(() => {}), pause(TIMEOUT, undefined, { ref: false })]);
    return {
      at: clock.now(),
      cached: false,
      groups: groupsOf({ ...uncounted(), ...counting.now() }, running !== counting),
    };
  };
}
