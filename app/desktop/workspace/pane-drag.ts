// Whether a dragged pane has left the main window. Every place comes from the system, none from a page.
import type { Point, Rect } from '../../../platform/shell/shell.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import type { Slots } from '../../shared/workspace/dock-layout.ts';
import type { PaneKind } from '../../shared/workspace/workspace.ts';

const MARGIN = 12;

export function canDetach(
  kind: PaneKind,
  slots: Slots,
  bounds: Rect | undefined,
  point: Point | undefined,
  caller: WindowKey = 'main',
): boolean {
  if (caller !== 'main' || kind === 'website' || !slots.includes(kind) || !bounds || !point) return false;
  const { x, y, width, height } = bounds;
  if (![x, y, width, height, point.x, point.y].every(Number.isFinite) || width <= 0 || height <= 0) return false;
  return point.x < x - MARGIN || point.y < y - MARGIN || point.x > x + width + MARGIN || point.y > y + height + MARGIN;
}
