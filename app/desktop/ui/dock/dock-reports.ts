// What the main process has to know of the dock, told whenever it has changed.
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { request } from '../ground/bridge.ts';
import type { DockView } from './dock-state.ts';

export function createDockReports() {
  let area = '';
  let unseen: string | undefined;
  return {
    /** Tells where a pane's own window may be dropped to come back into the dock. */
    area(): void {
      const box = document.getElementById('chat-workspace')?.getBoundingClientRect();
      if (!box) return;
      const { x, y, width, height } = box;
      const now = JSON.stringify({ x, y, width, height });
      if (now === area) return;
      area = now;
      void request('dock-area', { x, y, width, height }).catch(() => {});
    },
    /** Tells which panes nobody sees, or with nothing to see: their messages count as unread, and other panes replace them. */
    unseen({ slots, shown }: DockView, isTalkOver: boolean): void {
      const isSeen = (slot: PaneKind) => shown.includes(slot) && !(slot === 'inbox' && isTalkOver);
      const panes = slots.filter((slot) => slot !== null && !isSeen(slot));
      if (panes.join() === unseen) return;
      unseen = panes.join();
      void request('unseen-panes', panes).catch(() => {});
    },
  };
}
