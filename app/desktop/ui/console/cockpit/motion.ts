// Whether the cockpits move: remembered beyond the page.
import { keep, kept } from '../../../../page/kit/kept.ts';

const KEY = 'tivora-control-live-motion';

let moving: boolean | undefined;

export const isMoving = (): boolean => (moving ??= kept(KEY) !== 'off');

export function setMoving(on: boolean): void {
  moving = on;
  keep(KEY, on ? 'on' : 'off');
}
