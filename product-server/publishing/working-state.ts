// Which state is the next one: what was built beside the served pages, or what came since then in another way. With
// nothing new, it is the one that people see.
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { entryAt } from '../../platform/files/folders.ts';
import { designOf } from './changes.ts';
import { type BuiltState, LIST, readList } from './file-list.ts';
import type { PageState, States } from './states.ts';

export interface Working {
  /** There is none before the first pages. */
  readonly state: PageState | undefined;
  /** The folder where the state lies. */
  readonly from: string;
  /** Somebody builds, or a build broke off: there are files, and no list. */
  readonly isBuilding: boolean;
  /** When the build's last file came, in milliseconds. */
  readonly buildingAt?: number;
}

export interface WorkingState {
  now(): Working;
  /** A mark of how the build beside the server looks; for those who bring a state in another way. */
  seen(): string;
}

export function createWorkingState(states: States, candidate: string | undefined): WorkingState {
  let lastRead: { readonly mark: string; readonly list: BuiltState | undefined } | undefined;
  /**
   * The mark has no number of the disk, nor a path: some disks get another number with each restart, and a folder may
   * be moved.
   */
  function buildMark(): string {
    const stats = candidate ? statSync(join(candidate, LIST), { bigint: true, throwIfNoEntry: false }) : undefined;
    return stats ? `${stats.size}:${stats.mtimeNs}` : '';
  }
  function built(): BuiltState | undefined {
    const mark = buildMark();
    if (lastRead?.mark !== mark) lastRead = { mark, list: mark && candidate ? readList(candidate) : undefined };
    return lastRead.list;
  }

  return {
    seen: buildMark,
    now() {
      const served = states.served();
      const newest = states.newest();
      const unpublished = newest?.published ? undefined : newest;
      const workingAt = (state: PageState | undefined, buildingAt?: number): Working => ({
        state,
        from: state?.origin === 'build' && !state.published ? (candidate ?? '') : states.folderOf(state?.id ?? ''),
        isBuilding: buildingAt !== undefined,
        ...(buildingAt !== undefined && { buildingAt }),
      });
      const isOwn = newest?.origin === 'restored' || newest?.origin === 'feedback';
      // If the state that people see is restored, that is no news.
      if (isOwn && newest.seen === buildMark()) return workingAt(newest.digest === served?.digest ? served : newest);
      const list = built();
      if (!candidate || !list) {
        const folder = candidate === undefined ? undefined : entryAt(candidate);
        return workingAt(folder && unpublished?.origin === 'build' ? unpublished : served, folder?.changedAt);
      }
      const isOlder = served?.origin === 'start' && list.builtAt < served.builtAt;
      if (!served || isOlder || list.digest === served.digest) return workingAt(served);
      if (unpublished?.origin === 'build' && unpublished.digest === list.digest) return workingAt(unpublished);
      const { digest, files, builtAt } = list;
      return workingAt(
        states.add({ digest, files, builtAt, origin: 'build', design: designOf(served, files), seen: buildMark() }),
      );
    },
  };
}
