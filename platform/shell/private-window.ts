// A page of the web in a window of its own, for a short while: neither our preload nor our bridge gets in, it loads what
// it is allowed, and nothing of it stays. Where windows can be hidden, it shows once the app has looked at it.

import type { ChromiumWindow } from './chromium-window.ts';
import type { DevTools, Message } from './devtools-pipe.ts';
import { Events } from './events.ts';
import type { Born } from './newcomer.ts';
import type { Off } from './shell.ts';

export interface PageRequest {
  readonly url: string;
  readonly method: string;
  /** As the browser names it: "Document", "Script", "Image" … */
  readonly kind: string;
}

export interface PrivateOptions {
  readonly width: number;
  readonly height: number;
  /** The page's language, such as "fr". */
  readonly language: string;
  readonly dark: boolean;
  /** All else is refused before it leaves the window. */
  allows(request: PageRequest): boolean;
  /** A content security policy beside the page's own: for sockets and workers, of which nobody asks `allows`. */
  readonly policy: string;
}

export interface PrivateWindow {
  /** Gives the address at which it ended, once all is loaded. */
  load(url: string): Promise<string>;
  /** Over the page's own styles. */
  addStyle(css: string): Promise<void>;
  /** A value of the page, by an expression. */
  read(expression: string): Promise<unknown>;
  show(): Promise<void>;
  close(): Promise<void>;
  on(event: 'closed' | 'crashed', listener: () => void): Off;
}

/** What a new one shows until it gets its page; the browser must know it from all others. */
const BLANK = 'data:text/html,<title>Tivora</title><meta%20name=private>';

export interface PrivateParts {
  readonly devtools: DevTools;
  /** With a storage of its own, where the browser doesn't see to that. */
  bear(url: string, context: string | undefined): Promise<Born>;
  /** It opens in the middle of this one, and stays in front of it. Nothing without a screen. */
  readonly over: Pick<ChromiumWindow, 'bounds' | 'native'> | undefined;
}

export async function openPrivateWindow(parts: PrivateParts, options: PrivateOptions): Promise<PrivateWindow> {
  const { devtools, over } = parts;
  const context = over ? undefined : (await devtools.send('Target.createBrowserContext')).browserContextId;
  const born = await parts.bear(BLANK, context);
  const { target: targetId, session, native } = born;
  const { width, height, language } = options;
  const colours = { name: 'prefers-color-scheme', value: options.dark ? 'dark' : 'light' };
  const events = new Events<'closed' | 'crashed'>();
  const page = (method: string, params: Message = {}) => devtools.send(method, params, session);
  let closed = false;

  const ends: Off[] = [];
  const hear = (method: string, react: (params: Message) => void) =>
    ends.push(devtools.on(method, (params, from) => from === session && react(params)));
  const ended = () => {
    if (closed) return;
    closed = true;
    for (const end of ends) end();
    if (context) devtools.send('Target.disposeBrowserContext', { browserContextId: context }).catch(() => {});
    events.emit('closed');
  };
  ends.push(
    devtools.on('Target.targetDestroyed', (gone) => gone.targetId === targetId && ended()),
    devtools.on('Target.targetCrashed', (gone) => gone.targetId === targetId && events.emit('crashed')),
  );
  void devtools.closed.then(ended);
  async function decide({ requestId, request, resourceType, responseStatusCode, responseHeaders }: Message) {
    if (responseStatusCode) {
      // The browser reads a policy only from an answer that is given anew.
      const { body, base64Encoded } = await page('Fetch.getResponseBody', { requestId });
      return page('Fetch.fulfillRequest', {
        requestId,
        responseCode: responseStatusCode,
        responseHeaders: [...responseHeaders, { name: 'Content-Security-Policy', value: options.policy }],
        body: base64Encoded ? body : Buffer.from(body).toString('base64'),
      });
    }
    const { url, method } = request;
    // Any other reason would put an error in the page's place.
    return options.allows({ url, method, kind: resourceType })
      ? page('Fetch.continueRequest', { requestId, interceptResponse: resourceType === 'Document' })
      : page('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  }
  hear('Fetch.requestPaused', (paused) => void decide(paused).catch(() => {}));
  // No page holds its window open, or asks anything in the browser's name.
  hear('Page.javascriptDialogOpening', ({ type }) => {
    page('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => {});
  });

  const place = async () => {
    const { windowId } = await devtools.send('Browser.getWindowForTarget', { targetId });
    const around = over?.bounds.normal;
    const middle = around && {
      left: Math.round(around.x + (around.width - width) / 2),
      top: Math.round(around.y + (around.height - height) / 2),
    };
    await devtools.send('Browser.setWindowBounds', { windowId, bounds: { width, height, ...middle } });
    if (!over) await devtools.send('Browser.setContentsSize', { windowId, width, height });
  };
  const { userAgent } = await devtools.send('Browser.getVersion');
  await Promise.all([
    native?.hide().then(() => over?.native && native.belongTo(over.native)),
    place(),
    page('Page.enable'),
    page('Page.setLifecycleEventsEnabled', { enabled: true }),
    page('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    page('Emulation.setUserAgentOverride', { userAgent, acceptLanguage: language }),
    page('Emulation.setEmulatedMedia', { features: [colours] }),
  ]);
  void page('Runtime.runIfWaitingForDebugger').catch(() => {});

  /** The document that is there completely, and who waits for one. */
  let complete = '';
  let look = () => {};
  hear('Page.lifecycleEvent', ({ name, loaderId, frameId }) => {
    if (name !== 'load' || frameId !== targetId) return;
    complete = loaderId;
    look();
  });
  const loaded = (document: string) =>
    new Promise<void>((done, fail) => {
      look = () => complete === document && done();
      look();
      events.on('closed', () => fail(new Error('The window is closed')));
    });
  const frame = async () => (await page('Page.getFrameTree')).frameTree.frame;
  async function read(expression: string, contextId?: number): Promise<unknown> {
    const { result } = await page('Runtime.evaluate', {
      expression,
      returnByValue: true,
      ...(contextId ? { contextId } : {}),
    });
    return result.value;
  }
  return {
    on: (event, listener) => events.on(event, listener),
    async load(url) {
      const { errorText, loaderId } = await page('Page.navigate', { url });
      if (errorText) throw new Error(`The page could not be loaded: ${errorText}`);
      await loaded(loaderId);
      const { url: reached, urlFragment = '' } = await frame();
      return reached + urlFragment;
    },
    async addStyle(css) {
      const { executionContextId } = await page('Page.createIsolatedWorld', { frameId: (await frame()).id });
      const add = `const sheet = new CSSStyleSheet(); sheet.replaceSync(${JSON.stringify(css)}); document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]; true`;
      if ((await read(add, executionContextId)) !== true) throw new Error('The page took no style');
    },
    read: (expression) => read(expression),
    async show() {
      await native?.show();
      await devtools.send('Target.activateTarget', { targetId });
    },
    async close() {
      if (closed) return;
      const gone = new Promise<void>((done) => events.on('closed', done));
      await devtools.send('Target.closeTarget', { targetId }).catch(() => {});
      await gone;
    },
  };
}
