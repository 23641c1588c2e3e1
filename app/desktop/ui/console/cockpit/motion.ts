// Whether the cockpits move: remembered beyond the page.
import { readLocal, storeLocal } from '../../../../page/kit/local-storage.ts';

const KEY = 'tivora-control-live-motion';

let moving: boolean | undefined;

export const isMoving = (): boolean => (moving ??= readLocal(KEY) !== 'off');

export function setMoving(on: boolean): void {
  moving = on;
  storeLocal(KEY, on ? 'on' : 'off');
}
