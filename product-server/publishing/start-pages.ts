// The pages that the server's start brings: who develops sees what they built, without publishing it. They are taken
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
  /** These are shown as they lie there: nothing else is known yet, or they couldn't be copied. */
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
  const brought = settings.of('pages-from-start', object({ digest: string() }), { digest: '' });
  const isThere = () => {
    const served = states.served();
    return (
      served !== undefined &&
      Object.keys(served.files).every((file) => existsSync(join(states.folderOf(served.id), file)))
    );
  };
  let shown = isThere() ? undefined : pages;
  /** What was published last when that began: whatever comes after it is shown in their place. */
  let under = states.served()?.id;
  let isTaken = false;
  /** The digest of those that this start has brought. */
  let taken: string | undefined;
  // Who publishes others while these can't be copied wants those, after the next start as well.
  states.whenPublished(() => {
    const { revision, values } = brought.now();
    if (taken !== undefined && taken !== values.digest) brought.change(revision, { digest: taken });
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
      return states.served()?.id === under ? shown : undefined;
    },
    get isTaken() {
      return isTaken;
    },
    async take() {
      const list = pages === undefined || isTaken ? undefined : readList(pages);
      if (!pages || !list) return;
      isTaken = true;
      taken = list.digest;
      if (shown === undefined && list.digest === brought.now().values.digest) return;
      if (shown === undefined && list.digest === states.served()?.digest) {
        brought.change(brought.now().revision, { digest: list.digest });
        return;
      }
      try {
        // Until all are there, everybody gets those from before: never a page of one state and a script of another.
        await copy(pages, list);
        shown = undefined;
      } catch (error) {
        shown = pages;
        under = states.served()?.id;
        throw error;
      }
    },
  };
}
