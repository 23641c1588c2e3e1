// A person's list of pages, as the main window of an app in memory would hold it.

import { createPageChanges, type PageChanges } from '../app/desktop/ui/pages/page-changes.ts';
import { createSavedPages, type SavedPages } from '../app/desktop/ui/pages/saved-pages.ts';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { NO_ANSWER, UserError } from '../app/shared/user-error.ts';
import type { MemoryApp } from './memory-app.ts';

export interface Cut {
  /** With `dead` nothing arrives, with `deaf` the answers get lost. */
  line: 'whole' | 'dead' | 'deaf';
}

export const askFrom =
  (app: MemoryApp, cut: Cut = { line: 'whole' }) =>
  async <Name extends keyof ServerActions>(
    action: Name,
    fields: ServerActions[Name]['in'],
  ): Promise<ServerActions[Name]['out']> => {
    const lost = UserError.of('The line is cut', { status: NO_ANSWER });
    if (cut.line === 'dead') throw lost;
    const reply = await app.call('layer-request', { action, ...fields });
    if (cut.line === 'deaf') throw lost;
    if (reply.ok) return reply;
    throw UserError.of(reply.error ?? '', reply.status === undefined ? {} : { status: reply.status });
  };

/** What the user does there. `marked` runs when the server has a favourite, and before anything else happens. */
export function changesOf(app: MemoryApp, pages: SavedPages, marked = () => {}): PageChanges {
  const ask = askFrom(app);
  return createPageChanges({
    pages,
    request: (name, id) => app.call(name, id),
    async mark({ kind, url, title }, value) {
      await ask('favorite-set', { kind, url, title, value });
      pages.favoriteChanged({ kind, url, title }, value);
      marked();
    },
  });
}

export async function openPagesOf(app: MemoryApp, cut?: Cut): Promise<SavedPages> {
  const pages = createSavedPages(await app.state(), {
    ask: askFrom(app, cut),
    async readCopy(owner) {
      const reply = await app.call('saved-copy', owner);
      return reply.ok ? reply.copy : '';
    },
    keepCopy: async (owner, copy) => (await app.call('keep-saved-copy', { owner, copy })).ok,
    sidebarFavorites: () => [],
    announce() {},
    full() {},
    leavePage: (id) => void app.call('remove-page', id),
  });
  await pages.ready();
  return pages;
}
