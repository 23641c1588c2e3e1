// What the dock shows in its two positions. The record is the main process's; which panes are minimised is ours.
import type { AppState } from '../../../shared/app-state.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { ownerOf } from '../state.ts';

export type Surface = 'main' | 'websites' | 'inbox';
type Slot = PaneKind | null;
export type Slots = readonly [left: Slot, right: Slot];

export interface DockView {
  /** Where panes stand, minimised ones included. */
  readonly slots: Slots;
  readonly shown: Slots;
  readonly split: boolean;
}

export interface DockState {
  /** A new snapshot may end the minimising of panes that are gone. */
  update(state: AppState): void;
  view(state: AppState): DockView;
  minimize(kind: PaneKind): boolean;
  restore(kind: PaneKind): boolean;
  isMinimized(kind: PaneKind): boolean;
  clear(): void;
}

function dockSlots({ workspace, chatDisabled }: AppState, surface: Surface): Slots {
  if (surface !== 'main') return [surface, null];
  const { slots, detached = {}, websitesClosed, layerTarget, privateMode, primary } = workspace;
  const left: Slot = primary === 'messages' ? 'inbox' : primary === 'none' ? null : primary;
  const stored: Slots = slots ?? [left, privateMode === 'split' ? 'inbox' : null];
  const absent: Readonly<Record<PaneKind, boolean>> = {
    // The view of the website itself comes with its own feature.
    website: true,
    websites: detached.websites === true || websitesClosed,
    layer: !layerTarget,
    inbox: detached.inbox === true || chatDisabled,
  };
  const present = (slot: Slot): Slot => (slot && !absent[slot] ? slot : null);
  return [present(stored[0]), present(stored[1])];
}

export function createDockState(surface: Surface): DockState {
  const minimized = new Set<PaneKind>();
  let owner = '';
  let slots: Slots = [null, null];
  return {
    update(state) {
      const { workspace, globalChat } = state;
      const next = ownerOf(state);
      if (owner && owner !== next) minimized.clear();
      owner = next;
      if (!workspace.layerTarget) minimized.delete('layer');
      if (workspace.websitesClosed) minimized.delete('websites');
      if (!workspace.conversation && !globalChat.open) minimized.delete('inbox');
      slots = dockSlots(state, surface);
    },
    view({ workspace }) {
      const [left, right] = slots;
      const seen = (slot: Slot): Slot => (slot && !minimized.has(slot) ? slot : null);
      const split = surface === 'main' && (workspace.split === true || right !== null);
      return { slots, shown: [seen(left), seen(right)], split };
    },
    minimize(kind) {
      if (surface !== 'main' || !slots.includes(kind)) return false;
      minimized.add(kind);
      return true;
    },
    restore: (kind) => minimized.delete(kind),
    isMinimized: (kind) => minimized.has(kind),
    clear: () => minimized.clear(),
  };
}
