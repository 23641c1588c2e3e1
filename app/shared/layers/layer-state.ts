// What a window's snapshot says of the Second Layer that it shows.
import type { ChatMessage } from '../chat/chat-protocol.ts';
import type { LayerTarget } from '../workspace/workspace.ts';

interface LayerRoom {
  readonly id: string;
  readonly url: string;
  readonly host: string;
  /** How many people are in the room. */
  readonly count: number;
  /** Somebody has written in the room. */
  readonly words: boolean;
}

/** The website chat that belongs to the layer. */
export interface LayerChatState {
  readonly scope: 'page' | 'site';
  /** One can write: the chat is connected, and nothing keeps this page out of it. */
  readonly connected: boolean;
  readonly page: LayerRoom & { readonly scope: 'page'; readonly siteId: string };
  readonly site: LayerRoom & { readonly scope: 'site' };
  /** The last few messages of the whole site's room. */
  readonly siteMessages: readonly ChatMessage[];
  readonly siteUnread: number;
  /** The messages of the room that `scope` names. */
  readonly messages: readonly ChatMessage[];
}

export interface LayerViewState {
  /** Grows when what is known of people has changed: profiles are loaded anew. */
  readonly profileRevision: number;
  /** The window has a layer open. */
  readonly active: boolean;
  /** News for the signed-in user, in all layers and conversations. */
  readonly unread: number;
  /** How many of these news are answers and mentions. */
  readonly unreadInLayers: number;
  readonly chat: LayerChatState | null;
  /** What the window is to open. */
  readonly pending: LayerTarget | null;
}
