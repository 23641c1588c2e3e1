// The thread of the icon beside the clock: a window that nobody sees, its messages and its menu.
import { parentPort, receiveMessageOnPort } from 'node:worker_threads';
import koffi from 'koffi';
import { assertNever } from '../../../app/shared/assert-never.ts';
import type { Point } from '../../shell/shell.ts';
import { destroyIcon, iconFromPng } from './icon.ts';
import { letForward } from './instance-lock.ts';
import { kernel32, user32 } from './native.ts';
import { removeIcon, showBalloon, showIcon } from './notify-icon.ts';
import type { FromTray, MenuEntry, ToTray } from './tray.ts';

const port = parentPort;
if (!port) throw new Error('The icon needs a thread of its own');
const tell = (message: FromTray) => port.postMessage(message);
/** A press on the icon may bring windows forward. They are the browser's, which needs our leave for that. */
function tellPressed(message: FromTray): void {
  letForward();
  tell(message);
}

const FROM_ICON = 0x8001;
const POWER = 0x218;
const WOKE = 0x12;
const EVENTS: Readonly<Record<number, 'click' | 'double-click' | 'balloon-click'>> = {
  1024: 'click', // by mouse
  1025: 'click', // by keyboard
  515: 'double-click',
  1029: 'balloon-click',
};
const CONTEXT_MENU = 0x7b;

const procedure = koffi.proto('intptr __stdcall TrayProcedure(intptr window, uint32 message, uintptr a, intptr b)');
koffi.struct('TrayWindowClass', {
  size: 'uint32',
  style: 'uint32',
  procedure: koffi.pointer(procedure),
  extra: 'int',
  windowExtra: 'int',
  instance: 'intptr',
  icon: 'intptr',
  cursor: 'intptr',
  background: 'intptr',
  menu: 'intptr',
  name: 'str16',
  smallIcon: 'intptr',
});
const moduleOf = kernel32.func('intptr __stdcall GetModuleHandleW(str16 name)');
const ownDpi = user32.func('intptr __stdcall SetThreadDpiAwarenessContext(intptr how)');
const register = user32.func('uint16 __stdcall RegisterClassExW(TrayWindowClass *kind)');
const create = user32.func(
  'intptr __stdcall CreateWindowExW(uint32 extra, str16 kind, str16 title, uint32 style, int x, int y, int width, int height, intptr parent, intptr menu, intptr instance, void *value)',
);
const byDefault = user32.func('intptr __stdcall DefWindowProcW(intptr window, uint32 message, uintptr a, intptr b)');
const messageNamed = user32.func('uint32 __stdcall RegisterWindowMessageW(str16 name)');
const peek = user32.func(
  'int __stdcall PeekMessageW(void *message, intptr window, uint32 from, uint32 to, uint32 how)',
);
const dispatch = user32.func('intptr __stdcall DispatchMessageW(void *message)');
const wait = user32.func(
  'uint32 __stdcall MsgWaitForMultipleObjectsEx(uint32 count, void *objects, uint32 milliseconds, uint32 what, uint32 how)',
);
const destroyWindow = user32.func('int __stdcall DestroyWindow(intptr window)');
const forward = user32.func('int __stdcall SetForegroundWindow(intptr window)');
const createMenu = user32.func('intptr __stdcall CreatePopupMenu()');
const append = user32.func('int __stdcall AppendMenuW(intptr menu, uint32 flags, uintptr id, str16 text)');
const track = user32.func(
  'int __stdcall TrackPopupMenuEx(intptr menu, uint32 flags, int x, int y, intptr window, void *rest)',
);
const destroyMenu = user32.func('int __stdcall DestroyMenu(intptr menu)');

const GREY = 1;
const LINE = 0x800;
/** The menu takes the right button too, sends no messages, and gives the chosen entry as the call's result. */
const ASK = 0x182;
const PER_MONITOR = -4;
const EVERY_MESSAGE = 0x4ff;
const ALSO_SEEN = 4;

// Without this, the menu opens in the wrong place on a scaled screen.
ownDpi(PER_MONITOR);
const taskBarCreated = messageNamed('TaskbarCreated');
const name = `TivoraTray${process.pid}`;
const instance = moduleOf(null);
const kind = { size: 80, procedure: koffi.register(onMessage, koffi.pointer(procedure)), instance, name };
register(kind);
const window = create(0, name, name, 0, 0, 0, 0, 0, 0, 0, instance, null);
if (!window) throw new Error('No window for the icon');
tell({ kind: 'window', window });

let icon = 0;
let tooltip = '';
let standing = false;

function show(): void {
  standing = showIcon(window, { message: FROM_ICON, icon, tooltip, isNew: !standing });
  tell({ kind: 'standing', standing });
}

function onMessage(window: number, message: number, a: number, b: number): number {
  if (message === FROM_ICON) {
    const event = b & 0xffff;
    const told = EVENTS[event];
    if (told) tellPressed({ kind: told });
    // Screens may lie left of the first one: the halves have a sign.
    if (event === CONTEXT_MENU) tell({ kind: 'menu-wanted', at: { x: (a << 16) >> 16, y: a >> 16 } });
    return 0;
  }
  if (message === taskBarCreated) {
    standing = false;
    show();
  }
  if (message === POWER && a === WOKE) tell({ kind: 'woke' });
  return byDefault(window, message, a, b);
}

function showMenu({ x, y }: Point, items: readonly MenuEntry[]): void {
  const menu = createMenu();
  for (const [index, { label, enabled }] of items.entries()) {
    if (label === undefined) append(menu, LINE, 0, null);
    // A single "&" would underline the next letter.
    else append(menu, enabled ? 0 : GREY, index + 1, label.replaceAll('&', '&&'));
  }
  // Only a menu whose window is in front closes when the user clicks elsewhere.
  forward(window);
  const chosen = track(menu, ASK, x, y, window, null);
  destroyMenu(menu);
  if (chosen) tellPressed({ kind: 'chosen', index: chosen - 1 });
}

/** Does what the main thread asks for. False when it asks the icon to go. */
function handle(message: ToTray): boolean {
  switch (message.kind) {
    case 'icon': {
      const old = icon;
      icon = iconFromPng(message.png);
      show();
      destroyIcon(old);
      return true;
    }
    case 'tooltip':
      tooltip = message.text;
      show();
      return true;
    case 'balloon':
      showBalloon(window, message);
      return true;
    case 'menu':
      showMenu(message.at, message.items);
      return true;
    case 'end':
      return false;
    default:
      return assertNever(message);
  }
}

const memory = Buffer.alloc(48);
for (let running = true; running; ) {
  while (peek(memory, 0, 0, 0, 1)) dispatch(memory);
  for (let next = receiveMessageOnPort(port); next && running; next = receiveMessageOnPort(port))
    running = handle(next.message);
  if (running) wait(0, null, 1000, EVERY_MESSAGE, ALSO_SEEN);
}
removeIcon(window);
destroyWindow(window);
destroyIcon(icon);
process.exit();
