// The one call behind an icon beside the clock.
import koffi from 'koffi';
import { shell32 } from './native.ts';

const iconData = koffi.struct('NOTIFYICONDATAW', {
  cbSize: 'uint32',
  hWnd: 'intptr',
  uID: 'uint32',
  uFlags: 'uint32',
  uCallbackMessage: 'uint32',
  hIcon: 'intptr',
  szTip: koffi.array('char16', 128, 'String'),
  dwState: 'uint32',
  dwStateMask: 'uint32',
  szInfo: koffi.array('char16', 256, 'String'),
  uVersion: 'uint32',
  szInfoTitle: koffi.array('char16', 64, 'String'),
  dwInfoFlags: 'uint32',
  guidItem: koffi.array('uint8', 16),
  hBalloonIcon: 'intptr',
});

const notifyIcon = shell32.func('int __stdcall Shell_NotifyIconW(uint32 what, NOTIFYICONDATAW *data)');

const ADD = 0;
const CHANGE = 1;
const REMOVE = 2;
const SET_VERSION = 4;
const HAS_MESSAGE = 1;
const HAS_ICON = 2;
const HAS_TIP = 4;
const HAS_INFO = 0x10;
const SHOW_TIP = 0x80;
const SILENT = 0x11;

const call = (what: number, window: number, more: object = {}) =>
  Boolean(notifyIcon(what, { cbSize: koffi.sizeof(iconData), hWnd: window, uID: 1, ...more }));

export interface IconLook {
  /** What the window hears when something happens to the icon. */
  readonly message: number;
  readonly icon: number;
  readonly tooltip: string;
  readonly isNew: boolean;
}

/** False while there is no task bar to show it in. */
export function showIcon(window: number, { message, icon, tooltip, isNew }: IconLook): boolean {
  const uFlags = HAS_MESSAGE | HAS_ICON | HAS_TIP | SHOW_TIP;
  const look = { uFlags, uCallbackMessage: message, hIcon: icon, szTip: tooltip };
  // Windows tells of a new task bar also when only the screen's scale has changed, and there the icon still is.
  const shown = (isNew && call(ADD, window, look)) || call(CHANGE, window, look);
  if (shown && isNew) call(SET_VERSION, window, { uVersion: 4 });
  return shown;
}

export const showBalloon = (window: number, { title, body }: { readonly title: string; readonly body: string }) =>
  call(CHANGE, window, { uFlags: HAS_INFO, szInfo: body, szInfoTitle: title, dwInfoFlags: SILENT });

export const removeIcon = (window: number): boolean => call(REMOVE, window);
