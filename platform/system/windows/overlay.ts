// The small picture on a window's button in the task bar. The window may be another program's.
import { callMethod, createObject, release } from './com.ts';
import { destroyIcon, iconFromPng } from './icon.ts';

const TASK_BAR = '56FDF344-FD6D-11D0-958A-006097C9A090';
const AS_TASK_BAR = 'EA1AFB91-9E28-4B86-90E9-9E9F8A5EEFAF';

/** Without `png`, the old picture goes. The text is for people who can't see it. */
export function setOverlay(window: number, png: Uint8Array | undefined, text: string): void {
  const bar = createObject(TASK_BAR, AS_TASK_BAR);
  const icon = png ? iconFromPng(png) : 0;
  try {
    callMethod(bar, 3, '');
    callMethod(bar, 18, 'intptr window, intptr icon, str16 text', window, icon, text);
  } finally {
    // The task bar keeps a copy.
    destroyIcon(icon);
    release(bar);
  }
}
