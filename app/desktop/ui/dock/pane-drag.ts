// A pane's grip: pulled to a side of the dock, or out of the window.
import type { PaneKind } from '../../../shared/workspace/workspace.ts';
import { workspaceCall } from './workspace-call.ts';

const START = 8;

export interface PaneDrag {
  press(kind: PaneKind, event: PointerEvent): void;
  move(event: PointerEvent): void;
  release(event: PointerEvent): void;
  cancel(event: Event): void;
  key(event: KeyboardEvent): void;
}

export function createPaneDrag(place: (kind: PaneKind, position: 'left' | 'right') => void): PaneDrag {
  let drag: { readonly kind: PaneKind; readonly x: number; readonly y: number; moved: boolean } | undefined;
  const dock = () => document.getElementById('chat-workspace');

  function end(event: Event): typeof drag {
    const ended = drag;
    drag = undefined;
    dock()?.classList.remove('dock-dragging');
    const grip = event.currentTarget as HTMLElement;
    if (event instanceof PointerEvent && grip.hasPointerCapture(event.pointerId)) {
      grip.releasePointerCapture(event.pointerId);
    }
    return ended;
  }

  return {
    press(kind, event) {
      if (event.button !== 0) return;
      event.preventDefault();
      const grip = event.currentTarget as HTMLElement;
      grip.focus();
      grip.setPointerCapture(event.pointerId);
      drag = { kind, x: event.clientX, y: event.clientY, moved: false };
    },
    move({ clientX, clientY }) {
      if (!drag || drag.moved || Math.hypot(clientX - drag.x, clientY - drag.y) <= START) return;
      drag.moved = true;
      dock()?.classList.add('dock-dragging');
    },
    release(event) {
      const ended = end(event);
      const box = dock()?.getBoundingClientRect();
      if (!ended?.moved || !box) return;
      const { clientX: x, clientY: y } = event;
      if (x < box.left || x > box.right || y < box.top || y > box.bottom) {
        // The system tells the main process where the pointer is; a page isn't asked.
        void workspaceCall({ dragOut: ended.kind });
      } else place(ended.kind, x < box.left + box.width / 2 ? 'left' : 'right');
    },
    cancel: (event) => void (drag && end(event)),
    key(event) {
      if (event.key !== 'Escape' || !drag) return;
      event.preventDefault();
      end(event);
    },
  };
}
