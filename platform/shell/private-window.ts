// A page of the web in a dialogue of its own, for a short while: nothing of it stays. Where windows can be hidden, it
// shows once the app has looked at it.

import type { ChromiumWindow } from './chromium-window.ts';
import type { DevTools } from './devtools-pipe.ts';
import type { OpenedWindow } from './next-window.ts';
import type { Off } from './shell.ts';
import { type Allowed, holdWebPage } from './web-page.ts';

export interface PrivateOptions extends Allowed {
  readonly width: number;
  readonly height: number;
  /** The page's language, such as "fr". */
  readonly language: string;
  readonly dark: boolean;
}

export interface PrivateWindow {
  /** Waits until all is loaded, and gives the address to which the site's redirects have led. */
  load(url: string): Promise<string>;
  /** Adds styles after the page's own, so that they win. */
  addStyle(css: string): Promise<void>;
  /** Gives the value of an expression that runs in the page. */
  read(expression: string): Promise<unknown>;
  show(): Promise<void>;
  close(): Promise<void>;
  on(event: 'closed' | 'crashed', listener: () => void): Off;
}

/** What a new private window shows until its page comes. We know the window by this address, which is like no other. */
const BLANK = 'data:text/html,<title>Tivora</title><meta%20name=private>';

export interface PrivateParts {
  readonly devtools: DevTools;
  /** Opens the window. `context` is its own storage, which it needs only without a screen. */
  bear(url: string, context: string | undefined): Promise<OpenedWindow>;
  /** The new window opens in the middle of this one, and stays in front of it. Absent without a screen. */
  readonly over: Pick<ChromiumWindow, 'bounds' | 'native'> | undefined;
}

export async function openPrivateWindow(parts: PrivateParts, options: PrivateOptions): Promise<PrivateWindow> {
  const { devtools, over } = parts;
  const context = over ? undefined : (await devtools.send('Target.createBrowserContext')).browserContextId;
  const born = await parts.bear(BLANK, context);
  const { target: targetId, native } = born;
  const { width, height, language } = options;
  const colours = { name: 'prefers-color-scheme', value: options.dark ? 'dark' : 'light' };
  const page = holdWebPage(devtools, born, options);
  const { command } = page;
  page.on('closed', () => {
    if (context) devtools.send('Target.disposeBrowserContext', { browserContextId: context }).catch(() => {});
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
    page.begin(),
    command('Emulation.setUserAgentOverride', { userAgent, acceptLanguage: language }),
    command('Emulation.setEmulatedMedia', { features: [colours] }),
  ]);
  void command('Runtime.runIfWaitingForDebugger').catch(() => {});

  const frame = async () => (await command('Page.getFrameTree')).frameTree.frame;
  async function read(expression: string, contextId?: number): Promise<unknown> {
    const { result } = await command('Runtime.evaluate', {
      expression,
      returnByValue: true,
      ...(contextId ? { contextId } : {}),
    });
    return result.value;
  }
  return {
    on: page.on,
    close: page.close,
    async load(url) {
      await page.load(url);
      const { url: reached, urlFragment = '' } = await frame();
      return reached + urlFragment;
    },
    async addStyle(css) {
      const { executionContextId } = await command('Page.createIsolatedWorld', { frameId: (await frame()).id });
      const add = `const sheet = new CSSStyleSheet(); sheet.replaceSync(${JSON.stringify(css)}); document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]; true`;
      if ((await read(add, executionContextId)) !== true) throw new Error('The page took no style');
    },
    read: (expression) => read(expression),
    async show() {
      await native?.show();
      await devtools.send('Target.activateTarget', { targetId });
    },
  };
}
