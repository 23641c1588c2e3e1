// The workspace as a whole: one record, and one place that changes, saves and pushes it.
import type { Point, ShellWindow, WindowOptions } from '../../../platform/shell/shell.ts';
import type { AppState, WindowKey } from '../../shared/app-state.ts';
import { UserError } from '../../shared/user-error.ts';
import { place, sync } from '../../shared/workspace/dock-layout.ts';
import { list } from '../../shared/workspace/layer-tabs.ts';
import type { Surface } from '../../shared/workspace/workspace-requests.ts';
import type { Chat } from '../chat/chat-area.ts';
import type { EmbeddedLayers } from '../layers/embedded-layers.ts';
import type { LayerWindows } from '../layers/layer-windows.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { isExcluded } from '../settings/excluded-hosts.ts';
import type { ChangeSettings } from '../settings/save-settings.ts';
import type { ConfirmPage } from '../website/page-confirmation.ts';
import type { HandlersOf } from '../windows/handlers.ts';
import type { Turns } from '../windows/turns.ts';
import { unawaited } from '../windows/unawaited.ts';
import { createFavouriteRequests } from './favourite-requests.ts';
import { createOpenPage } from './open-page.ts';
import { createPinRequest } from './pin-page.ts';
import { createSurfaces } from './surfaces.ts';
import { createWindowDocking } from './window-docking.ts';
import { createWorkspaceRequests } from './workspace-requests.ts';
import { createWorkspaceWindows, isSurface, SURFACES, type WorkspaceWindows } from './workspace-windows.ts';

export interface WorkspaceParts {
  readonly config: AppSettings;
  readonly chat: Chat;
  readonly browsers: {
    pageAllowed(url: string): boolean;
    visibleRow(browser: unknown, tab: unknown): string | undefined;
    dropFollowProposal(): void;
  };
  readonly layers: EmbeddedLayers;
  readonly layerWindows: LayerWindows;
  readonly turns: Pick<Turns, 'take' | 'turnToChat' | 'hasWritten' | 'isInUse'>;
  main(): ShellWindow | undefined;
  /** Settles once the main window shows. */
  whenShown(): Promise<void>;
  createWindow(options: WindowOptions): Promise<ShellWindow>;
  pathOf(surface: Surface): string;
  pointer(): Promise<Point | undefined>;
  confirmPage: ConfirmPage;
  isWebsiteOpen(): boolean;
  /** The embedded view has nothing to show any more. */
  closeView(): void;
  profile(): string;
  revealForMessage(): void;
  showMain(): void;
  /** Brings the window with the conversations forward. */
  showInbox(): void;
  /** Brings the window with the website chats forward. */
  showChats(): void;
  save(): void;
  readonly change: ChangeSettings;
  push(): void;
}

type Names = 'remove-favourite' | 'open-page' | 'add-page' | 'workspace' | 'open-inbox' | 'dock-area';

export interface Workspace {
  readonly windows: WorkspaceWindows;
  readonly requests: HandlersOf<Names>;
  openInbox(id: string, automatic: boolean, turn?: number): void;
  openLayer: EmbeddedLayers['openLayer'];
  state(): Pick<AppState, 'workspace' | 'layerWindows'>;
  /** The window that belongs to the key. The embedded Second Layer stands in the main one. */
  windowOf(key: WindowKey): ShellWindow | undefined;
  /** Nothing for a window that isn't ours, or no longer open. */
  keyOf(window: ShellWindow): WindowKey | undefined;
  /** Lets the window go back into the dock when somebody drops it there. */
  attach(window: ShellWindow, key: WindowKey): void;
  /** Opens the windows that were open last time. If the app was hidden, they show together with the main one. */
  restore(wasInSight: boolean): void;
}

export function createWorkspace(parts: WorkspaceParts): Workspace {
  const { config, chat, layers, layerWindows, push, save } = parts;
  const { rooms } = chat;

  const windows = createWorkspaceWindows({
    create: parts.createWindow,
    bounds: () => config.workspace.windows,
    pathOf: parts.pathOf,
    onNewBounds: save,
    onClosed(surface, redock) {
      config.workspace.detached[surface] = false;
      if (!redock) surfaces.close(surface);
      // A drop has already chosen the side. While chats are off, theirs may stay empty.
      else if (surface !== 'websites' || !config.chatDisabled) place(config.workspace, surface);
      save();
      push();
    },
    onFocus() {
      rooms.markRead();
      push();
    },
    onCreated: (window, surface) => docking.attach(window, surface),
  });
  const surfaces = createSurfaces({ config, rooms, layers, windows });
  const docking = createWindowDocking({
    main: parts.main,
    pointer: parts.pointer,
    onDock(key, side, window) {
      // A window that was given up meanwhile has nothing to bring back.
      if (workspace.windowOf(key) !== window) return;
      if (isSurface(key)) surfaces.dock(key, side);
      else layers.dock(key, side);
      save();
      parts.showMain();
      push();
    },
  });
  const { requests, openInbox } = createWorkspaceRequests({
    ...parts,
    rooms,
    surfaces,
    windows,
    docking,
    chatModeChanged: chat.reconnect,
    dropFollowProposal: parts.browsers.dropFollowProposal,
  });

  const workspace: Workspace = {
    windows,
    openInbox,
    openLayer: layers.openLayer,
    requests: {
      ...requests,
      ...createFavouriteRequests(parts),
      ...createPinRequest({ ...parts, rooms }),
      ...createOpenPage({
        ...parts,
        rooms,
        windows,
        dropFollowProposal: parts.browsers.dropFollowProposal,
        context: {
          get paused() {
            return config.paused;
          },
          get chatDisabled() {
            return config.chatDisabled;
          },
          excluded: (host) => isExcluded(host, config.excluded),
          hiddenPage: (url) => chat.hidden().has(url),
          pageAllowed: parts.browsers.pageAllowed,
          visibleRow: parts.browsers.visibleRow,
          titleOf: (page) => rooms.catalogue.get(page)?.title,
        },
      }),
    },
    state() {
      sync(config.workspace);
      return { workspace: config.workspace, layerWindows: [...layerWindows.list(), ...list(config.workspace)] };
    },
    windowOf(key) {
      if (isSurface(key)) return windows.get(key);
      return key === 'main' || key === 'embedded' ? parts.main() : layerWindows.get(key);
    },
    keyOf: (window) => (window === parts.main() ? 'main' : (windows.key(window) ?? layerWindows.key(window))),
    attach: docking.attach,
    restore(wasInSight) {
      const inSight = wasInSight ? undefined : parts.whenShown();
      for (const surface of SURFACES) {
        if (config.workspace.detached[surface]) unawaited(windows.open(surface, inSight));
      }
      for (const target of config.workspace.layerWindows ?? []) {
        try {
          layerWindows.open(target, inSight);
        } catch (error) {
          // The target's page may have no Second Layer by today's rules.
          if (!(error instanceof UserError)) throw error;
        }
      }
    },
  };
  return workspace;
}
