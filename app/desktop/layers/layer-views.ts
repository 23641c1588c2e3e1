// What each window shows of the Second Layer: which layer, and the website chat beside it.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { canonicalize, chatsFor, type PageChats } from '../../shared/addresses/urls.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import type { LayerChatState } from '../../shared/layers/layer-state.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { AppSettings } from '../settings/app-settings.ts';

const SITE_MESSAGES = 3;

export interface View {
  /** The window's surface has said that it is there. */
  open: boolean;
  /** The layer's id. */
  active: string | undefined;
  chats: PageChats | undefined;
  scope: 'page' | 'site';
  chatShown: boolean;
  /** The chat's newest line is in sight: without it, nothing there counts as read. */
  newestShown: boolean;
  /** Counts the layers that were asked for: only the newest one changes the view. */
  generation: number;
}

export interface LayerViewParts {
  readonly config: Pick<AppSettings, 'paused' | 'chatDisabled'>;
  readonly chat: Pick<Chat, 'store' | 'link' | 'rooms'>;
  windowOf(key: WindowKey): ShellWindow | undefined;
  /** The window shows its Second Layer. In the main one, another pane may stand in its place. */
  isViewVisible(key: WindowKey): boolean;
  pageAllowed(url: string): boolean;
}

export interface ActiveViews {
  get(key: WindowKey): View;
  find(key: WindowKey): View | undefined;
  all(): IterableIterator<[WindowKey, View]>;
  delete(key: WindowKey): View | undefined;
  clear(): void;
  /** The view's website chat may be seen and written in. */
  chatAllowed(view: View): boolean;
  chat(key: WindowKey): LayerChatState | null;
  /** The chats that belong to a layer: those of its page as the app knows it, else of the first address that is one. */
  chatsOf(layer: string, ...addresses: readonly unknown[]): PageChats | undefined;
  roomIDs(): string[];
  roomContexts(): Readonly<Record<string, { readonly url: string; readonly title: string }>>;
  isReading(room: string): boolean;
  /** Marks the chat that the window shows as read, or those of all windows when there is no key. */
  markRead(key?: WindowKey): void;
}

const isInFront = (window: ShellWindow | undefined) =>
  window?.focused === true && window.visible && window.bounds.state !== 'minimised';

export function createLayerViews(parts: LayerViewParts): ActiveViews {
  const { config, chat } = parts;
  const views = new Map<WindowKey, View>();

  const chatAllowed = ({ chats }: View) =>
    chats !== undefined && !config.paused && !config.chatDisabled && parts.pageAllowed(chats.page.url);
  const shownRoom = ({ chats, scope, chatShown, newestShown }: View) =>
    chatShown && newestShown ? chats?.[scope].id : undefined;
  const isRead = (key: WindowKey) => parts.isViewVisible(key) && isInFront(parts.windowOf(key));
  const rooms = () =>
    [...views.values()].flatMap((view) => (view.chats && chatAllowed(view) ? [view.chats.page, view.chats.site] : []));

  return {
    get(key) {
      const known = views.get(key);
      if (known) return known;
      const view: View = {
        open: false,
        active: undefined,
        chats: undefined,
        scope: 'page',
        chatShown: false,
        newestShown: false,
        generation: 0,
      };
      views.set(key, view);
      return view;
    },
    find: (key) => views.get(key),
    all: () => views.entries(),
    delete(key) {
      const view = views.get(key);
      views.delete(key);
      return view;
    },
    clear: () => views.clear(),
    chatAllowed,
    chat(key) {
      const view = views.get(key);
      if (!view?.chats) return null;
      const { page, site } = view.chats;
      const { store, link } = chat;
      const allowed = chatAllowed(view);
      const roomSummary = ({ id }: { readonly id: string }) => ({
        count: link.counts.get(id) ?? 0,
        words: allowed && store.hasWords(id),
      });
      return {
        scope: view.scope,
        connected: link.connected && allowed,
        page: { ...page, ...roomSummary(page) },
        site: { ...site, ...roomSummary(site) },
        siteMessages: allowed ? (store.messages.get(site.id) ?? []).slice(-SITE_MESSAGES) : [],
        siteUnread: allowed ? (store.unread.get(site.id) ?? 0) : 0,
        messages: store.messages.get(view.chats[view.scope].id) ?? [],
      };
    },
    chatsOf(layer, ...addresses) {
      for (const room of chat.rooms.catalogue.values()) {
        if (room.scope !== 'page') continue;
        const pages = room.layerPages.length > 0 ? room.layerPages : [room];
        const page = pages.find(({ url }) => layerFor(url)?.id === layer);
        if (page) return chatsFor(page.url) ?? undefined;
      }
      const known = addresses.find((address) => chatsFor(address) !== null);
      return chatsFor(known) ?? undefined;
    },
    roomIDs: () => [...new Set(rooms().map(({ id }) => id))],
    roomContexts: () =>
      Object.fromEntries(
        rooms().flatMap(({ id, url, host }) => (canonicalize(url) === null ? [] : [[id, { url, title: host }]])),
      ),
    isReading: (room) => [...views].some(([key, view]) => view.active && shownRoom(view) === room && isRead(key)),
    markRead(only) {
      for (const [key, view] of views) {
        const room = shownRoom(view);
        if (room && (only === undefined || only === key) && isRead(key)) chat.store.read(room);
      }
    },
  };
}
