// Which files people get. Documents name their script and styles with a checksum: anyone who loads a page while another
// state is published gets all parts of one.
import type { StartPages } from './start-pages.ts';
import type { States } from './states.ts';

export interface Site {
  /** The folder that has the file, for this address. */
  folderFor(file: string, query: string): string | undefined;
  /** The mark with which documents ask for the file. */
  markOf(file: string): string | undefined;
}

const LENGTH = 16;

/** A site of one folder, in which files may change at any time. */
export const siteAt = (folder: string | undefined): Site => ({ folderFor: () => folder, markOf: () => undefined });

export const createSite = (states: States, start: StartPages): Site => ({
  folderFor(file, query) {
    const served = states.served();
    if (start.shown !== undefined || !served) return start.shown;
    const before = states.before();
    const mark = query.slice(1);
    const has = (checksum: string | undefined) => mark.length === LENGTH && checksum?.startsWith(mark);
    const isOld = has(before?.files[file]?.sha256) && !has(served.files[file]?.sha256);
    // Fonts are asked for without a mark, and each has a name of its own.
    const isGone = !file.endsWith('.html') && !served.files[file] && before?.files[file] !== undefined;
    return states.folderOf((isOld || isGone) && before ? before.id : served.id);
  },
  markOf: (file) => (start.shown === undefined ? states.served()?.files[file]?.sha256.slice(0, LENGTH) : undefined),
});
