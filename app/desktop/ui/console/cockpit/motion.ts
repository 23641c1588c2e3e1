// Whether the cockpits move: remembered beyond the page.
const KEY = 'tivora-control-live-motion';

let moving: boolean | undefined;

function stored(): boolean {
  try {
    return localStorage.getItem(KEY) !== 'off';
  } catch {
    return true;
  }
}

export const isMoving = (): boolean => (moving ??= stored());

export function setMoving(on: boolean): void {
  moving = on;
  try {
    localStorage.setItem(KEY, on ? 'on' : 'off');
  } catch {
    // Until the page closes.
  }
}
