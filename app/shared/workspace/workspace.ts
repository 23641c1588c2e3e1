// The layout of the main window, kept with each settings profile.
import { home } from '../addresses/home.ts';

/**
 * A pane of the main window: the website itself, the chats about web pages, the Second Layer, or the conversations with
 * the community chat.
 */
export type PaneKind = 'website' | 'websites' | 'layer' | 'inbox';

/** The page of a Second Layer, with what is known of its rooms. */
export interface LayerPage {
  url: string;
  title: string;
  id?: string;
  host?: string;
  siteId?: string;
  scope?: 'page';
  layerPages?: readonly { readonly url: string; readonly title: string }[];
}

/** A view of the Second Layer that is to be opened. */
export interface LayerTarget {
  type: string;
  id?: string;
  item?: string;
  url?: string;
  title?: string;
  page?: LayerPage;
  section?: string;
  /** What to show of the item: a comment, which may stand on a later page, or one of its media. */
  comment?: string;
  commentsOffset?: number;
  media?: string;
  /** Which public chat is meant. */
  scope?: 'global' | 'page' | 'site';
  /** Whose stars to show. */
  rating?: { readonly kind: string; readonly target: string };
  /** Somebody wants to write here at once: a new post, or one that is changed, with a passage of the page. */
  composePost?: boolean;
  editPost?: string;
  quote?: string;
  /** Why a shared link leads nowhere. */
  message?: string;
  /** When somebody asked for it, where they have turned to something else since. */
  turn?: number;
  /** A message came, not a wish of the user. */
  automatic?: boolean;
  /** Opened because the browser showed the page, not by the user: moves on with it. */
  automaticFollow?: boolean;
  /** Its page was opened for this run only: nothing of it is saved. */
  sessionOnly?: boolean;
  /** Its reader has hidden on the page, and stays so once no browser shows it any more. */
  hidden?: boolean;
}

export interface SavedChatTab {
  room: string;
  page: string;
  sessionOnly?: boolean;
  /** The chat opened by itself, when the browser turned to its page, and nobody has used it yet. */
  unused?: boolean;
  /** A page has two chats. Its reader was in this one last. */
  last?: boolean;
}

export interface SavedBounds {
  x: number;
  y: number;
  width: number;
  height: number;
  maximized?: boolean;
}

export interface WorkspaceRecord {
  /** The dock's two positions, left and right. Records from before there were any have none. */
  slots?: [PaneKind | null, PaneKind | null];
  split?: boolean;
  /** Derived from the positions, as is `privateMode`. */
  primary: PaneKind | 'messages' | 'none';
  privateMode: 'only' | 'split' | 'hidden';
  websitesClosed: boolean;
  layerPlacement: string;
  layerTarget: LayerTarget | null;
  lastLayerTarget?: LayerTarget | null;
  layerTabs?: LayerTarget[];
  layerWindows?: LayerTarget[];
  detached: { websites?: boolean; inbox?: boolean };
  chatTabs: SavedChatTab[];
  selected: string | null;
  selectedPage: string | null;
  conversation: string;
  lastConversation?: string;
  lastInbox?: 'global' | 'messages';
  globalOpen: boolean;
  /** The windows' places, by window key. */
  windows: Record<string, SavedBounds>;
}

export const defaultWorkspace = (): WorkspaceRecord => ({
  slots: ['layer', 'inbox'],
  websitesClosed: false,
  primary: 'layer',
  privateMode: 'split',
  layerPlacement: 'embedded',
  layerTarget: { type: 'page', page: { url: home.url, title: 'Tivora' } },
  detached: {},
  chatTabs: [],
  selected: null,
  selectedPage: null,
  conversation: '',
  globalOpen: false,
  windows: {},
});
