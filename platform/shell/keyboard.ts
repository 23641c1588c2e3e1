// On some systems, a window that comes back from the task bar gets the keyboard before its browser counts the page as
// seen. Then the page never has it: its caret blinks, and what is typed goes nowhere.
import type { DevTools } from './devtools-pipe.ts';
import type { NativeWindow } from './native-window.ts';
import type { OpenedWindow } from './next-window.ts';

/** A world of our own: the page's scripts notice nothing of it. */
const WORLD = 'keyboard';
const TELL_SEEN =
  "if (self === top) document.addEventListener('visibilitychange', () => document.hidden || tellSeen(''))";

/** Milliseconds between two looks at whether the window has the keyboard. */
const POLL_INTERVAL = 50;
/** Milliseconds. A window without the keyboard by then came by itself, and takes it from nobody. */
const LONGEST_RETURN = 10_000;

/** Waits until the system gives the window the keyboard. False where the browser keeps track of that itself. */
export async function getsKeyboard(native: NativeWindow | undefined, isThere: () => boolean): Promise<boolean> {
  for (const end = performance.now() + LONGEST_RETURN; native?.hasKeyboard && isThere() && performance.now() < end; ) {
    if (native.hasKeyboard()) return true;
    await new Promise((done) => setTimeout(done, POLL_INTERVAL).unref());
  }
  return false;
}

/** Gives a function that follows a new window: whenever it comes back with the keyboard, its page gets that, too. */
export function createKeyboard(devtools: DevTools): (window: OpenedWindow) => void {
  const windows = new Map<string | undefined, OpenedWindow>();

  async function comeBack(session: string | undefined): Promise<void> {
    const window = windows.get(session);
    if (window && (await getsKeyboard(window.native, () => windows.has(session))))
      await devtools.send('Target.activateTarget', { targetId: window.target });
  }
  devtools.on('Runtime.bindingCalled', ({ name }, session) => {
    if (name === 'tellSeen') comeBack(session).catch(() => {});
  });
  devtools.on('Target.detachedFromTarget', ({ sessionId }) => windows.delete(sessionId));

  return (window) => {
    if (!window.native?.hasKeyboard) return;
    windows.set(window.session, window);
    const order = (method: string, params = {}) => void devtools.send(method, params, window.session).catch(() => {});
    // Without this, the browser forgets the binding as soon as the window shows another site.
    order('Runtime.enable');
    order('Runtime.addBinding', { name: 'tellSeen', executionContextName: WORLD });
    order('Page.addScriptToEvaluateOnNewDocument', { source: TELL_SEEN, worldName: WORLD });
  };
}
