// The pages that the server's start brings: developers see what they built, without publishing it. They are taken
// once, as soon as they are whole. What is built later waits for the next start, and what was published since outlives
// each start that brings the same.
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { object, string } from 'valibot';
import type { Ground } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { changesOf, designOf } from './changes.ts';
import { type BuiltState, readList } from './file-list.ts';
import type { FileWork } from './file-thread.ts';
import type { States } from './states.ts';

export interface StartPages {
  /**
   * The folder from which these pages are shown as they lie there: nothing else is known yet, or they couldn't be
   * copied.
   */
  readonly shown: string | undefined;
  readonly isTaken: boolean;
  take(): Promise<void>;
}

export function createStartPages(
  { database, settings }: Pick<Ground, 'database' | 'settings'>,
  pages: string | undefined,
  states: States,
  work: FileWork,
): StartPages {
  const broughtDigest = settings.of('pages-from-start', object({ digest: string() }), { digest: '' });
  const isThere = () => {
    const served = states.served();
    return (
      served !== undefined &&
      Object.keys(served.files).every((file) => existsSync(join(states.folderOf(served.id), file)))
    );
  };
  let shownFolder = isThere() ? undefined : pages;
  /** What was published last when that began: whatever comes after it is shown in place of the folder. */
  let publishedBefore = states.served()?.id;
  let isTaken = false;
  /** The digest of the pages that this start has brought. */
  let takenDigest: string | undefined;
  // An owner who publishes other pages while these can't be copied wants those, after the next start as well.
  states.whenPublished(() => {
    const { revision, values } = broughtDigest.now();
    if (takenDigest !== undefined && takenDigest !== values.digest)
      broughtDigest.change(revision, { digest: takenDigest });
  });

  async function copy(from: string, { digest, files, builtAt }: BuiltState): Promise<void> {
    const served = states.served();
    const state = states.add({ digest, files, builtAt, origin: 'start', design: designOf(served, files), seen: '' });
    const { wrong } = await work({ kind: 'copy', folder: states.folderOf(state.id), from, files });
    if (wrong.length > 0) throw new Error(`The pages changed while they were taken: ${wrong}`);
    const changes = changesOf(served, state).map(({ area, id, title }) => ({ area, item: id, title }));
    inTransaction(database, () => states.publish(state.id, changes));
  }

  return {
    get shown() {
      return states.served()?.id === publishedBefore ? shownFolder : undefined;
    },
    get isTaken() {
      return isTaken;
    },
    async take() {
      const list = pages === undefined || isTaken ? undefined : readList(pages);
      if (!pages || !list) return;
      isTaken = true;
      takenDigest = list.digest;
      if (shownFolder === undefined && list.digest === broughtDigest.now().values.digest) return;
      if (shownFolder === undefined && list.digest === states.served()?.digest) {
        broughtDigest.change(broughtDigest.now().revision, { digest: list.digest });
        return;
      }
      try {
        // Until all files are there, everybody gets those from before: never a page of one state and a script of
        // another.
        await copy(pages, list);
        shownFolder = undefined;
      } catch (error) {
        shownFolder = pages;
        publishedBefore = states.served()?.id;
        throw error;
      }
    },
  };
}
