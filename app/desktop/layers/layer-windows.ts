// Second Layers in windows of their own: one for each layer, and not too many of them.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { OpenLayer, WindowKey } from '../../shared/app-state.ts';
import { UserError } from '../../shared/user-error.ts';
import { layerOf, nameOf } from '../../shared/workspace/layer-tabs.ts';
import type { LayerTarget } from '../../shared/workspace/workspace.ts';
import { createKeyedWindows, type KeyedWindowParts, type KeyedWindows } from '../windows/keyed-windows.ts';
import { unawaited } from '../windows/unawaited.ts';

const MOST = 8;

export interface LayerWindowParts
  extends Omit<KeyedWindowParts<WindowKey>, 'pathOf' | 'size' | 'smallest' | 'onClosed'> {
  /** The path and query of the page in these windows. */
  path(): string;
  /** Sends the window the state of this moment. */
  sendState(window: ShellWindow, key: WindowKey): void;
  onClosed(key: WindowKey): void;
  /** Other windows are open now, or their layers have other names. */
  onChange(): void;
}

/** A window is known by the id of its layer. */
export interface LayerWindows
  extends Pick<KeyedWindows<WindowKey>, 'get' | 'key' | 'comeForward' | 'reload' | 'destroy'> {
  /** Opens the layer's window, or brings it forward, and gives its key. */
  open(target: LayerTarget, inSight?: Promise<void>): WindowKey;
  /** What the window was opened with. */
  target(key: WindowKey): LayerTarget | undefined;
  targets(): LayerTarget[];
  keys(): readonly WindowKey[];
  list(): readonly OpenLayer[];
  /** Notes what the window's layer is called, now that it is known. */
  describe(key: WindowKey, layer: { readonly title: string; readonly url: string }): void;
  focus(key: WindowKey): void;
  close(key: WindowKey): void;
  /** Closes the window that shows the same, whatever the page is called there, so that nothing is shown twice. */
  closeSame(target: LayerTarget | null): void;
  giveUp(): void;
  forget(): void;
}

interface Entry {
  readonly target: LayerTarget;
  /** The target, or what of its layer was wanted since. */
  latest: LayerTarget;
  title: string;
  url: string;
}

export function createCommunityWindow(parts: LayerWindowParts): LayerWindows {
  const entries = new Map<WindowKey, Entry>();
  const windows = createKeyedWindows<WindowKey>({
    ...parts,
    size: { width: 1040, height: 800 },
    smallest: { width: 390, height: 480 },
    pathOf: parts.path,
    onCreated(window, key) {
      parts.onCreated(window, key);
      window.on('ready', () => greet(window, key));
    },
    onClosed: forgetWindow,
  });

  function forgetWindow(key: WindowKey): void {
    if (!entries.delete(key)) return;
    parts.onClosed(key);
    parts.onChange();
  }

  /** Tells a window's page what it shows. The page is there for the first time, or has loaded anew. */
  function greet(window: ShellWindow, key: WindowKey): void {
    const entry = entries.get(key);
    if (!entry || windows.get(key) !== window) return;
    parts.sendState(window, key);
    window.send('layer-target', entry.latest);
  }

  function close(key: WindowKey): void {
    windows.close(key);
    // A window that could not be opened has nothing to close.
    if (!windows.get(key)) forgetWindow(key);
  }

  const { get, key, comeForward, reload, destroy } = windows;
  const focus = (of: WindowKey) => void (entries.has(of) && unawaited(windows.open(of)));
  return {
    get,
    key,
    comeForward,
    reload,
    destroy,
    close,
    focus,
    open(target, inSight) {
      const id = layerOf(target);
      if (!id) throw new UserError('Bitte einen gültigen Second Layer wählen.');
      const open = entries.get(id);
      if (open) {
        focus(id);
        if (target.item) {
          open.latest = target;
          get(id)?.send('layer-target', target);
        }
        return id;
      }
      if (entries.size >= MOST) {
        throw new UserError('Du kannst bis zu acht Second Layer gleichzeitig öffnen. Schließe zuerst ein Fenster.');
      }
      entries.set(id, { target, latest: target, ...nameOf(target) });
      // This fails when the browser has died. Whoever replaces it opens the saved windows anew.
      unawaited(windows.open(id, inSight));
      parts.onChange();
      return id;
    },
    target: (of) => entries.get(of)?.target,
    targets: () => [...entries.values()].map(({ target }) => target),
    keys: () => [...entries.keys()],
    list: () => [...entries].map(([id, { title, url }]) => ({ key: id, title, url, active: false })),
    describe(of, { title, url }) {
      const entry = entries.get(of);
      if (!entry || (entry.title === title && entry.url === url)) return;
      Object.assign(entry, { title, url });
      parts.onChange();
    },
    closeSame(target) {
      const id = layerOf(target);
      if (id && entries.get(id)?.target.item === target?.item) close(id);
    },
    giveUp() {
      entries.clear();
      windows.giveUp();
    },
    forget() {
      entries.clear();
      windows.forget();
    },
  };
}
