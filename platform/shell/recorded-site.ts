// A web site's window without a browser: tests send its pages elsewhere, and read what the app did with it.
import { Events } from './events.ts';
import type { Off } from './shell.ts';
import type { SiteEvent, SiteOptions, SiteWindow } from './site-window.ts';

export class RecordedSiteWindow implements SiteWindow {
  readonly options: SiteOptions;
  readonly #events = new Events<SiteEvent>();
  readonly loaded: (readonly [url: string, form?: Readonly<Record<string, string>>])[] = [];
  readonly saved: string[] = [];
  readonly beside: RecordedSiteWindow[] = [];
  /** What comes of an address; a test may have it fail, or give a file in place of a page. */
  answers: (url: string) => 'page' | 'file' = () => 'page';
  opens: (url: string) => void = () => {};
  /** Wishes that the page cancels: `agrees` gives false for them. */
  objects: readonly string[] = [];
  readonly handed: (readonly [event: string, told: object])[] = [];
  /** What the page writes into `written` when `hand` tells it something. */
  writes: unknown;
  focused = 0;
  closed = false;

  constructor(options: SiteOptions) {
    this.options = options;
  }

  fire(event: SiteEvent): void {
    if (event === 'closed') {
      this.closed = true;
      for (const other of this.beside) void other.close();
    }
    this.#events.emit(event);
  }
  on(event: SiteEvent, listener: () => void): Off {
    return this.#events.on(event, listener);
  }
  onOpenRequest(listener: (url: string) => void): void {
    this.opens = listener;
  }
  async load(url: string, form?: Readonly<Record<string, string>>): Promise<void> {
    this.loaded.push(form ? [url, form] : [url]);
    if (this.answers(url) === 'page') this.fire('navigated');
  }
  async save(url: string): Promise<void> {
    this.saved.push(url);
  }
  async focus(): Promise<void> {
    this.focused++;
  }
  async agrees(wish: string): Promise<boolean> {
    return !this.objects.includes(wish);
  }
  async hand(event: string, told: object): Promise<unknown> {
    this.handed.push([event, told]);
    return this.writes;
  }
  async openBeside(): Promise<RecordedSiteWindow> {
    const other = new RecordedSiteWindow(this.options);
    other.answers = this.answers;
    this.beside.push(other);
    return other;
  }
  async close(): Promise<void> {
    if (!this.closed) this.fire('closed');
  }
}
