// A private window without a browser: tests say what its page is like, and read what the app did with it.
import { Events } from './events.ts';
import type { PrivateOptions, PrivateWindow } from './private-window.ts';
import type { Off } from './shell.ts';

export class RecordedPrivateWindow implements PrivateWindow {
  readonly options: PrivateOptions;
  readonly #events = new Events<'closed' | 'crashed'>();
  /** Gives the address that a load ends at: a test may redirect it. */
  lands: (url: string) => string | Promise<string> = (url) => url;
  /** What `read` gives, whatever the expression. */
  says: unknown = true;
  address = '';
  style = '';
  shown = false;
  closed = false;

  constructor(options: PrivateOptions) {
    this.options = options;
  }

  fire(event: 'closed' | 'crashed'): void {
    if (event === 'closed') this.closed = true;
    this.#events.emit(event);
  }
  on(event: 'closed' | 'crashed', listener: () => void): Off {
    return this.#events.on(event, listener);
  }
  async load(url: string): Promise<string> {
    this.address = url;
    return this.lands(url);
  }
  async addStyle(css: string): Promise<void> {
    this.style += css;
  }
  async read(): Promise<unknown> {
    return this.says;
  }
  async show(): Promise<void> {
    this.shown = true;
  }
  async close(): Promise<void> {
    if (!this.closed) this.fire('closed');
  }
}
