// Closing and detaching what the dock shows, for everybody who changes the layout.

import { hasRoom, type Position, place, remove } from '../../shared/workspace/dock-layout.ts';
import type { PaneKind } from '../../shared/workspace/workspace.ts';
import type { Surface } from '../../shared/workspace/workspace-requests.ts';
import type { ChatRooms } from '../chat/rooms.ts';
import type { EmbeddedLayers } from '../layers/embedded-layers.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { unawaited } from '../windows/unawaited.ts';
import type { WorkspaceWindows } from './workspace-windows.ts';

export interface Surfaces {
  close(kind: PaneKind): void;
  /** Brings the surface back into the dock, from its own window if it has one. */
  redock(surface: Surface): void;
  detach(surface: Surface): void;
  dock(surface: Surface, position: Position): void;
}

export function createSurfaces(parts: {
  readonly config: AppSettings;
  readonly rooms: ChatRooms;
  readonly layers: EmbeddedLayers;
  readonly windows: WorkspaceWindows;
}): Surfaces {
  const { config, rooms, layers, windows } = parts;
  const surfaces: Surfaces = {
    close(kind) {
      const { workspace } = config;
      if (kind === 'websites') rooms.closeWebsiteChat();
      else if (kind === 'layer') layers.closeLayer();
      else if (kind === 'inbox') {
        workspace.conversation = '';
        rooms.closeGlobal();
        remove(workspace, 'inbox');
      } else remove(workspace, kind);
      // A window of its own would stay behind with nothing to show.
      if (kind === 'websites' || kind === 'inbox') windows.close(kind);
    },
    redock(surface) {
      const { workspace } = config;
      workspace.detached[surface] = false;
      // As long as a place is free, on whichever side, no other pane goes for this one.
      if (hasRoom(workspace, surface)) place(workspace, surface);
      windows.close(surface, true);
    },
    detach(surface) {
      config.workspace.detached[surface] = true;
      remove(config.workspace, surface);
      unawaited(windows.open(surface));
    },
    dock(surface, position) {
      surfaces.redock(surface);
      place(config.workspace, surface, position);
    },
  };
  return surfaces;
}
