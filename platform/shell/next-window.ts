// The next window that opens: which page of the browser is in it, and which window of the system is around it.
import type { DevTools } from './devtools-pipe.ts';
import { createKeyboard } from './keyboard.ts';
import type { NativeWindow, NativeWindows } from './native-window.ts';

const TIMEOUT = 15_000;

export interface OpenedWindow {
  /** The browser's names for the page, and for our way to it. */
  readonly target: string;
  readonly session: string;
  readonly native: NativeWindow | undefined;
}

export interface NextWindow {
  /**
   * Waits for the window with this page. Call it for one window at a time: only so is it clear which new window belongs
   * to which page. The time limit counts from the moment when `up` settles.
   */
  expect(url: string, up?: Promise<unknown>): Promise<OpenedWindow>;
  /** False when nobody waits for this page. */
  come(url: string, target: string, session: string): boolean;
  fail(error: Error): void;
}

export function createNextWindow(devtools: DevTools, native: NativeWindows | undefined): NextWindow {
  const passKeyboard = createKeyboard(devtools);
  let expected:
    | { readonly url: string; come(page: Omit<OpenedWindow, 'native'>): void; fail(error: Error): void }
    | undefined;

  async function expect(url: string, up: Promise<unknown>): Promise<OpenedWindow> {
    const { promise, resolve, reject } = Promise.withResolvers<Omit<OpenedWindow, 'native'>>();
    const count = () => void setTimeout(reject, TIMEOUT, new Error('The browser opened no window')).unref();
    void up.then(count, reject);
    const findNative = native?.expect();
    expected = { url, come: resolve, fail: reject };
    try {
      const opened = { ...(await promise), native: await findNative?.() };
      passKeyboard(opened);
      return opened;
    } finally {
      expected = undefined;
    }
  }
  return {
    expect(url, up = Promise.resolve()) {
      const born = expect(url, up);
      // Opening may fail before anybody waits for it: without this, that would end our process.
      born.catch(() => {});
      return born;
    },
    come(url, target, session) {
      if (expected?.url !== url) return false;
      expected.come({ target, session });
      return true;
    },
    fail: (error) => expected?.fail(error),
  };
}
