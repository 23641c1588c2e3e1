// One window of the installed browser, without tabs and address bar.
import type { DevTools, Message } from './devtools-pipe.ts';
import { Events } from './events.ts';
import type { NativeWindow } from './native-window.ts';
import type { PageLink } from './page-link.ts';
import type { Off, Rect, ShellWindow, WindowEvent, WindowState } from './shell.ts';

const STATES: Readonly<Record<string, WindowState>> = {
  normal: 'normal',
  minimized: 'minimised',
  maximized: 'maximised',
  fullscreen: 'fullscreen',
};

/** Milliseconds. */
const REST = 100;
const HOLD = 50;
const ZOOM = 'devicePixelRatio / (outerWidth ? Math.round((devicePixelRatio * innerWidth) / outerWidth) || 1 : 1)';
/** Giving one permission takes the others away: they are always given together. */
export const PERMISSIONS = ['clipboardReadWrite', 'clipboardSanitizedWrite', 'audioCapture'];

export interface WindowParts {
  readonly id: number;
  /** The browser's name for the page, and for its main frame. */
  readonly target: string;
  readonly session: string;
  readonly devtools: DevTools;
  readonly origin: string;
  readonly minSize: { readonly width: number; readonly height: number };
  /** Absent where windows can't be hidden: they are minimised instead. */
  readonly native: NativeWindow | undefined;
  /** Whether the pointer's main button is down. */
  isPressed(): boolean;
  /** Without a screen the browser calls every window focused: the shell keeps the focus itself. */
  readonly headless: boolean;
  takeFocus(window: ChromiumWindow): void;
}

export class ChromiumWindow implements ShellWindow {
  readonly #parts: WindowParts;
  readonly #events = new Events<WindowEvent>();
  #link: PageLink | undefined;
  #windowId = 0;
  #normal: Rect = { x: 0, y: 0, width: 0, height: 0 };
  #state: WindowState = 'normal';
  #moving = false;
  /** The pointer's button was down while the window moved: the user moves it. */
  #held = false;
  /** A window that rests in the hand and goes on is let go once. */
  #drags = 0;
  #visible = true;
  #focused = false;
  #closed = false;
  /** It is maximised, or will be again when it comes back from the task bar or from being hidden. */
  #maximised = false;
  /** The document makes place for another one, which is no wish to close the window. */
  leaving = false;
  #decideClose: () => boolean = () => true;
  #reportOpen: (url: string) => void = () => {};

  constructor(parts: WindowParts) {
    this.#parts = parts;
  }

  get id(): number {
    return this.#parts.id;
  }
  get visible(): boolean {
    return this.#visible && !this.#closed;
  }
  get focused(): boolean {
    return this.#focused && this.visible && this.#state !== 'minimised';
  }
  get closed(): boolean {
    return this.#closed;
  }
  get bounds(): { normal: Rect; state: WindowState } {
    if (this.#visible) return { normal: this.#normal, state: this.#state };
    return { normal: this.#normal, state: this.#maximised ? 'maximised' : 'normal' };
  }

  on(event: WindowEvent, listener: () => void): Off {
    return this.#events.on(event, listener);
  }
  onCloseRequest(decide: () => boolean): void {
    this.#decideClose = decide;
  }
  onOpenRequest(listener: (url: string) => void): void {
    this.#reportOpen = listener;
  }
  send(channel: string, payload: unknown): void {
    this.#link?.send(channel, payload);
  }

  async content(): Promise<Rect> {
    const expression = `((zoom) => ({
      x: screenX + (outerWidth - innerWidth * zoom) / 2, y: screenY + outerHeight - innerHeight * zoom,
      width: innerWidth * zoom, height: innerHeight * zoom }))(${ZOOM})`;
    return (await this.#page('Runtime.evaluate', { expression, returnByValue: true })).result.value;
  }

  async zoom(): Promise<number> {
    return (await this.#page('Runtime.evaluate', { expression: ZOOM, returnByValue: true })).result.value;
  }

  async copy(text: string): Promise<void> {
    // The page may only write while it has the focus, or believes so.
    await this.#page('Emulation.setFocusEmulationEnabled', { enabled: true });
    try {
      const expression = `navigator.clipboard.writeText(${JSON.stringify(text)})`;
      const { exceptionDetails } = await this.#page('Runtime.evaluate', { expression, awaitPromise: true });
      if (exceptionDetails) throw new Error(`The clipboard refused: ${exceptionDetails.exception?.description}`);
    } finally {
      await this.#page('Emulation.setFocusEmulationEnabled', { enabled: false });
    }
  }

  setBadge(png: Uint8Array | undefined, text: string): void {
    if (!this.#closed) this.#parts.native?.setBadge?.(png, text);
  }

  async setBounds(bounds: Partial<Rect>): Promise<void> {
    const { x, y, width, height } = rounded({ ...this.#normal, ...bounds });
    const { minSize, headless, devtools } = this.#parts;
    const size = { width: Math.max(width, minSize.width), height: Math.max(height, minSize.height) };
    await this.#setWindow({ left: x, top: y, ...size });
    // Without a screen a window still has the height of a tool bar that nobody sees.
    if (headless) await devtools.send('Browser.setContentsSize', { windowId: this.#windowId, ...size });
    this.#normal = { x, y, ...size };
  }

  async minimise(): Promise<void> {
    const maximised = this.#maximised;
    await this.#setState('minimized');
    // On the way it was an ordinary window for a moment.
    this.#maximised = maximised;
  }

  async maximise(): Promise<void> {
    // Maximising would show a hidden window: the wish waits.
    if (this.#visible) await this.#setState('maximized');
    else this.#maximised = true;
  }

  async restore(): Promise<void> {
    if (!this.#visible) await this.show();
    else await this.#setState(this.#state === 'minimised' && this.#maximised ? 'maximized' : 'normal');
  }

  async show(): Promise<void> {
    if (this.#visible || this.#closed) return;
    const state = this.#maximised ? 'maximized' : 'normal';
    this.#visible = true;
    await this.#parts.native?.show();
    if (!this.#parts.native || state === 'maximized') await this.#setState(state);
  }

  async hide(): Promise<void> {
    if (!this.#visible) return;
    // From here on, what happens to the window is our doing: it neither changes its state nor has the focus.
    this.#visible = false;
    this.#setFocused(false);
    await this.#vanish();
    this.#state = 'normal';
  }

  async focus(): Promise<void> {
    await this.show();
    if (this.#state === 'minimised') await this.restore();
    await this.#parts.devtools.send('Target.activateTarget', { targetId: this.#parts.target });
    if (this.#parts.headless) this.#parts.takeFocus(this);
  }

  async load(path: string): Promise<void> {
    await this.#page('Page.navigate', { url: this.#parts.origin + path });
  }

  async reload(): Promise<void> {
    await this.#page('Page.reload');
  }

  async close(): Promise<void> {
    if (this.#closed) return;
    const gone = new Promise<void>((resolve) => this.on('closed', resolve));
    await this.#parts.devtools.send('Target.closeTarget', { targetId: this.#parts.target }).catch(() => {});
    await gone;
  }

  // What follows is told by the shell, not asked for by the app.

  /** While the page still waits: its place, and whether it shows at all. */
  async prepare(link: PageLink, bounds: Partial<Rect>, show: boolean): Promise<void> {
    this.#link = link;
    const { devtools, target, native } = this.#parts;
    const { windowId, bounds: born } = await devtools.send('Browser.getWindowForTarget', { targetId: target });
    this.#windowId = windowId;
    this.#normal = rectOf(born);
    this.#visible = show;
    if (!show && native) await native.hide();
    await this.setBounds(bounds);
    if (!show && !native) await this.#vanish();
  }

  /** The page saw its window change: the browser knows how. */
  async changed(focused: boolean): Promise<void> {
    if (!this.visible) return;
    if (!this.#parts.headless) this.#setFocused(focused);
    this.#held ||= this.#parts.isPressed();
    const place = await this.#look();
    if (!place || this.#moving) return;
    this.#moving = true;
    try {
      await this.#comeToRest(place);
    } finally {
      this.#moving = false;
    }
  }

  /**
   * Maximising and restoring change state and place one after the other, in several steps. So a place only
   * counts once the window has stood still there as an ordinary one.
   */
  async #comeToRest(first: Rect): Promise<void> {
    for (let last = first; ; ) {
      await new Promise((resolve) => setTimeout(resolve, REST).unref());
      const now = await this.#look();
      if (!now) return;
      if (isSame(now, last)) return this.#settle(now);
      last = now;
    }
  }

  /** Takes over the state, and gives the place of an ordinary window. */
  async #look(): Promise<Rect | undefined> {
    const { bounds } = await this.#parts.devtools.send('Browser.getWindowBounds', { windowId: this.#windowId });
    if (!this.visible) return undefined;
    const state = STATES[bounds.windowState] ?? 'normal';
    if (state === 'maximised' || state === 'normal') this.#maximised = state === 'maximised';
    if (state !== this.#state) {
      this.#state = state;
      this.#events.emit(state === 'maximised' || state === 'minimised' ? state : 'restored');
    }
    return state === 'normal' ? rectOf(bounds) : undefined;
  }

  async #settle(now: Rect): Promise<void> {
    const old = this.#normal;
    const { minSize, headless } = this.#parts;
    if (now.width < minSize.width || now.height < minSize.height) {
      await this.setBounds(now);
      this.#events.emit('resized');
      return;
    }
    // Some window managers tell the place without their thin border: taken as a move, windows would creep.
    const moved = Math.abs(now.x - old.x) > 2 || Math.abs(now.y - old.y) > 2;
    const resized = now.width !== old.width || (!headless && now.height !== old.height);
    const { x, y } = moved ? now : old;
    this.#normal = { x, y, width: now.width, height: headless ? old.height : now.height };
    if (moved) this.#events.emit('moved');
    if (resized) this.#events.emit('resized');
    const held = this.#held;
    this.#held = false;
    // Pulling at the left or upper edge moves a window as well.
    if (moved && held && !resized) void this.#untilDropped();
  }

  async #untilDropped(): Promise<void> {
    const drag = ++this.#drags;
    while (this.#parts.isPressed()) await new Promise((resolve) => setTimeout(resolve, HOLD).unref());
    if (drag === this.#drags && this.visible) this.#events.emit('dropped');
  }

  emit(event: WindowEvent): void {
    if (event === 'closed') {
      if (this.#closed) return;
      this.#closed = true;
    }
    this.#events.emit(event);
  }
  opens(url: string): void {
    // A file that was dropped beside its field is no link.
    if (!url.startsWith('file:')) this.#reportOpen(url);
  }
  mayClose(): boolean {
    return this.#decideClose();
  }
  setHeadlessFocus(focused: boolean): void {
    this.#setFocused(focused);
  }

  async #vanish(): Promise<void> {
    if (this.#parts.native) await this.#parts.native.hide();
    else if (!this.#parts.headless) await this.#setWindow({ windowState: 'minimized' });
  }

  #setFocused(focused: boolean): void {
    if (this.#focused === focused) return;
    this.#focused = focused;
    this.#events.emit(focused ? 'focus' : 'blur');
  }

  async #setState(windowState: string): Promise<void> {
    // The browser refuses to go from one special state to another.
    if (windowState !== 'normal' && this.#state !== 'normal') await this.#setWindow({ windowState: 'normal' });
    await this.#setWindow({ windowState });
    // The window manager does it in its own time.
    for (let tries = 0; tries < 25; tries++) {
      await this.changed(this.#focused);
      if (this.#state === STATES[windowState]) return;
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
  }

  #setWindow(bounds: Message): Promise<Message> {
    return this.#parts.devtools.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds });
  }

  #page(method: string, params: Message = {}): Promise<Message> {
    return this.#parts.devtools.send(method, params, this.#parts.session);
  }
}

const rectOf = ({ left = 0, top = 0, width = 0, height = 0 }: Message): Rect => ({ x: left, y: top, width, height });

/** The browser takes whole numbers only. */
const rounded = ({ x, y, width, height }: Rect): Rect => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.round(width),
  height: Math.round(height),
});
const isSame = (a: Rect, b: Rect) => a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
