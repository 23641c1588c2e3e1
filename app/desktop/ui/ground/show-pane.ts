// Brings a pane of the main window into view that is minimised, or behind another one, for views that don't know the dock.
import type { PaneKind } from '../../../shared/workspace/workspace.ts';

let wanted = (_kind: PaneKind, _url?: string) => (): unknown => undefined;

export function usePanes(want: typeof wanted): void {
  wanted = want;
}

/** To be called when somebody presses for a pane of a page. What this gives shows it: in a chat, they write next. */
export const wantPane = (kind: PaneKind, url?: string): (() => unknown) => wanted(kind, url);
export const showPane = (kind: PaneKind): unknown => wanted(kind)();
