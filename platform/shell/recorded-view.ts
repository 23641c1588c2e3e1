// A website view without a browser: tests tell what happens in it, and read what was asked of it.
import { Events } from './events.ts';
import type { Off } from './shell.ts';
import { NO_PAGE, type ViewEvent, type ViewOptions, type ViewPlace, type Viewport, type WebView } from './view.ts';

export class RecordedView implements WebView {
  readonly options: ViewOptions;
  readonly #events = new Events<'event', ViewEvent>();
  state = NO_PAGE;
  /** The addresses to load, and the names of the other orders, such as `back`. */
  readonly orders: string[] = [];
  shown: ViewPlace | undefined;
  viewport: Viewport | undefined;
  closed = false;
  written = false;
  /** The load that was asked for last. */
  loading = Promise.withResolvers<void>();

  constructor(options: ViewOptions) {
    this.options = options;
  }

  fire(event: ViewEvent): void {
    if (event.kind === 'crashed') this.state = { ...this.state, empty: true };
    this.#events.emit('event', event);
  }
  /** The page at this address comes up and loads to its end. */
  arrive(url: string, title = ''): void {
    this.state = { ...this.state, url, title, empty: false };
    this.fire({ kind: 'navigated' });
    this.fire({ kind: 'loaded' });
    this.loading.resolve();
  }
  on(listener: (event: ViewEvent) => void): Off {
    return this.#events.on('event', listener);
  }
  place(place: ViewPlace): void {
    this.shown = place;
  }
  async emulate(viewport: Viewport): Promise<boolean> {
    this.viewport = viewport;
    return true;
  }
  load(url: string): Promise<void> {
    this.orders.push(url);
    this.loading = Promise.withResolvers();
    return this.loading.promise;
  }
  back(): void {
    this.orders.push('back');
  }
  forward(): void {
    this.orders.push('forward');
  }
  reload(): void {
    this.orders.push('reload');
  }
  async isWritten(): Promise<boolean> {
    return this.written;
  }
  async close(): Promise<void> {
    this.closed = true;
  }
}
