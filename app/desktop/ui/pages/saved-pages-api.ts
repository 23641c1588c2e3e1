// What the window offers for the pages that somebody keeps, and what scripts outside this app find as `TivoraSavedPages`.
import type { CursorWish } from '../../../page/kit/cursor.ts';
import { request } from '../ground/bridge.ts';
import { appState } from '../ground/state.ts';
import type { OpenedPages } from './open-saved-pages.ts';
import { createPageChanges, type PageChanges } from './page-changes.ts';
import { openFolderPicker, openPagesDialog } from './pages-dialog.ts';
import type { SavedPages } from './saved-pages.ts';

export interface SavedPagesApi {
  readonly pages: SavedPages;
  readonly changes: PageChanges;
  /** The dialogue with all folders. */
  open(): HTMLDialogElement;
  readonly published: object;
}

/** `chosen` runs when a page was opened from the dialogue. */
export function createSavedPagesApi(
  { pages, favourites }: OpenedPages,
  chosen: (wish: CursorWish) => void,
): SavedPagesApi {
  const changes = createPageChanges({ pages, mark: favourites.set, request });
  const parts = () => ({ pages, changes, chosen, guest: !appState()?.account });
  const open = () => openPagesDialog(parts()).element;
  const { groups, ordered, layout, layoutCollapsed, folderName, snapshot } = pages;
  return {
    pages,
    changes,
    open,
    published: {
      groups,
      ordered,
      layout,
      layoutCollapsed,
      folderName,
      snapshot,
      ...changes,
      movePicker: async (address: string) => openFolderPicker(parts(), address),
      open,
      get version() {
        return pages.version;
      },
      get owner() {
        return pages.owner;
      },
    },
  };
}
