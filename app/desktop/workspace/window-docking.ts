// A window of its own that the user lets go over the main window's dock goes back into it.
import type { Point, Rect, ShellWindow } from '../../../platform/shell/shell.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';
import { unawaited } from '../windows/unawaited.ts';

const LEAST = 80;
const MOST_ZOOM = 5;
/** Rounding may take the dock one pixel beyond its window. */
const TOLERANCE = 1;

export interface WindowDocking {
  /** The dock's place in the page, as the page tells it. True when it makes sense. */
  setArea(rect: unknown, zoom?: number): Promise<boolean>;
  attach(window: ShellWindow, key: WindowKey): void;
}

export function createWindowDocking(parts: {
  main(): ShellWindow | undefined;
  pointer(): Promise<Point | undefined>;
  onDock(key: WindowKey, side: 'left' | 'right', window: ShellWindow): void;
}): WindowDocking {
  let area: Rect | undefined;

  async function dockDropped(window: ShellWindow, key: WindowKey): Promise<void> {
    const main = parts.main();
    if (!area || !main?.visible || main.bounds.state === 'minimised') return;
    const [pointer, content] = await Promise.all([parts.pointer(), main.content()]);
    if (!pointer) return;
    const x = pointer.x - content.x - area.x;
    const y = pointer.y - content.y - area.y;
    if (x < 0 || y < 0 || x > area.width || y > area.height) return;
    parts.onDock(key, x < area.width / 2 ? 'left' : 'right', window);
  }

  return {
    async setArea(rect, zoom = 1) {
      const { x, y, width, height } = isRecord(rect) ? (rect as Partial<Rect>) : {};
      const given = [x, y, width, height].map(Number);
      if (!given.every(Number.isFinite) || !Number.isFinite(zoom) || zoom <= 0 || zoom > MOST_ZOOM) return false;
      const [left = 0, top = 0, wide = 0, high = 0] = given.map((value) => value * zoom);
      // The page may load anew while it is asked, and then tells its dock's place again.
      const main = parts.main();
      const content = await main?.content().catch(() => undefined);
      if (!content || left < 0 || top < 0 || wide < LEAST || high < LEAST) return false;
      if (left + wide > content.width + TOLERANCE || top + high > content.height + TOLERANCE) return false;
      area = { x: left, y: top, width: wide, height: high };
      return true;
    },
    attach: (window, key) => void window.on('dropped', () => unawaited(dockDropped(window, key))),
  };
}
