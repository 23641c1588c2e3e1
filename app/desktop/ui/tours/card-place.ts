// Where the card of a tour stands: beside what it explains, else below or above it, and always in the window.
import type { Box, Size } from '../../../page/kit/lengths.ts';

export type Side = 'right' | 'left' | 'bottom' | 'top' | 'center';

export interface CardPlace {
  readonly side: Side;
  readonly left: number;
  readonly top: number;
}

/** The card's distance to the window's edges, and to what it explains. */
const MARGIN = 12;
const GAP = 18;
const [WIDE, SLIM] = [440, 380];
const SLIM_WINDOW = 650;
/** With less room beside, above and below, the card covers a part of what it explains. */
const LEAST_WIDTH = 260;
export const LEAST_HEIGHT = 290;

const roomBeside = ({ left, right }: Box, { width }: Size) => ({
  right: width - MARGIN - right - GAP,
  left: left - GAP - MARGIN,
});
export const roomUpright = (
  { top, bottom }: Box,
  { height }: Size,
): { readonly below: number; readonly above: number } => ({
  below: height - MARGIN - bottom - GAP,
  above: top - GAP - MARGIN,
});

export function cardWidth(target: Box | undefined, window: Size): number {
  const usual = Math.min(window.width <= SLIM_WINDOW ? SLIM : WIDE, window.width - 2 * MARGIN);
  const beside = target ? Math.max(...Object.values(roomBeside(target, window))) : 0;
  return Math.max(1, beside >= LEAST_WIDTH ? Math.min(usual, Math.floor(beside)) : usual);
}

export const fitsBeside = (target: Box, width: number, window: Size): boolean =>
  Math.max(...Object.values(roomBeside(target, window))) >= width;

/** The most that the card may be high. */
export function cardHeight(target: Box | undefined, width: number, window: Size): number {
  const whole = window.height - 2 * MARGIN;
  if (!target || fitsBeside(target, width, window)) return whole;
  const room = Math.max(...Object.values(roomUpright(target, window)));
  return room >= LEAST_HEIGHT ? Math.min(whole, Math.floor(room)) : whole;
}

export function placeCard(target: Box | undefined, { width, height }: Size, window: Size): CardPlace {
  const at = (side: Side, left: number, top: number): CardPlace => ({
    side,
    left: Math.round(Math.max(MARGIN, Math.min(left, window.width - width - MARGIN))),
    top: Math.round(Math.max(MARGIN, Math.min(top, window.height - height - MARGIN))),
  });
  if (!target) return at('center', (window.width - width) / 2, (window.height - height) / 2);
  const beside = roomBeside(target, window);
  const middle = (target.top + target.bottom - height) / 2;
  if (beside.right >= width) return at('right', target.right + GAP, middle);
  if (beside.left >= width) return at('left', target.left - width - GAP, middle);
  const { below, above } = roomUpright(target, window);
  const centre = (target.left + target.right - width) / 2;
  return below >= above ? at('bottom', centre, target.bottom + GAP) : at('top', centre, target.top - height - GAP);
}

interface Point {
  readonly x: number;
  readonly y: number;
}
const nearestPointIn = ({ x, y }: Point, { left, right, top, bottom }: Box): Point => ({
  x: Math.max(left, Math.min(x, right)),
  y: Math.max(top, Math.min(y, bottom)),
});

/** The line from the card to what it explains, where it ends in a dot. */
export function lineBetween(target: Box, card: Box, side: Side): readonly [from: Point, to: Point] {
  const to = nearestPointIn({ x: (card.left + card.right) / 2, y: (card.top + card.bottom) / 2 }, target);
  const from = nearestPointIn(to, card);
  if (from.x !== to.x || from.y !== to.y) return [from, to];
  // The card and what it explains lie over each other.
  const edges: Readonly<Record<Side, readonly [Point, Point]>> = {
    left: [
      { x: card.right, y: to.y },
      { x: target.left, y: to.y },
    ],
    right: [
      { x: card.left, y: to.y },
      { x: target.right, y: to.y },
    ],
    top: [
      { x: to.x, y: card.bottom },
      { x: to.x, y: target.top },
    ],
    bottom: [
      { x: to.x, y: card.top },
      { x: to.x, y: target.bottom },
    ],
    center: [
      { x: to.x, y: card.top },
      { x: to.x, y: target.bottom },
    ],
  };
  return edges[side];
}
