// What the menu of a saved page offers.

import { wordsOf } from '../../../page/kit/label.ts';
import { type MenuEntries, openMenu } from '../../../page/kit/options-menu.ts';
import { t } from '../../../page/texts.ts';
import { FAVORITES_FOLDER, type SavedPageView } from '../../../shared/pages/saved-pages.ts';
import { UserError } from '../../../shared/user-error.ts';
import type { PageChanges } from './page-changes.ts';
import type { SavedPages } from './saved-pages.ts';

export function openPageMenu(button: HTMLElement, page: SavedPageView, pages: SavedPages, changes: PageChanges): void {
  const { url, folder, manual, favorites, localFavorites } = page;
  const { owner } = pages;
  const entry = (label: string, sign: string, run: () => unknown) => ({
    label,
    sign,
    run() {
      if (pages.owner === owner) return run();
      throw UserError.of(t('Das Konto wurde gewechselt. Bitte die Optionen erneut öffnen.'));
    },
  });
  const chooseFolder = () =>
    openMenu(
      button,
      pages
        .snapshot()
        .folders.filter(({ id }) => id !== folder)
        .map((into) =>
          entry(t('Nach „{folder}“ verschieben', { folder: pages.folderName(into) }), 'folder', () =>
            changes.move(url, into.id),
          ),
        ),
    );
  const marked = folder === FAVORITES_FOLDER || favorites.length + localFavorites.length > 0;
  const label = marked ? t('☆ Favorit entfernen') : t('☆ Zu Favoriten hinzufügen');
  const entries: MenuEntries = [
    entry(wordsOf(label), marked ? 'starfull' : 'star', () => changes.setFavorite(url, !marked)),
    entry(t('In Ordner verschieben …'), 'folder', chooseFolder),
  ];
  const removal = entry(t('Manuelle Webseite entfernen'), 'close', () => changes.remove(url));
  openMenu(button, manual ? [...entries, 'line', removal] : entries);
}
