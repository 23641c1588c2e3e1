// A web site in a window like the app's own, with a storage of its own: nobody else is signed in there, and it ends with
// the window. Its pages may save files, and open others of the site beside it, which share its storage and close with it.
import { timers } from '../time/timers.ts';
import type { DevTools } from './devtools-pipe.ts';
import { Events } from './events.ts';
import type { FileDialogs } from './file-dialogs.ts';
import type { OpenedWindow } from './next-window.ts';
import type { Off, Screen, WindowOptions } from './shell.ts';
import { type Allowed, holdWebPage, type WebPage } from './web-page.ts';
import { leastSize, WindowPlace } from './window-place.ts';

export interface SiteOptions extends Allowed, Required<Pick<WindowOptions, 'place' | 'minSize'>> {}

export type SiteEvent =
  | 'closed'
  /** A page of the site is there, for the first time or in place of another. */
  | 'navigated'
  /** The file that the page saved is complete, or was given up. */
  | 'saved';

export interface SiteWindow {
  readonly closed: boolean;
  /** Waits until all is loaded. A `form` is posted to the address. Fails when the server answers that it failed. */
  load(url: string, form?: Readonly<Record<string, string>>): Promise<void>;
  focus(): Promise<void>;
  /** Whether its page lets something happen that it may cancel, as an event of this name. */
  agrees(wish: string): Promise<boolean>;
  /** Tells its page something by an event of this name, and gives what it writes into `written`. */
  hand(event: string, told: object): Promise<unknown>;
  /** Saves what is at this address, as if the page had a link to that file. */
  save(url: string): Promise<void>;
  openBeside(): Promise<SiteWindow>;
  /** Links with a new target, `window.open`, addresses that it may not go to: always refused, only reported. */
  onOpenRequest(listener: (url: string) => void): void;
  close(): Promise<void>;
  on(event: SiteEvent, listener: () => void): Off;
}

/** What a new site window shows until its page comes. We know the window by this address, which is like no other. */
const BLANK = 'data:text/html,<title>Tivora</title><meta%20name=color-scheme%20content=dark>';

export interface SiteParts {
  readonly devtools: DevTools;
  readonly headless: boolean;
  readonly dialogs: FileDialogs;
  /** Windows are born one after another. */
  inTurn<Window>(bear: () => Promise<Window>): Promise<Window>;
  bear(url: string, context: string | undefined): Promise<OpenedWindow>;
  screens(session: string): Promise<readonly Screen[]>;
}

const SAVE = (url: string) =>
  `Object.assign(document.createElement('a'), { href: ${JSON.stringify(url)}, download: '' }).click()`;

const ASK = (wish: string) => `dispatchEvent(new Event(${JSON.stringify(wish)}, { cancelable: true }))`;
const HAND = (event: string, told: object) => `(() => {
  const detail = ${JSON.stringify(told)};
  dispatchEvent(new CustomEvent(${JSON.stringify(event)}, { detail }));
  return detail.written;
})()`;
const STATUS = "performance.getEntriesByType('navigation')[0]?.responseStatus";
const SERVER_ERROR = 500;
/** Milliseconds. A page that hangs has no say in whether something may happen. */
const TIMEOUT = 10_000;

export async function openSiteWindow(parts: SiteParts, options: SiteOptions): Promise<SiteWindow> {
  const { devtools, headless, dialogs, inTurn } = parts;
  // With a screen, the browser keeps all private windows apart from the others by itself.
  const context = headless ? (await devtools.send('Target.createBrowserContext')).browserContextId : undefined;
  if (context) await dialogs.saveDownloads?.(devtools, context);
  const site = await inTurn(() => furnish());
  site.on('closed', () => {
    if (context) devtools.send('Target.disposeBrowserContext', { browserContextId: context }).catch(() => {});
  });
  return site;

  async function furnish(): Promise<SiteWindow> {
    const born = await parts.bear(BLANK, context);
    const { target: targetId, session, native } = born;
    const events = new Events<SiteEvent>();
    const beside = new Set<SiteWindow>();
    let opens = (_url: string) => {};
    const page: WebPage = holdWebPage(devtools, born, options, (url) => opens(url));
    const { command, hear } = page;
    page.on('closed', () => {
      for (const other of beside) void other.close();
      events.emit('closed');
    });
    hear('Page.windowOpen', ({ url }) => opens(url));
    hear('Page.frameRequestedNavigation', ({ url, disposition }) => {
      // A click with Ctrl, Shift or the wheel asks for another tab or window.
      if (disposition !== 'currentTab') opens(url);
    });
    hear('Page.frameNavigated', ({ frame }) => {
      if (frame.id === targetId && !frame.unreachableUrl && frame.url !== BLANK) events.emit('navigated');
    });
    hear('Page.downloadProgress', ({ state }) => state !== 'inProgress' && events.emit('saved'));

    const [{ windowId, bounds }, screens] = await Promise.all([
      devtools.send('Browser.getWindowForTarget', { targetId }),
      parts.screens(session),
      native?.hide(),
    ]);
    const minSize = leastSize(options.minSize, screens);
    const place = new WindowPlace(
      { devtools, windowId, born: bounds, minSize, headless, isPressed: () => false },
      () => !page.closed,
      () => {},
    );
    hear('Page.frameResized', () => void place.changed().catch(() => {}));
    await Promise.all([place.setBounds(options.place(screens)), page.begin()]);
    void command('Runtime.runIfWaitingForDebugger').catch(() => {});
    await native?.show();

    return {
      get closed() {
        return page.closed;
      },
      on: (event, listener) => events.on(event, listener),
      onOpenRequest(listener) {
        opens = listener;
      },
      async load(url, form) {
        // An address that is saved as a file leaves the old page in place: then there is no new status to look at.
        let isNew = false;
        const off = events.on('navigated', () => (isNew = true));
        await page.load(url, form).finally(off);
        // The empty page at the beginning is no history: nothing may lead back there.
        await command('Page.resetNavigationHistory');
        if (!isNew) return;
        const { result } = await command('Runtime.evaluate', { expression: STATUS });
        if (result.value >= SERVER_ERROR) throw new Error(`The server answered with ${result.value}`);
      },
      async focus() {
        if (place.state === 'minimised') await place.become(place.returnsTo);
        await devtools.send('Target.activateTarget', { targetId });
      },
      async agrees(wish) {
        const late = Promise.withResolvers<boolean>();
        const stop = timers.after(TIMEOUT, () => late.resolve(true));
        const answer = command('Runtime.evaluate', { expression: ASK(wish) });
        return Promise.race([answer.then(({ result }) => result.value !== false), late.promise]).finally(stop);
      },
      async hand(event, told) {
        const asked = { expression: HAND(event, told), returnByValue: true };
        return (await command('Runtime.evaluate', asked)).result.value;
      },
      async save(url) {
        const { exceptionDetails } = await command('Runtime.evaluate', { expression: SAVE(url), userGesture: true });
        if (exceptionDetails) throw new Error('The page could not save the file');
      },
      async openBeside() {
        const other = await inTurn(furnish);
        beside.add(other);
        other.on('closed', () => beside.delete(other));
        // This window may have closed while the other one opened.
        if (page.closed) await other.close();
        return other;
      },
      async close() {
        // While something is being downloaded, the browser keeps the last of these windows, without a page.
        if (!page.closed) await native?.hide().catch(() => {});
        await page.close();
      },
    };
  }
}
