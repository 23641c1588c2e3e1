// The Control Room in a window of its own. Before it opens, and each time it is called for again, the server says
// whether whoever is signed in may come in.
import type { Caller, ShellWindow, WindowOptions } from '../../../platform/shell/shell.ts';
import type { Reply } from '../../shared/requests.ts';
import { ADMIN_PAGE } from '../../shared/updates/bundle-rules.ts';
import { createKeyedWindows } from '../windows/keyed-windows.ts';
import { type AdministrationParts, createAdministration } from './administration.ts';

export { adminActions } from '../../shared/console/admin-actions.ts';

export interface AdminWindowParts extends AdministrationParts {
  create(options: WindowOptions): Promise<ShellWindow>;
}

export interface AdminWindow {
  open(): Promise<Reply>;
  /** A call of its page, and of no other: the main frame of this very window. */
  answer(from: Pick<Caller, 'window' | 'mainFrame'>, call: unknown): Promise<unknown>;
  /** The account that it belongs to is leaving. */
  giveUp(): void;
  /** The app ends. */
  destroy(): Promise<void>;
  /** The browser is gone, and the window with it. */
  forget(): void;
}

const OPERATORS = ['owner', 'admin', 'moderator'];
const SIZE = { width: 1540, height: 980 };
const SMALLEST = { width: 600, height: 480 };

export function createAdminWindow(parts: AdminWindowParts): AdminWindow {
  const administration = createAdministration(parts);
  const windows = createKeyedWindows<'admin'>({
    create: parts.create,
    pathOf: () => `/${ADMIN_PAGE}`,
    size: SIZE,
    smallest: SMALLEST,
    // It always opens as large as it gets.
    bounds: () => ({}),
    onNewBounds() {},
    onClosed() {},
    onFocus() {},
    onCreated() {},
  });
  const { giveUp, destroy, forget } = windows;
  return {
    giveUp,
    destroy,
    forget,
    async open() {
      const status = await parts.request({ action: 'admin-status' });
      if (!status.ok) return status;
      if (!OPERATORS.includes(String(status.role))) {
        return { ok: false, error: 'Diese Verwaltung ist für Administratoren reserviert.' };
      }
      await windows.open('admin');
      return { ok: true };
    },
    async answer({ window, mainFrame }, call) {
      if (!mainFrame || windows.key(window) === undefined) throw new Error('Untrusted administration caller');
      return administration(call);
    },
  };
}
