import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { SavedBounds } from '../../shared/workspace/workspace.ts';

/** Tells each new place of a window, in the form in which the next start finds it again. */
export function onNewBounds(window: ShellWindow, save: (bounds: SavedBounds) => void): void {
  const tell = () => {
    const { normal, state } = window.bounds;
    save({ ...normal, maximized: state === 'maximised' });
  };
  for (const event of ['moved', 'resized', 'maximised', 'restored'] as const) window.on(event, tell);
}
