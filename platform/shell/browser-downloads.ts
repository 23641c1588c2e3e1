// The system's dialog for a new file, which the browser opens for a download. It asks as soon as the answer begins,
// writes beside the chosen place, and moves there what is complete.
import { randomBytes } from 'node:crypto';
import type { DevTools } from './devtools-pipe.ts';
import { openOutlet } from './file-outlet.ts';
import { ORIGIN } from './launch.ts';
import { act, type Command, create, forget } from './page-objects.ts';
import type { AppRequest, Forwarding, NewFile } from './shell.ts';

/** Milliseconds. A browser that doesn't tell that a place was chosen gets the file after this time all the same. */
const TIMEOUT = 60_000;

const BEGIN = `function (name) {
  this.download = name;
  this.click();
}`;

interface Saving {
  readonly from: string;
  /** The browser's own name for the download. */
  guid?: string;
  progress(): unknown;
  end(path: string | undefined): void;
}

export interface BrowserDownloads {
  /** Gives the path of the new file, or nothing when none was chosen or the window closed. */
  save(page: Command, file: NewFile, closed: Promise<undefined>): Promise<string | undefined>;
  /** Leads the browser from the download's address to the outlet that hands it the file. */
  serve(request: AppRequest): Forwarding | undefined;
}

export function createDownloads(devtools: DevTools): BrowserDownloads {
  const savings = new Map<string, Saving>();
  const savingOf = (guid: string) => [...savings.values()].find((saving) => saving.guid === guid);
  devtools.on('Browser.downloadWillBegin', ({ guid, url }) => {
    const saving = savings.get(url);
    if (saving) saving.guid = guid;
  });
  devtools.on('Browser.downloadProgress', ({ guid, state, filePath }) => {
    if (state === 'inProgress') savingOf(guid)?.progress();
    else savingOf(guid)?.end(state === 'completed' ? filePath : undefined);
  });
  void devtools.closed.then(() => {
    for (const saving of savings.values()) saving.end(undefined);
  });
  void devtools.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }).catch(() => {});

  return {
    serve({ url }) {
      const saving = savings.get(url.href);
      return saving && { from: saving.from, headers: {}, judge: () => undefined };
    },
    async save(page, file, closed) {
      const placed = Promise.withResolvers<void>();
      const outcome = Promise.withResolvers<string | undefined>();
      /** Whether the user has chosen a place. Where the browser doesn't tell, nobody knows. */
      let hasPlace: boolean | undefined;
      const begin = (isChosen: boolean) => {
        hasPlace ??= isChosen;
        placed.resolve();
      };
      const silence = setTimeout(begin, TIMEOUT, false);
      const outlet = await openOutlet(file, placed.promise);
      const url = `${ORIGIN}/${randomBytes(16).toString('hex')}`;
      let told = 0;
      savings.set(url, {
        from: outlet.address,
        // The browser reports progress when the download begins. No byte has come yet, so a second report can only mean
        // that a place was chosen.
        progress: () => ++told === 2 && begin(true),
        end: outcome.resolve,
      });
      try {
        const link = await create(page, `Object.assign(document.createElement('a'), { href: ${JSON.stringify(url)} })`);
        await act(page, link, BEGIN, file.name);
        forget(page, link);
        const path = await Promise.race([outcome.promise, closed]);
        if (path === undefined && outlet.failure) throw outlet.failure;
        if (path === undefined && hasPlace) throw new Error('The browser could not keep the file');
        return path;
      } finally {
        clearTimeout(silence);
        savings.delete(url);
        // A download that isn't complete breaks off with this, and the browser keeps nothing of it.
        outlet.close();
      }
    },
  };
}
