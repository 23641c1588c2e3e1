// What a page's two rooms say of themselves.

import { count, counted } from '../../../page/kit/count.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState, ListedRoom } from '../../../shared/app-state.ts';

export interface ShownChat {
  /** The room whose messages stand there, and the page's two rooms. */
  readonly room: ListedRoom;
  readonly page: ListedRoom | undefined;
  readonly site: ListedRoom | undefined;
}

/** Gives nothing while no room of the catalogue is selected. */
export function shownChat({ rooms, selected, selectedPage }: AppState): ShownChat | undefined {
  const room = rooms.find(({ id }) => id === selected);
  if (!room) return undefined;
  const page = rooms.find(({ id }) => id === selectedPage);
  return { room, page, site: rooms.find(({ id }) => id === page?.siteId) };
}

/** Tells somebody who finds a room empty that people talk in the page's other one. */
export const talkElsewhere = (scope: 'page' | 'site'): { readonly text: string; readonly go: string } =>
  scope === 'page'
    ? { text: t('Im Gesamtchat wird schon geschrieben.'), go: t('Zum Gesamtchat') }
    : { text: t('Auf der Unterseite wird schon geschrieben.'), go: t('Zur Unterseite') };

/** A whole site's room has its title in German, wherever it is kept. */
export const titleOf = ({ scope, title }: Pick<ListedRoom, 'scope' | 'title'>): string =>
  scope === 'site' ? title.replace(/^Gesamtchat(?= · )/, () => t('Gesamtchat')) : title;

const pathOf = (url: string | undefined) => URL.parse(url ?? '')?.pathname ?? '/';

export function describe({ room, page, site }: ShownChat, connected: boolean): string {
  if (room.scope === 'site') {
    return t('Alle Unterseiten von {host} treffen sich hier. Dein Ausgangspunkt: {path}', {
      host: room.host,
      path: pathOf(page?.url),
    });
  }
  const alone = connected && (page?.count ?? 0) <= 1;
  const others = Math.max(0, (site?.count ?? 0) - 1);
  if (!alone) return t('Hier chattest du nur mit Besuchern dieser Unterseite.');
  if (others === 1) return t('Gerade niemand sonst auf dieser Unterseite. Im Gesamtchat ist eine weitere Person.');
  if (others > 1) {
    return t('Gerade niemand sonst auf dieser Unterseite. Im Gesamtchat sind {count} weitere Personen.', {
      count: count(others),
    });
  }
  return t('Hier chattest du nur mit Besuchern dieser Unterseite. Im Gesamtchat kommen alle Unterseiten zusammen.');
}

export const sourceLine = ({ sources, tabs }: ListedRoom): string =>
  [...sources.map((source) => tAny(source)), counted(tabs, '1 Tab', '{count} Tabs')].join(' · ');
