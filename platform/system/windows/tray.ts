// The icon beside the clock. An open menu blocks the thread it belongs to, so the icon has a thread of its own.
import { Worker } from 'node:worker_threads';
import { assertNever } from '../../../app/shared/assert-never.ts';
import type { Point } from '../../shell/shell.ts';
import type { Tray, TrayMenuItem, TrayOptions } from '../system.ts';
import { user32 } from './native.ts';
import { removeIcon } from './notify-icon.ts';

export type ToTray =
  | { readonly kind: 'icon'; readonly png: Uint8Array }
  | { readonly kind: 'tooltip'; readonly text: string }
  | { readonly kind: 'balloon'; readonly title: string; readonly body: string }
  | { readonly kind: 'menu'; readonly at: Point; readonly items: readonly MenuEntry[] }
  | { readonly kind: 'end' };

export type FromTray =
  | { readonly kind: 'window'; readonly window: number }
  | { readonly kind: 'standing'; readonly standing: boolean }
  | { readonly kind: 'click' | 'double-click' | 'balloon-click' | 'woke' }
  | { readonly kind: 'menu-wanted'; readonly at: Point }
  | { readonly kind: 'chosen'; readonly index: number };

export interface MenuEntry {
  readonly label: string | undefined;
  readonly enabled: boolean;
}

export interface WindowsTray extends Tray {
  /** A click on this balloon is told to its own listener. */
  balloon(options: { readonly title: string; readonly body: string; readonly onClick?: () => void }): boolean;
}

const post = user32.func('int __stdcall PostMessageW(intptr window, uint32 message, uintptr a, intptr b)');
const NOTHING = 0;
const CLOSE_MENU = 0x1f;

export function createTray(options: TrayOptions, woke: () => void): WindowsTray {
  const worker = new Worker(new URL('./tray-window.ts', import.meta.url));
  worker.unref();
  let window = 0;
  let standing = false;
  let tooltip = '';
  let items: readonly TrayMenuItem[] = [];
  /** The menu that the user looks at; `items` may have changed since. */
  let shownItems: readonly TrayMenuItem[] = [];
  let balloonClick = options.onBalloonClick;

  const send = (message: ToTray) => {
    worker.postMessage(message);
    // The icon's thread waits for messages of Windows, not for ours: an empty one makes it look.
    if (window) post(window, NOTHING, 0, 0);
  };
  const setTooltip = (text: string) => {
    if (text === tooltip) return;
    tooltip = text;
    send({ kind: 'tooltip', text });
  };
  const end = () => {
    standing = false;
    // When the process ends, the icon's thread is cut off before it could remove the icon itself.
    if (window) removeIcon(window);
    if (window) post(window, CLOSE_MENU, 0, 0);
    send({ kind: 'end' });
    window = 0;
  };

  const showMenu = (at: Point) => {
    shownItems = items;
    send({ kind: 'menu', at, items: shownItems.map(({ label, enabled = true }) => ({ label, enabled })) });
  };
  worker.on('message', (message: FromTray) => {
    switch (message.kind) {
      case 'window':
        window = message.window;
        return;
      case 'standing':
        standing = message.standing;
        return;
      case 'click':
        return options.onClick();
      case 'double-click':
        return options.onDoubleClick();
      case 'balloon-click':
        return balloonClick();
      case 'menu-wanted':
        return showMenu(message.at);
      case 'chosen':
        return shownItems[message.index]?.run?.();
      case 'woke':
        return woke();
      default:
        return assertNever(message);
    }
  });
  // Without its icon the app goes on, and no longer hides its last window.
  worker.on('error', () => {
    standing = false;
  });
  process.once('exit', end);
  send({ kind: 'icon', png: options.icon });
  setTooltip(options.tooltip);

  return {
    get standing() {
      return standing;
    },
    setIcon: (png) => send({ kind: 'icon', png }),
    setTooltip,
    setMenu(next) {
      items = next;
    },
    balloon({ title, body, onClick = options.onBalloonClick }) {
      if (!standing) return false;
      balloonClick = onClick;
      send({ kind: 'balloon', title, body });
      return true;
    },
    destroy() {
      process.off('exit', end);
      end();
    },
  };
}
