// Windows that exist only in memory: tests fire their events, make their pages' requests and read what was sent.
import { writeFileSync } from 'node:fs';
import { Events } from './events.ts';
import { createQuestions } from './questions.ts';
import { RecordedPrivateWindow } from './recorded-private.ts';
import { RecordedSiteWindow } from './recorded-site.ts';
import { RecordedView } from './recorded-view.ts';
import type {
  Caller,
  NewFile,
  Off,
  PictureLimits,
  Point,
  Rect,
  Screen,
  Shell,
  ShellWindow,
  WindowEvent,
  WindowOptions,
  WindowState,
} from './shell.ts';
import type { ViewOptions } from './view.ts';

export class RecordedWindow implements ShellWindow {
  readonly id: number;
  readonly path: string;
  readonly sent: { channel: string; payload: unknown }[] = [];
  readonly loaded: string[];
  readonly views: RecordedView[] = [];
  copied = '';
  badge: { png: Uint8Array | undefined; text: string } | undefined;
  readonly #events = new Events<WindowEvent>();
  readonly #known = new Map<string, unknown>();
  bounds: { normal: Rect; state: WindowState };
  visible: boolean;
  focused = false;
  closed = false;
  takesInput = true;
  /** Whether the app lets the user close the window. */
  mayClose: () => boolean = () => true;
  opens: (url: string) => void = () => {};
  /** What the user chooses in the next dialog, which asks for these endings or offers this file. */
  answerDialog: (asked: readonly string[] | NewFile) => string | undefined | Promise<string | undefined> = () =>
    undefined;
  drawPng: (picture: Uint8Array, limits: PictureLimits) => Uint8Array | undefined = (picture) => picture;

  constructor(id: number, { path, place, show }: WindowOptions) {
    this.id = id;
    this.path = path;
    this.loaded = [path];
    this.visible = show !== false;
    this.bounds = { normal: { x: 0, y: 0, width: 1000, height: 700, ...place?.(SCREENS) }, state: 'normal' };
  }

  fire(event: WindowEvent): void {
    if (event === 'closed') this.closed = true;
    if (event === 'focus') this.focused = true;
    if (event === 'blur') this.focused = false;
    this.#events.emit(event);
  }
  on(event: WindowEvent, listener: () => void): Off {
    return this.#events.on(event, listener);
  }
  onCloseRequest(decide: () => boolean): void {
    this.mayClose = decide;
  }
  onOpenRequest(listener: (url: string) => void): void {
    this.opens = listener;
  }
  send(channel: string, payload: unknown): void {
    this.sent.push({ channel, payload: structuredClone(payload) });
  }
  update<Value>(channel: string, next: Value, news: (before: Value | undefined) => string | undefined): void {
    const text = news(this.#known.get(channel) as Value | undefined);
    if (text !== undefined) this.send(channel, JSON.parse(text));
    this.#known.set(channel, next);
  }
  async content(): Promise<Rect> {
    return this.bounds.normal;
  }
  async zoom(): Promise<number> {
    return 1;
  }
  async copy(text: string): Promise<void> {
    this.copied = text;
  }
  async chooseFile(endings: readonly string[]): Promise<string | undefined> {
    return this.answerDialog(endings);
  }
  async saveFile(file: NewFile): Promise<string | undefined> {
    const path = await this.answerDialog(file);
    if (path === undefined) return undefined;
    const all: Uint8Array[] = [];
    for await (const part of file.parts) all.push(part);
    writeFileSync(path, Buffer.concat(all));
    return path;
  }
  async toPng(picture: Uint8Array, limits: PictureLimits): Promise<Uint8Array | undefined> {
    return this.drawPng(picture, limits);
  }
  view(options: ViewOptions): RecordedView {
    const view = new RecordedView(options);
    this.views.push(view);
    return view;
  }
  setBadge(png: Uint8Array | undefined, text: string): void {
    this.badge = { png, text };
  }
  async setBounds(bounds: Partial<Rect>): Promise<void> {
    this.bounds = { ...this.bounds, normal: { ...this.bounds.normal, ...bounds } };
  }
  async minimise(): Promise<void> {
    this.#become('minimised');
  }
  async maximise(): Promise<void> {
    this.#become('maximised');
  }
  async restore(): Promise<void> {
    this.visible = true;
    this.#become('normal');
  }
  async show(): Promise<void> {
    this.visible = true;
  }
  async hide(): Promise<void> {
    this.visible = false;
    this.fire('blur');
  }
  async focus(): Promise<void> {
    this.visible = true;
    this.fire('focus');
  }
  async load(path: string): Promise<void> {
    this.loaded.push(path);
    this.#known.clear();
    this.fire('navigated');
  }
  async reload(): Promise<void> {
    await this.load(this.loaded.at(-1) ?? this.path);
  }
  async takeInput(takes: boolean): Promise<void> {
    this.takesInput = takes;
  }
  async close(): Promise<void> {
    if (!this.closed) this.fire('closed');
  }

  #become(state: WindowState): void {
    if (this.bounds.state === state) return;
    this.bounds = { ...this.bounds, state };
    this.fire(state === 'normal' || state === 'fullscreen' ? 'restored' : state);
  }
}

export interface RecordingShell extends Shell {
  readonly windows: readonly RecordedWindow[];
  readonly privateWindows: readonly RecordedPrivateWindow[];
  readonly sites: readonly RecordedSiteWindow[];
  /** Makes a request as the window's page would. */
  call(window: ShellWindow, channel: string, value?: unknown, from?: Partial<Caller>): Promise<unknown>;
  /** The browser dies, and takes its windows along. */
  crash(): void;
  /** Where the pointer is from now on. */
  point(at: Point | undefined): void;
}

const SCREENS: readonly Screen[] = [
  {
    bounds: { x: 0, y: 0, width: 1920, height: 1080 },
    free: { x: 0, y: 0, width: 1920, height: 1040 },
    work: { x: 0, y: 0, width: 1920, height: 1040 },
    scale: 1,
    primary: true,
  },
];

export function createRecordingShell(): RecordingShell {
  const windows: RecordedWindow[] = [];
  const privateWindows: RecordedPrivateWindow[] = [];
  const sites: RecordedSiteWindow[] = [];
  const handlers = new Map<string, (from: Caller, value: unknown) => unknown>();
  const events = new Events<'gone', 'crashed' | 'closed'>();
  let pointer: Point | undefined;
  const origin = 'https://app.tivora.invalid';
  const shell: Omit<RecordingShell, 'ask'> = {
    origin,
    mediaOrigin: 'https://media.tivora.invalid',
    engineVersion: 'recording',
    headless: true,
    can: { hide: 'full' },
    windows,
    privateWindows,
    sites,
    async openSite(options) {
      const site = new RecordedSiteWindow(options);
      sites.push(site);
      return site;
    },
    async openPrivate(_, options) {
      const window = new RecordedPrivateWindow(options);
      privateWindows.push(window);
      return window;
    },
    handle: (channel, answer) => void handlers.set(channel, answer),
    async open(options) {
      const window = new RecordedWindow(windows.length + 1, options);
      windows.push(window);
      setImmediate(() => window.fire('ready'));
      return window;
    },
    screens: async () => SCREENS,
    pointer: async () => pointer,
    point(at) {
      pointer = at;
    },
    on: (event, listener) => events.on(event, listener),
    async quit() {
      for (const window of [...windows, ...sites]) await window.close();
      events.emit('gone', 'closed');
    },
    async call(window, channel, value, from = {}) {
      const handler = handlers.get(channel);
      if (!handler) throw new Error('Unknown action');
      return handler({ window, mainFrame: true, url: origin, ...from }, value);
    },
    crash() {
      events.emit('gone', 'crashed');
      for (const window of [...windows, ...sites]) void window.close();
    },
  };
  // Tests press the buttons in the question's own window.
  return { ...shell, ask: createQuestions(shell).ask };
}
