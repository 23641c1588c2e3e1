// The public chat rooms that the user's pages give: one for each page, one for its whole site.

import { isDeepStrictEqual } from 'node:util';
import { projectPublicTab } from '../../shared/addresses/public-tab-context.ts';
import type { SanitizedTab } from '../../shared/addresses/url-privacy.ts';
import type { ScopedPageRoom, SiteRoom } from '../../shared/addresses/urls.ts';
import type { ChatRoom } from '../../shared/app-state.ts';
import { publicChats } from '../../shared/chat/sync-contexts.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import { isExcluded, mayStandForExcluded } from '../settings/excluded-hosts.ts';
import type { PageRecord } from '../settings/profile-fields.ts';

export type Rooms = ReadonlyMap<string, ChatRoom>;

export interface SessionPage {
  readonly url: string;
  readonly title: string;
  readonly chatEnabled?: boolean;
  /** The user has hidden there. */
  hidden?: boolean;
}

export interface CatalogInputs {
  readonly paused: boolean;
  /** The connected browsers, in the order in which they first sent their tabs. */
  readonly browsers: readonly { readonly name: string; readonly tabs: readonly SanitizedTab[] }[];
  readonly manualPages: Iterable<Readonly<PageRecord>>;
  readonly sessionPages: Iterable<SessionPage>;
  /** Hosts whose pages, and those of their subdomains, give no rooms. */
  readonly excluded: readonly string[];
  isHidden(url: string): boolean;
  /** The user lets others see them on this page. */
  pageAllowed(url: string): boolean;
}

type Draft = { -readonly [Key in keyof ChatRoom]: ChatRoom[Key] };

export function collectRooms(inputs: CatalogInputs): Map<string, ChatRoom> {
  const rooms = new Map<string, Draft>();
  if (inputs.paused) return rooms;

  const add = (tab: SanitizedTab | null, source: string, manual: boolean) => {
    if (!tab?.visible || inputs.isHidden(tab.url)) return;
    const chats = publicChats(tab.url);
    if (!chats || isExcluded(chats.page.host, inputs.excluded)) return;
    if (tab.publicHomeProjection && mayStandForExcluded(chats.page.host, inputs.excluded)) return;
    for (const room of [chats.page, chats.site]) {
      const known = rooms.get(room.id);
      if (known) addTabToDraft(known, room, tab, source, manual);
      else rooms.set(room.id, createDraft(room, tab, source, manual));
    }
  };
  for (const browser of inputs.browsers) for (const tab of browser.tabs) add(tab, browser.name, false);
  // Hidden pages are left out before the projection: it makes the home of a private site visible whatever its tab says.
  for (const page of inputs.manualPages) if (page.visible !== false) add(projectPublicTab(page), 'Manuell', true);
  for (const page of inputs.sessionPages) {
    if (page.chatEnabled !== false && inputs.pageAllowed(page.url)) add(projectPublicTab(page), 'Diese Sitzung', false);
  }
  return rooms;
}

type Browsers = CatalogInputs['browsers'];

/** The tabs that have another title, if nothing else is new. */
function retitled(previousBrowsers: Browsers, currentBrowsers: Browsers): readonly SanitizedTab[] | undefined {
  const changedTabs: SanitizedTab[] = [];
  const isSame = currentBrowsers.every((browser, place) => {
    const known = previousBrowsers[place];
    if (known === browser) return true;
    if (known?.name !== browser.name || known.tabs.length !== browser.tabs.length) return false;
    return browser.tabs.every((tab, index) => {
      const old = known.tabs[index];
      if (tab === old) return true;
      changedTabs.push(tab);
      return old !== undefined && isDeepStrictEqual({ ...old, title: '' }, { ...tab, title: '' });
    });
  });
  return isSame && previousBrowsers.length === currentBrowsers.length ? changedTabs : undefined;
}

/** Makes only those rooms anew whose titles have changed. Gives nothing when anything else has changed as well. */
export function retitle(rooms: Rooms, before: Browsers, inputs: CatalogInputs): Rooms | undefined {
  const changed = retitled(before, inputs.browsers);
  if (!changed) return undefined;
  const pageOf = ({ url }: SanitizedTab) => publicChats(url)?.page.id;
  const pages = new Set(changed.map(pageOf));
  // Mostly no other tab shows these pages: then the others needn't be looked at.
  const isAlone = pages.size === changed.length && [...pages].every((id) => id && rooms.get(id)?.tabs === 1);
  const belongs = (tab: SanitizedTab) => (isAlone ? changed.includes(tab) : pages.has(pageOf(tab)));
  const browsers = inputs.browsers.map(({ name, tabs }) => ({ name, tabs: tabs.filter(belongs) }));
  const next = new Map(rooms);
  for (const [id, room] of collectRooms({ ...inputs, browsers })) if (pages.has(id)) next.set(id, room);
  return next;
}

type Tab = { readonly url: string; readonly title: string; readonly active: boolean };

function createDraft(room: ScopedPageRoom | SiteRoom, tab: Tab, source: string, manual: boolean): Draft {
  const shared = {
    id: room.id,
    url: room.url,
    host: room.host,
    tabs: 1,
    active: tab.active,
    sources: [source],
    manual,
  };
  return 'siteId' in room
    ? {
        ...shared,
        scope: 'page',
        siteId: room.siteId,
        title: tab.title || room.host,
        layerPages: [{ url: tab.url, title: tab.title || room.host }],
      }
    : { ...shared, scope: 'site', title: `Gesamtchat · ${room.host}`, layerPages: [] };
}

function addTabToDraft(draft: Draft, room: ScopedPageRoom | SiteRoom, tab: Tab, source: string, manual: boolean): void {
  draft.tabs++;
  draft.active ||= tab.active;
  draft.manual ||= manual;
  if (!draft.sources.includes(source)) draft.sources = [...draft.sources, source];
  if (draft.scope === 'site') {
    // One host and port may be met over http and https: the safe address stands for the site.
    if (room.url.startsWith('https:')) draft.url = room.url;
  } else if (!draft.layerPages.some(({ url }) => url === tab.url) && layerFor(tab.url)) {
    draft.layerPages = [...draft.layerPages, { url: tab.url, title: tab.title || room.host }];
  }
}

/** The chat server, which knows nothing of titles, would see no difference. */
export const sameRooms = (some: Rooms, others: Rooms): boolean =>
  some.size === others.size && [...some.values()].every(({ id, url }) => others.get(id)?.url === url);

export interface Selection {
  /** The room that the website chat shows. */
  readonly selected: string | null;
  /** The page room that gives it its context. */
  readonly selectedPage: string | null;
}

export function chooseRoom(rooms: Rooms, selected: string | null, selectedPage: string | null): Selection {
  const pageRoom = (id: string | null) => (id !== null && rooms.get(id)?.scope === 'page' ? id : undefined);
  const pages = () => [...rooms.values()].filter(({ scope }) => scope === 'page');

  const wanted = selected === null ? undefined : rooms.get(selected);
  if (wanted?.scope === 'page') return { selected, selectedPage: selected };
  if (wanted) {
    const context = selectedPage === null ? undefined : rooms.get(selectedPage);
    const page = context?.siteId === wanted.id ? context : pages().find(({ siteId }) => siteId === wanted.id);
    if (page) return { selected, selectedPage: page.id };
  }
  const page = pageRoom(selectedPage) ?? pages()[0]?.id ?? null;
  return { selected: page, selectedPage: page };
}
