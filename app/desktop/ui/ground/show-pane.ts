// Brings a pane of the main window into view that is minimised, or behind another one, for views that don't know the dock.
import type { PaneKind } from '../../../shared/workspace/workspace.ts';

let show = (_kind: PaneKind): unknown => undefined;

export function usePanes(restore: typeof show): void {
  show = restore;
}

export const showPane = (kind: PaneKind): unknown => show(kind);
