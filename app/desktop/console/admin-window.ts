// The Control Room in a window of its own. Before it opens, and each time it is called for again, the server says
// whether whoever is signed in may come in. Anyone who has to show a second factor first does so in the protected one.
import type { Caller, ShellWindow, WindowOptions } from '../../../platform/shell/shell.ts';
import { REVIEW } from '../../shared/console/served.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import type { Reply } from '../../shared/requests.ts';
import { ADMIN_PAGE } from '../../shared/updates/bundle-rules.ts';
import { createKeyedWindows } from '../windows/keyed-windows.ts';
import { unawaited } from '../windows/unawaited.ts';
import { ownURL } from './admin-downloads.ts';
import { type AdministrationParts, createAdministration } from './administration.ts';
import { createProtectedWindow, type ProtectedWindowParts } from './protected-window.ts';
import { createProtectedWords, hasWords, type ProtectedWordsParts } from './protected-words.ts';

export { adminActions } from '../../shared/console/admin-actions.ts';

export interface AdminWindowParts
  extends Omit<AdministrationParts, 'openProtected'>,
    Omit<ProtectedWindowParts, 'stands' | 'halfWritten'>,
    Omit<ProtectedWordsParts, 'state'> {
  create(options: WindowOptions): Promise<ShellWindow>;
}

export interface AdminWindow {
  open(wanted?: { readonly page?: unknown }): Promise<Reply>;
  /** Answers calls of its page, and of no other: they come from the main frame of this very window. */
  answer(from: Pick<Caller, 'window' | 'mainFrame'>, call: unknown): Promise<unknown>;
  isOpen(): boolean;
  /** Keeps what is half-written there, while its writer is still signed in. */
  saveWords(): Promise<void>;
  /** Closes the window, because its account is leaving. */
  giveUp(): void;
  /** Asked before the app starts anew: whether nothing half-written would be lost. Windows without any close now. */
  mayGo(): Promise<boolean>;
  /** Keeps what is half-written, and closes the windows because the app ends. */
  destroy(): Promise<void>;
  /** The app's browser is gone, and the window with it. */
  forget(): void;
}

/** The address belongs to a page of the protected window. */
const isReview = (address: string) => ownURL(address)?.pathname === REVIEW;

const OPERATORS = ['owner', 'admin', 'moderator'];
const SIZE = { width: 1540, height: 980 };
const SMALLEST = { width: 600, height: 480 };
/** How long a page may take to say whether it can close, in milliseconds. One that says nothing may hold something. */
const TIMEOUT = 10_000;
/** How long somebody who signs out waits for a page's words, in milliseconds: one that hangs must not keep them. */
const SHORT_TIMEOUT = 2000;

export function createAdminWindow(parts: AdminWindowParts): AdminWindow {
  const windows = createKeyedWindows<'admin'>({
    create: parts.create,
    pathOf: () => `/${ADMIN_PAGE}`,
    size: SIZE,
    smallest: SMALLEST,
    // The window always opens as large as it gets.
    bounds: () => ({}),
    onNewBounds() {},
    onClosed() {},
    onFocus() {},
    onCreated: (window) => window.onOpenRequest(openLink),
  });
  const inProtectedWindow = createProtectedWords(parts);
  /** The window that its page may close, unless it holds what somebody has typed. */
  let mayClose: ShellWindow | undefined;
  /** Tells whoever wants it closed that it holds something. */
  let keepOpen = () => {};
  /** Takes what the page tells of half-written words. */
  let tellWords = (_words: unknown) => {};
  function wordsInside(): Promise<unknown> | undefined {
    const window = windows.get('admin');
    if (!window) return undefined;
    const { promise, resolve } = Promise.withResolvers<unknown>();
    tellWords = resolve;
    window.send('save-words', undefined);
    return promise;
  }
  async function saveWords(): Promise<void> {
    const { promise: late, resolve } = Promise.withResolvers<undefined>();
    const cancel = parts.clock.after(SHORT_TIMEOUT, () => resolve(undefined));
    const [own, others] = await Promise.all(
      [wordsInside(), inProtectedWindow.now()].map((words) => Promise.race([words, late]).catch(() => undefined)),
    );
    cancel();
    // A page whose user has signed out there knows nothing of what was kept before.
    const waiting = others === undefined ? parts.words.read() : inProtectedWindow.elsewhere();
    const found = [own, others].filter(hasWords);
    // The newest words come first: they count.
    if (own !== undefined || others !== undefined) parts.words.write([...found, ...waiting]);
  }
  /** Keeps what a page held when its user left it. Somebody else may be signed in by then. */
  function keepLeft(value: unknown): void {
    const { written, writer } = fieldsOf(value);
    const isTheirs = writer !== undefined && writer === parts.state().account?.username;
    if (isTheirs && hasWords(written)) parts.words.write([...parts.words.read(), written]);
  }
  /** A sign-in may end while its user signs out: a second one would write when somebody else is here. */
  let saving: Promise<void> | undefined;
  function letClose(): ShellWindow | undefined {
    mayClose = windows.get('admin');
    mayClose?.send('may-close', undefined);
    return mayClose;
  }
  const guarded = createProtectedWindow({ ...parts, stands: letClose, halfWritten: inProtectedWindow }, SIZE, SMALLEST);
  async function openLink(address: string): Promise<void> {
    const { ok } = isReview(address) ? await guarded.open('development') : { ok: false };
    if (!ok) parts.openLink(address);
  }
  const administration = createAdministration({ ...parts, openProtected: guarded.open });
  return {
    isOpen: () => windows.get('admin') !== undefined || guarded.isOpen(),
    saveWords: () => (saving ??= saveWords().finally(() => (saving = undefined))),
    giveUp() {
      unawaited(guarded.close());
      windows.giveUp();
    },
    async mayGo() {
      if (!(await guarded.mayGo())) return false;
      const window = letClose();
      if (!window) return true;
      return new Promise((answer) => {
        keepOpen = () => answer(false);
        const cancel = parts.clock.after(TIMEOUT, keepOpen);
        window.on('closed', () => {
          cancel();
          answer(true);
        });
      });
    },
    async destroy() {
      inProtectedWindow.keep();
      await Promise.all([guarded.close(), windows.destroy()]);
    },
    forget() {
      inProtectedWindow.keep();
      unawaited(guarded.close());
      windows.forget();
    },
    async open(wanted) {
      const status = await parts.request({ action: 'admin-status' });
      if (!status.ok) return status;
      if (!OPERATORS.includes(String(status.role))) {
        return { ok: false, error: 'Diese Verwaltung ist für Administratoren reserviert.' };
      }
      if (isRecord(status.twoFactor) && status.twoFactor.required === true) return guarded.open('security');
      if (wanted?.page === 'development') return status.role === 'owner' ? guarded.open('development') : { ok: false };
      await windows.open('admin');
      return { ok: true };
    },
    async answer({ window, mainFrame }, call) {
      if (mainFrame && isRecord(call) && call.name === 'left') {
        // What a window held when its account left it is kept already.
        return windows.key(window) === undefined ? undefined : keepLeft(call.value);
      }
      if (!mainFrame || windows.key(window) === undefined) throw new Error('Untrusted administration caller');
      if (window === mayClose && isRecord(call)) {
        if (call.name === 'close') return windows.close('admin');
        if (call.name === 'stay') return keepOpen();
      }
      if (isRecord(call) && call.name === 'words') return tellWords(call.value);
      const answer = await administration(call);
      if (!isRecord(call) || call.name !== 'state') return answer;
      // The kept words stand in the page from now on.
      const words = parts.words.read();
      if (words.length === 0) return answer;
      parts.words.write([]);
      inProtectedWindow.handOver(words);
      return { ...(answer as object), words };
    },
  };
}
