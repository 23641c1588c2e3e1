// No window ever opens out of sight, whatever screens there were when its place was saved.
import type { Rect, Screen } from '../../../platform/shell/shell.ts';

export interface Size {
  readonly width: number;
  readonly height: number;
}

export const SMALLEST_WINDOW: Size = { width: 640, height: 480 };
const LARGEST: Size = { width: 2400, height: 1800 };
const MAIN_WINDOW: Size = { width: 1440, height: 900 };

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);
const finite = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** The screen that shows enough of the window's title to take hold of it. */
export const screenOf = ({ x, y, width }: Omit<Rect, 'height'>, screens: readonly Screen[]): Screen | undefined =>
  screens.find(
    ({ free }) =>
      x + width > free.x + 80 && x < free.x + free.width - 80 && y + 50 > free.y && y < free.y + free.height - 50,
  );

export function windowBounds(
  savedBounds: Partial<Rect> | undefined,
  screens: readonly Screen[],
  fallback: Size = MAIN_WINDOW,
  smallest: Size = SMALLEST_WINDOW,
): Rect {
  const { x, y } = savedBounds ?? {};
  const size = (side: keyof Size) => {
    const wanted = savedBounds?.[side];
    return clamp(finite(wanted) && wanted ? wanted : fallback[side], smallest[side], LARGEST[side]);
  };
  let width = size('width');
  let height = size('height');
  const there = finite(x) && finite(y) ? screenOf({ x, y, width }, screens) : undefined;
  const screen = there ?? screens.find(({ primary }) => primary) ?? screens[0];
  if (!screen) return { x: 0, y: 0, width, height };
  const { work, free } = screen;
  // People may have put a window's frame beside the screen, and find it there again. But a window that is too large for
  // its frame was put there by nobody.
  const within = there && width <= work.width && height <= work.height ? free : work;
  width = Math.min(width, work.width);
  height = Math.min(height, work.height);
  const left = finite(x) ? x : work.x + (work.width - width) / 2;
  const top = finite(y) ? y : work.y + (work.height - height) / 2;
  return {
    x: Math.round(clamp(left, within.x, within.x + within.width - width)),
    y: Math.round(clamp(top, within.y, within.y + within.height - height)),
    width,
    height,
  };
}
