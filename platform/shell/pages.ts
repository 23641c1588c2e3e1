// The pages in our windows, and what the browser tells of each: where it goes, when it is there, and when it ends.
import type { ChromiumWindow } from './chromium-window.ts';
import type { DevTools, Message } from './devtools-pipe.ts';
import { NOWHERE } from './launch.ts';
import type { PageLink } from './page-link.ts';
import type { ShellWindow } from './shell.ts';

export interface Page {
  readonly window: ChromiumWindow;
  readonly link: PageLink;
  readonly target: string;
  readonly session: string;
}

export interface Pages {
  add(page: Page): void;
  /** The window whose main frame this is. */
  windowOf(frame: string): ChromiumWindow | undefined;
  windows(): readonly ChromiumWindow[];
  /** Gives the window back if it is one of ours, as the class that the shell knows. */
  ours(window: ShellWindow | undefined): ChromiumWindow | undefined;
  /** Gives the session of any page, for questions about the screen. */
  session(): string | undefined;
  urlOf(frame: string): string;
  /** The browser is gone, and all pages with it. */
  forget(): void;
}

/** Makes an error with the name and the stack that it had in its page. */
const errorIn = ({ text, exception }: Message): Error =>
  Object.assign(new Error(text), { name: exception?.className ?? 'Error', stack: exception?.description ?? text });

/** `binding` is the name by which the pages' own scripts call us. */
export function followPages(devtools: DevTools, binding: string, onError: (error: Error) => void = () => {}): Pages {
  const bySession = new Map<string, Page>();
  const byTarget = new Map<string, Page>();
  const frames = new Map<string, string>();
  const windows = () => Array.from(byTarget.values(), ({ window }) => window);
  const on = (method: string, react: (page: Page, params: Message) => void) =>
    devtools.on(method, (params, session) => {
      const known = bySession.get(session ?? '');
      if (known) react(known, params);
    });

  // This ends what the page was asked, too: whoever hears of that finds its window closed.
  devtools.on('Target.detachedFromTarget', ({ sessionId }) => {
    const known = bySession.get(sessionId);
    if (!known) return;
    bySession.delete(sessionId);
    byTarget.delete(known.target);
    frames.delete(known.target);
    known.link.cleared();
    known.window.emit('closed');
  });
  devtools.on('Target.targetCrashed', ({ targetId }) => byTarget.get(targetId)?.window.emit('crashed'));
  on('Page.windowOpen', ({ window }, { url }) => window.opens(url));
  on('Page.loadEventFired', ({ window, session, target }) => {
    if (!frames.has(target)) return;
    // An app has no page before this one: nothing leads back, not even the mouse's own button.
    void devtools.send('Page.resetNavigationHistory', {}, session).catch(() => {});
    window.emit('ready');
  });
  on('Runtime.exceptionThrown', (_, { exceptionDetails }) => onError(errorIn(exceptionDetails)));
  on('Runtime.executionContextCreated', ({ link }, { context }) => link.created(context));
  on('Runtime.executionContextDestroyed', ({ link }, { executionContextId }) => link.gone(executionContextId));
  on('Runtime.executionContextsCleared', ({ link }) => link.cleared());
  on('Runtime.bindingCalled', ({ link }, { name, payload, executionContextId }) => {
    if (name === binding) link.heard(payload, executionContextId);
  });
  on('Page.frameNavigated', ({ window, target }, { frame }) => {
    // On a slow machine the first window may show that it got nowhere.
    if (frame.unreachableUrl === NOWHERE) return;
    frames.set(frame.id, frame.url);
    if (frame.id !== target) return;
    window.leaving = false;
    window.emit(frame.unreachableUrl ? 'failed' : 'navigated');
  });
  on('Page.frameDetached', (_, { frameId }) => frames.delete(frameId));
  on('Page.frameRequestedNavigation', ({ window }, { url, disposition }) => {
    // A click with Ctrl, Shift or the wheel asks for another tab or window.
    if (disposition !== 'currentTab') window.opens(url);
  });
  // Where a document goes is announced before it is asked whether it may be left; a closed window goes nowhere.
  on('Page.frameStartedNavigating', ({ window, target }, { frameId, navigationType }) => {
    if (frameId === target && !/sameDocument/i.test(navigationType)) window.leaving = true;
  });
  on('Page.frameStoppedLoading', ({ window, target }, { frameId }) => {
    if (frameId === target) window.leaving = false;
  });
  on('Page.javascriptDialogOpening', ({ window, session }, { type }) => {
    const accept = type === 'beforeunload' && window.leaving;
    void devtools.send('Page.handleJavaScriptDialog', { accept }, session).catch(() => {});
    if (type === 'beforeunload' && !accept && window.mayClose()) void window.close();
  });

  return {
    add(page) {
      byTarget.set(page.target, page);
      bySession.set(page.session, page);
    },
    windowOf: (frame) => byTarget.get(frame)?.window,
    windows,
    ours: (window) => windows().find((each) => each === window),
    session: () => bySession.keys().next().value,
    urlOf: (frame) => frames.get(frame) ?? '',
    forget() {
      byTarget.clear();
      bySession.clear();
    },
  };
}
