import type { ShellWindow } from '../../../platform/shell/shell.ts';
import { isLayerId } from '../../shared/server-ids.ts';
import type { SavedBounds } from '../../shared/workspace/workspace.ts';

const MOST_LAYERS = 100;

/** Every Second Layer may have a window of its own, and a year sees thousands: those that moved last are remembered. */
export function rememberBounds(all: Record<string, SavedBounds>, key: string, bounds: SavedBounds): void {
  delete all[key];
  all[key] = bounds;
  for (const oldest of Object.keys(all).filter(isLayerId).slice(0, -MOST_LAYERS)) delete all[oldest];
}

/** Tells each new place of a window, in the form in which the next start finds it again. */
export function onNewBounds(window: ShellWindow, save: (bounds: SavedBounds) => void): void {
  const tell = () => {
    const { normal, state } = window.bounds;
    save({ ...normal, maximized: state === 'maximised' });
  };
  for (const event of ['moved', 'resized', 'maximised', 'restored'] as const) window.on(event, tell);
}
