// Everything about chats: the connection, the rooms, their messages, and what windows ask of them.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { AppState, ChatRoom, ListedRoom, WindowKey } from '../../shared/app-state.ts';
import { LOCAL_RELAY } from '../../shared/build-settings.ts';
import { GLOBAL_ROOM } from '../../shared/chat/global-room.ts';
import { slots } from '../../shared/workspace/dock-layout.ts';
import type { Surface } from '../../shared/workspace/workspace-requests.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { ChangeSettings } from '../settings/save-settings.ts';
import { type HandlersOf, Refusal } from '../windows/handlers.ts';
import { unawaited } from '../windows/unawaited.ts';
import type { ChatLink } from './chat-link.ts';
import { createMessageRequests } from './message-requests.ts';
import { MessageStore } from './message-store.ts';
import { type PageRules, pageRules } from './page-rules.ts';
import { createRoomRequests } from './room-requests.ts';
import { type ChatRooms, createRooms, type RoomParts } from './rooms.ts';

export interface ChatParts {
  readonly config: AppSettings;
  readonly browsers: RoomParts['browsers'];
  readonly layers: RoomParts['layers'] & {
    /** The addresses that prove their rooms: a layer's page may be in no browser. */
    roomContexts(): Readonly<Record<string, { readonly url: string }>>;
    isReading(room: string): boolean;
    unread(): number;
  };
  /** Whom the signed-in account has blocked. */
  blocked(): Promise<readonly string[]>;
  isQuitting(): boolean;
  readonly isWebsiteOpen: RoomParts['isWebsiteOpen'];
  readonly websiteInView: RoomParts['websiteInView'];
  /** The windows that show the chats: the main one, or one of their own. */
  websitesWindow(): ShellWindow | undefined;
  inboxWindow(): ShellWindow | undefined;
  readonly turnToChat: RoomParts['turnToChat'];
  /** Brings the window with the conversations forward. */
  showInbox(): void;
  revealForMessage(): void;
  /** Somebody else wrote in the community chat. */
  onCommunityMessage(): void;
  /** Opens the address in the user's browser; fails when nothing opens it. */
  openAddress(url: string): Promise<void>;
  save(): void;
  readonly change: ChangeSettings;
  push(): void;
  createLink(chat: LinkParts): ChatLink;
}

/** What the connection knows of the rooms. */
export interface LinkParts {
  readonly store: MessageStore;
  /** The rooms that the app wants to be in, most wanted first, with the addresses that prove them. */
  wanted(): { readonly ids: readonly string[]; readonly contexts: Readonly<Record<string, { readonly url: string }>> };
  isTracked(room: string): boolean;
  isReading(room: string): boolean;
  /** The context that a message to this room carries. */
  contextOf(room: string): { readonly url: string; readonly title: string } | undefined;
  /** Somebody else wrote in the community chat. */
  onCommunityMessage(): void;
  /** The server took the list of rooms. */
  onSynced(): void;
  onError(text: string): void;
  /** Something works again that had failed: nobody needs to read of the failure any more. */
  onWorking(): void;
  /** Somebody's words were refused with this text. They read it where they wrote, so no other place need tell it. */
  onAnswered(refusal: string): void;
}

type ChatState = Pick<
  AppState,
  | 'unreadTotal'
  | 'chatTabs'
  | 'dashboardRevision'
  | 'mainView'
  | 'connected'
  | 'connectionText'
  | 'paused'
  | 'selfId'
  | 'selected'
  | 'selectedPage'
  | 'error'
  | 'local'
  | 'rooms'
  | 'messages'
>;

export interface Chat {
  readonly rooms: ChatRooms;
  readonly store: MessageStore;
  readonly link: ChatLink;
  readonly requests: ReturnType<typeof createRoomRequests> &
    ReturnType<typeof createMessageRequests> &
    HandlersOf<'unseen-panes'>;
  hidden(): PageRules;
  /** Whoever looks at the window sees that pane: it is neither minimised nor behind another one. */
  isInView(pane: Surface): boolean;
  /** That chat is open and shown, in the window in front. */
  isReading(room: string): boolean;
  /** Like `isReading`, for a personal conversation or a group's. */
  isReadingTalk(conversation: string): boolean;
  state(): ChatState;
  stateFor(key: WindowKey): Pick<AppState, 'globalChat'>;
  /** What is new in all chats. */
  unreadTotal(): number;
  /** The line that tells what went wrong. */
  error(): string;
  setError(text: string): void;
  /** Takes these words away if they still stand there, because what they told is over. */
  forgetError(text: string): void;
  /** Name, server or identity changed: messages of the old connection don't belong to the new one. */
  reconnect(): void;
  /** The settings hold another profile now. */
  profileChanged(): void;
}

export function createChat(parts: ChatParts): Chat {
  const { config, layers, push, save } = parts;
  const store = new MessageStore();
  let hidden = pageRules(config.hiddenPages);
  /** An error from elsewhere, such as a sign-in that failed. The chat's own complaints never take its place. */
  let told = '';
  /** What the chat server or the way to it said last, as long as nothing has worked since. */
  let complaint = '';
  let isComplaintClosed = false;
  let dashboardRevision = 0;
  let unseen: readonly unknown[] = [];

  function complain(text: string): void {
    // Without a network each new try fails alike: a user who has closed the error needn't read it every few seconds.
    if (text === complaint) return;
    complaint = text;
    isComplaintClosed = false;
    push();
  }
  const error = () => told || (isComplaintClosed ? '' : complaint);
  const setError = (text: string) => {
    // The user has closed the line while it showed the chat's own complaint.
    if (!text && !told) isComplaintClosed = true;
    told = text;
    push();
  };
  const forgetError = (text: string) => {
    if (told && told === text) setError('');
  };
  const isInView = (pane: Surface) => {
    const { workspace } = config;
    return workspace.detached[pane] || (slots(workspace).includes(pane) && !unseen.includes(pane));
  };
  const isInFront = (pane: Surface) => {
    const window = pane === 'inbox' ? parts.inboxWindow() : parts.websitesWindow();
    return isInView(pane) && window?.focused === true;
  };
  const isReading = (room: string) => {
    if (room === GLOBAL_ROOM) return rooms.communityOpen && isInFront('inbox');
    return layers.isReading(room) || (room === rooms.selected && isInFront('websites'));
  };
  const isTracked = (room: string) =>
    room === GLOBAL_ROOM || rooms.catalogue.has(room) || layers.roomIDs().includes(room);

  const link: ChatLink = parts.createLink({
    store,
    isTracked,
    isReading,
    wanted() {
      if (config.chatDisabled) return { ids: [], contexts: {} };
      // The server's list may be too short for the chats of hundreds of tabs: those that somebody has open come first.
      const open = rooms.tabs.all().filter(({ unused }) => !unused);
      const priorityRooms = [
        rooms.selected,
        rooms.selectedPage,
        config.paused ? null : GLOBAL_ROOM,
        ...layers.roomIDs(),
        ...open.map(({ room }) => room),
      ];
      const others = [...rooms.catalogue.keys()].sort();
      // There may be thousands of rooms, and this runs after each change of a page.
      const contexts: Record<string, { readonly url: string }> = { ...layers.roomContexts() };
      for (const [id, room] of rooms.catalogue) contexts[id] = room;
      return {
        ids: [...new Set([...priorityRooms.filter((id) => id !== null), ...others])],
        contexts,
      };
    },
    contextOf(room) {
      const known = rooms.catalogue.get(room);
      return known && { url: known.url, title: known.title || known.host };
    },
    onCommunityMessage: parts.onCommunityMessage,
    onSynced() {
      // Rooms that a Second Layer alone kept go when it shows another page: a count of theirs would lead nowhere.
      store.keep(new Set([GLOBAL_ROOM, ...rooms.catalogue.keys(), ...layers.roomIDs()]));
      dashboardRevision++;
      if (rooms.selected) link.loadHistory(rooms.selected);
      if (rooms.communityOpen) link.loadHistory(GLOBAL_ROOM);
      push();
    },
    onError: complain,
    onWorking: () => complain(''),
    onAnswered(refusal) {
      forgetError(refusal);
      if (refusal === complaint) complain('');
    },
  });
  const chatsWindow = () => (config.workspace.detached.websites ? parts.websitesWindow() : undefined);
  const unreadTotal = () => store.total() + layers.unread();
  const rooms = createRooms({ ...parts, store, link, isReading, hidden: () => hidden });
  /** A room keeps its very row until something in it is new: of thousands, only changed rows travel to the windows. */
  const rows = new WeakMap<ChatRoom, ListedRoom>();
  function rowOf(room: ChatRoom): ListedRoom {
    const [count, unread] = [link.counts.get(room.id) ?? 0, store.unread.get(room.id) ?? 0];
    const words = store.hasWords(room.id);
    const before = rows.get(room);
    if (before?.count === count && before.unread === unread && before.words === words) return before;
    const row = { ...room, count, unread, words };
    rows.set(room, row);
    return row;
  }

  return {
    rooms,
    store,
    link,
    hidden: () => hidden,
    isInView,
    isReading,
    isReadingTalk: (conversation) =>
      conversation === config.workspace.conversation && !rooms.communityOpen && isInFront('inbox'),
    error,
    setError,
    forgetError,
    requests: {
      ...createRoomRequests({
        config,
        rooms,
        save,
        change: parts.change,
        push,
        hidden: () => hidden,
        forceSync: () => link.sync(true),
        refreshLayers: layers.refresh,
        openAddress: parts.openAddress,
        showChats() {
          const own = chatsWindow();
          if (own) unawaited(own.focus());
        },
        closeChatsWindow() {
          const own = chatsWindow();
          if (own) unawaited(own.close());
        },
      }),
      ...createMessageRequests({ config, rooms, store, link, isTracked, blocked: parts.blocked, push }),
      'unseen-panes': {
        check: (panes) => (Array.isArray(panes) ? panes : new Refusal({ ok: false })),
        run(panes) {
          unseen = panes;
          rooms.markRead();
          push();
          return { ok: true };
        },
      },
    },
    reconnect() {
      complaint = '';
      store.clear();
      rooms.rebuild();
      // If the chats are off now, no accepted list of rooms will tell the dashboard and the layers of it.
      layers.refresh();
      dashboardRevision++;
      link.connect();
    },
    profileChanged() {
      hidden = pageRules(config.hiddenPages);
      store.clear();
      // The new page tells anew what it hides.
      unseen = [];
      told = '';
      complaint = '';
      rooms.profileChanged();
      link.connect();
    },
    unreadTotal,
    stateFor: (key) => ({
      globalChat: {
        open: rooms.communityOpen && (key === 'inbox' || !config.workspace.detached.inbox),
        messages: store.messages.get(GLOBAL_ROOM) ?? [],
        unread: store.unread.get(GLOBAL_ROOM) ?? 0,
        count: link.counts.get(GLOBAL_ROOM) ?? 0,
      },
    }),
    state() {
      return {
        unreadTotal: unreadTotal(),
        chatTabs: rooms.tabs.list(rooms.catalogue, store.unread),
        dashboardRevision,
        mainView: rooms.mainView,
        connected: link.connected,
        connectionText: link.connectionText,
        paused: config.paused,
        selfId: link.selfId,
        selected: rooms.selected,
        selectedPage: rooms.selectedPage,
        error: error(),
        local: config.serverUrl === LOCAL_RELAY,
        rooms: [...rooms.catalogue.values()].map(rowOf),
        messages: (rooms.selected && store.messages.get(rooms.selected)) || [],
      };
    },
  };
}
