// Windows beside the main one, each known by its key: opened once, and found again where it stood.
import type { ShellWindow, WindowOptions } from '../../../platform/shell/shell.ts';
import type { SavedBounds } from '../../shared/workspace/workspace.ts';
import { type Size, windowBounds } from '../settings/window-bounds.ts';
import { afterAnswer } from './after-answer.ts';
import { onNewBounds, rememberBounds } from './on-new-bounds.ts';
import { unawaited } from './unawaited.ts';

export interface KeyedWindowParts<Key extends string> {
  create(options: WindowOptions): Promise<ShellWindow>;
  pathOf(key: Key): string;
  /** The size of a window that was never open before. */
  readonly size: Size;
  readonly smallest: Size;
  /** The places of the windows by key, as the profile of this moment keeps them. */
  bounds(): Record<string, SavedBounds>;
  onNewBounds(): void;
  /** Docking back keeps what the window showed; its user may also just have closed it. */
  onClosed(key: Key, redock: boolean): void;
  onFocus(key: Key): void;
  onCreated(window: ShellWindow, key: Key): void;
}

export interface KeyedWindows<Key extends string> {
  /** Opens the window, or brings it forward. With `inSight`, a new one shows only once the app is in sight. */
  open(key: Key, inSight?: Promise<void>): Promise<ShellWindow>;
  get(key: Key): ShellWindow | undefined;
  key(window: ShellWindow): Key | undefined;
  close(key: Key, redock?: boolean): void;
  /** Brings all windows forward, also those that are hidden, minimised or behind others. */
  comeForward(): Promise<void>;
  /** Loads all pages anew: their paths may name another language now. */
  reload(): Promise<unknown>;
  /** Closes all windows at once, and none of them counts as closed by the user. */
  destroy(): Promise<void>;
  /** Closes all windows soon: they belong to the profile before, and what they report doesn't count any more. */
  giveUp(): void;
  /** The browser is gone, and its windows with it. */
  forget(): void;
}

export function createKeyedWindows<Key extends string>(parts: KeyedWindowParts<Key>): KeyedWindows<Key> {
  const windows = new Map<Key, ShellWindow>();
  const opening = new Map<Key, Promise<ShellWindow>>();
  const redocking = new Set<Key>();
  let ending = false;

  async function create(key: Key, isWanted: () => boolean): Promise<ShellWindow> {
    const savedBounds = parts.bounds()[key];
    const window = await parts.create({
      path: parts.pathOf(key),
      show: false,
      minSize: parts.smallest,
      place: (screens) => windowBounds(savedBounds, screens, parts.size, parts.smallest),
    });
    // Nobody may want the window any more by now.
    if (!isWanted()) {
      await window.close();
      return window;
    }
    windows.set(key, window);
    const isOurs = () => windows.get(key) === window;
    parts.onCreated(window, key);
    onNewBounds(window, (bounds) => {
      if (!isOurs()) return;
      rememberBounds(parts.bounds(), key, bounds);
      parts.onNewBounds();
    });
    window.on('focus', () => {
      if (isOurs()) parts.onFocus(key);
    });
    window.on('closed', () => {
      if (!isOurs()) return;
      windows.delete(key);
      if (!ending) parts.onClosed(key, redocking.delete(key));
    });
    if (savedBounds?.maximized) await window.maximise();
    return window;
  }

  function start(key: Key): Promise<ShellWindow> {
    const isWanted = () => opening.get(key) === running;
    const running: Promise<ShellWindow> = create(key, isWanted).finally(() => {
      if (isWanted()) opening.delete(key);
    });
    opening.set(key, running);
    return running;
  }

  function forget(): void {
    windows.clear();
    opening.clear();
    redocking.clear();
  }

  return {
    async open(key, inSight) {
      const there = windows.get(key);
      if (there) {
        await there.focus();
        return there;
      }
      const window = await (opening.get(key) ?? start(key));
      await inSight;
      if (windows.get(key) === window) await window.show();
      return window;
    },
    get: (key) => windows.get(key),
    key: (window) => [...windows].find(([, known]) => known === window)?.[0],
    close(key, redock = false) {
      const window = windows.get(key);
      if (window) {
        if (redock) redocking.add(key);
        void window.close();
      } else if (opening.delete(key)) {
        // The window isn't there yet, and never will be.
        parts.onClosed(key, redock);
      }
    },
    async comeForward() {
      for (const window of windows.values()) await window.focus();
    },
    reload: () => Promise.all([...windows].map(([key, window]) => window.load(parts.pathOf(key)))),
    async destroy() {
      // The windows stay known meanwhile: a page that closes still saves its drafts.
      ending = true;
      await Promise.all([...windows.values()].map((window) => window.close()));
    },
    giveUp() {
      const old = [...windows.values()];
      forget();
      afterAnswer(() => {
        for (const window of old) unawaited(window.close());
      });
    },
    forget,
  };
}
