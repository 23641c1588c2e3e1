// Where Second Layers stand: as tabs of the main window, or in windows of their own. And the ways between them.
import type { ShellWindow, WindowOptions } from '../../../platform/shell/shell.ts';
import type { AppState, WindowKey } from '../../shared/app-state.ts';
import type { Events } from '../../shared/requests.ts';
import type { PaneKind } from '../../shared/workspace/workspace.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { ConfirmPage } from '../website/page-confirmation.ts';
import type { CallHandler } from '../windows/gate.ts';
import type { HandlersOf } from '../windows/handlers.ts';
import { createLayerRelay } from '../windows/layer-relay.ts';
import type { Turns } from '../windows/turns.ts';
import { createEmbeddedLayers, type EmbeddedLayers } from './embedded-layers.ts';
import { createFirstPosts, type FirstPosts } from './first-post.ts';
import { createCommunityWindow, type LayerWindows } from './layer-windows.ts';
import { type ChatBeside, createSwitchSurface } from './switch-surface.ts';

/** What a window shows of its Second Layer. */
export interface LayerViews {
  closeView(key: WindowKey): void;
  /** Marks the window's chat as read, because it has come to the front. */
  markRead(key: WindowKey): void;
  chatBeside(key: WindowKey): ChatBeside | undefined;
}

export interface LayerPlacesParts {
  readonly config: AppSettings;
  readonly chat: Chat;
  readonly views: LayerViews;
  readonly turns: Pick<Turns, 'take' | 'hasWritten'>;
  confirmPage: ConfirmPage;
  createWindow(options: WindowOptions): Promise<ShellWindow>;
  /** The path and query of the page in Second Layers' own windows. */
  windowPath(): string;
  /** Lets the window go back into the dock when somebody drops it there. */
  attach(window: ShellWindow, key: WindowKey): void;
  readonly call: CallHandler;
  state(key: WindowKey): AppState;
  /** Brings a window up to date. */
  sendState(window: ShellWindow, key: WindowKey): void;
  redockChats(): void;
  openAccount(context: Events['open-account']): void;
  /** Brings the main window forward, with that pane in front. */
  showMain(pane?: PaneKind): void;
  /** The user has turned to a layer: nobody takes them on to the browser's tab. */
  dropFollowProposal(): void;
  save(): void;
  push(): void;
}

export interface LayerPlaces {
  readonly embedded: EmbeddedLayers;
  readonly windows: LayerWindows;
  readonly firstPosts: FirstPosts;
  /** Closes whatever shows the layer of that window. */
  close(key: WindowKey): void;
  readonly requests: EmbeddedLayers['requests'] &
    FirstPosts['requests'] &
    HandlersOf<'layer-surface' | 'switch-surface'>;
}

export function createLayerPlaces(parts: LayerPlacesParts): LayerPlaces {
  const { config, chat, views, push, save } = parts;
  const { rooms } = chat;
  const windows = createCommunityWindow({
    create: parts.createWindow,
    path: parts.windowPath,
    sendState: parts.sendState,
    bounds: () => config.workspace.windows,
    onNewBounds: save,
    onCreated: parts.attach,
    onFocus(key) {
      views.markRead(key);
      push();
    },
    onClosed: views.closeView,
    onChange() {
      config.workspace.layerWindows = windows.targets();
      rooms.pruneSession();
      save();
      push();
    },
  });
  const embedded = createEmbeddedLayers({
    ...parts,
    rooms,
    windows,
    errors: chat,
    closeView: () => views.closeView('embedded'),
  });
  const { openLayer, closeLayer } = embedded;
  const firstPosts = createFirstPosts({ ...parts, openLayer, windowTarget: windows.target });
  const switching = createSwitchSurface({ ...parts, rooms, openLayer, chatBeside: views.chatBeside });
  const relay = createLayerRelay(parts.call, parts.state, () => config.workspace.layerTarget !== null);
  return {
    embedded,
    windows,
    firstPosts,
    close(key) {
      if (key !== 'embedded') return windows.close(key);
      closeLayer();
      save();
      push();
    },
    requests: { ...embedded.requests, ...firstPosts.requests, ...switching, ...relay },
  };
}
