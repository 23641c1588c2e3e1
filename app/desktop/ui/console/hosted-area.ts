// An area in a place that another host of the console gives it, without the shell around it.
//   const drawn = rendererOf('archive', open)(element, kit);   …   drawn.dispose()
import { render } from 'lit-html';
import { live } from '../../../page/live.ts';
import type { ConsolePage } from '../../../shared/console/pages.ts';
import { host } from './host.ts';
import type { Activation, Open, Page } from './page.ts';
import { isEditing } from './shell/editing.ts';

/** What an area needs of its host. Hosts hand over more. */
export interface Kit {
  request(action: string, fields?: object): Promise<never>;
  /** Calls the host, and fails where the host refuses. */
  readonly call?: Page['call'];
  can?(right: string): boolean;
  canSensitive?(right: string): boolean;
  readonly role?: string;
  readonly page?: string;
  readonly offline?: boolean;
  /** What the host has loaded for the page already. */
  readonly data?: unknown;
  navigate?(page: string): void;
  refresh?(force?: boolean): unknown;
  error?(error: unknown): void;
  onPermissionsChanged?(): Promise<void>;
}

export interface ViewController {
  refresh(force?: boolean): Promise<boolean>;
  /** Draws what the host has loaded meanwhile, but not while somebody types or reads a dialogue. */
  update(reply: unknown): boolean;
  dispose(): void;
  readonly activation: Activation | undefined;
}

export type Render = (element: HTMLElement, ...given: readonly unknown[]) => ViewController;

/**
 * Makes the function by which a host draws an area. The host's kit comes last; some hand over what they have loaded
 * before it.
 */
export function rendererOf(key: ConsolePage, open: Open): Render {
  return (element, ...given) => {
    const kit = given.at(-1) as Kit;
    const ended = new AbortController();
    const { signal } = ended;
    let lastReply = given.length > 1 ? given[0] : kit.data;
    let hasReply = lastReply !== undefined;
    let failures = 0;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const redraw = () => {
      if (!signal.aborted && hasReply) render(area.draw(lastReply), element);
    };
    const news = live({
      load: async () => area.load?.(),
      owner: () => element,
      draw(reply) {
        failures = 0;
        hasReply = true;
        lastReply = reply;
        redraw();
      },
      failed(error) {
        failures++;
        area.failed?.(error);
        if (area.failed && hasReply) redraw();
        else page.failed(error);
      },
      signal,
    });
    /** Loads again at the area's own pace, if it has one. All others are asked by their host. */
    function keepPace(): void {
      const wait = area.wait?.(failures) ?? Number.POSITIVE_INFINITY;
      if (signal.aborted || !Number.isFinite(wait)) return;
      timer = setTimeout(async () => {
        if (!document.hidden && element.isConnected) await refresh();
        keepPace();
      }, wait);
    }
    signal.addEventListener('abort', () => clearTimeout(timer));
    const { refresh } = news;
    const page: Page = {
      key,
      signal,
      role: (kit.role ?? 'user') as Page['role'],
      ask: (action, fields) => kit.request(action, fields),
      call: kit.call ?? host.call,
      may: (right) => kit.can?.(right) ?? true,
      maySensitive: (right) => kit.canSensitive?.(right) ?? page.may(right),
      // The host asks for the second factor itself.
      whenOpen: async () => {},
      offline: kit.offline === true,
      mayOpen: () => kit.navigate !== undefined,
      go: (next) => kit.navigate?.(next),
      refresh,
      redraw,
      rightsChanged: async () => kit.onPermissionsChanged?.(),
      failed: kit.error ?? reportError,
      // The host shows by itself what failed.
      trying: () => () => {},
    };
    const area = open(page);
    const isGiven = hasReply;
    if (!isGiven && area.first !== undefined) {
      lastReply = area.first;
      hasReply = true;
    }
    if (hasReply) redraw();
    if (!isGiven) void refresh();
    keepPace();
    return {
      ...area.controls,
      // A host that asks on a timer doesn't wait for the answer before.
      refresh: async (force) => (force || !news.busy) && refresh(),
      update(reply) {
        if (signal.aborted || news.busy || isEditing(element)) return false;
        lastReply = reply;
        hasReply = true;
        redraw();
        return true;
      },
      dispose: () => ended.abort(),
      get activation() {
        return area.activation?.();
      },
    };
  };
}
