// What windows want of the workspace. Other hosts send it too, so the main process looks at every value once more.

import type { Position } from './dock-layout.ts';
import type { LayerPage, PaneKind } from './workspace.ts';

/** What can stand in a window of its own, beside the Second Layers. */
export type Surface = 'websites' | 'inbox';

export type ChatMode = 'account' | 'guest' | 'off';

/** Several changes in one request are allowed. */
export interface WorkspaceRequest {
  /** Closes the pane on this side. */
  readonly clearSlot?: 'left' | 'right';
  /** The only pane that stays. */
  readonly primary?: PaneKind | 'messages' | 'none';
  readonly close?: PaneKind;
  readonly privateMode?: 'only' | 'split' | 'hidden';
  readonly restoreDefault?: true;
  /** The room of the page that `restoreDefault` arranges; without it the selected one. */
  readonly page?: string | null;
  readonly swap?: true;
  readonly place?: PaneKind;
  readonly position?: Position;
  readonly layerPlacement?: 'embedded' | 'window';
  readonly detach?: Surface;
  /** Goes with `detach`: false brings the pane back. */
  readonly enabled?: boolean;
  /** The pane that was dragged out of the window. Nothing else in the request counts then. */
  readonly dragOut?: PaneKind;
  /** An empty id chooses no conversation. */
  readonly conversation?: string;
  readonly chatMode?: ChatMode;
}

/** Which of a page's two views open. */
export type PairMode = 'both' | 'chat' | 'layer';

export interface PageRequest {
  readonly url: string;
  readonly title?: string;
  readonly mode?: PairMode;
  /** Which of its chats: that of the page, or that of the whole website. */
  readonly scope?: 'page' | 'site';
  /** The row of the list that was pressed, by its browser and its tab. */
  readonly browserId?: string;
  readonly tabId?: string | number | undefined;
  /** The page that it replaces, in every pane that shows that one, whatever the mode. */
  readonly replaceURL?: string;
  readonly publication?: { readonly id: string; readonly url: string };
  /** Other panes stay where they are. */
  readonly preservePanes?: true;
  readonly fromSidebar?: true;
  /** With `preservePanes`: the only pane in sight. It gives way where both places are taken. */
  readonly givesWay?: PaneKind | undefined;
  /** The number of the wish that this request belongs to, where somebody asked for the page before. */
  readonly turn?: number | undefined;
}

/** With `content`, the layer opens at that post. */
export type LayerRequest = Pick<LayerPage, 'url'> & Partial<LayerPage> & { readonly content?: string };
