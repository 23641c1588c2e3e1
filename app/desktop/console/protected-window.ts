// The protected Control Room: the console as its host serves it, in a window of its own. The app gets it in with a ticket,
// each time anew; what the page is and may do there is between it and the server.
import type { SiteOptions, SiteWindow } from '../../../platform/shell/site-window.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';
import { CONSOLE_SIGN_IN, PREVIEWS, type ProtectedPage } from '../../shared/console/served.ts';
import type { Reply } from '../../shared/requests.ts';
import { createSerialQueue } from '../../shared/serial-queue.ts';
import { isLayerId as isTicket } from '../../shared/server-ids.ts';
import { type Size, windowBounds } from '../settings/window-bounds.ts';
import { installAdminDownloads, ownURL } from './admin-downloads.ts';
import type { ProtectedWords } from './protected-words.ts';

export interface ProtectedWindowParts {
  /** The server's ticket for whoever is signed in: no page of the app ever sees it. */
  askAccess(): Promise<Reply<Readonly<Record<string, unknown>>>>;
  openSite(options: SiteOptions): Promise<SiteWindow>;
  /** A link that leads out of it. */
  openLink(address: string): void;
  readonly halfWritten: Pick<ProtectedWords, 'bring' | 'forget'>;
  /** A new window has its first page. */
  stands(): void;
}

export interface ProtectedWindow {
  isOpen(): boolean;
  open(page: ProtectedPage): Promise<Reply>;
  /** Whether nothing half-written would go with its page. */
  mayGo(): Promise<boolean>;
  close(): Promise<void>;
}

const SHOW = 'tivora-admin-show';
const HOST = `https://${MAKER_HOST}`;

export function createProtectedWindow(parts: ProtectedWindowParts, size: Size, minSize: Size): ProtectedWindow {
  let window: SiteWindow | undefined;
  /** A new object after each closing: what was on its way then belongs to the user who was here before. */
  let owner = {};
  const inTurn = createSerialQueue();

  const mayGo = async () => !window || window.agrees('tivora-admin-may-close').catch(() => true);

  async function create(): Promise<SiteWindow> {
    const site = await parts.openSite({
      place: (screens) => windowBounds(undefined, screens, size, minSize),
      minSize,
      allows: ({ url }) => ownURL(url) !== undefined,
      policy: "connect-src 'self'; worker-src 'none'",
      holdsItself: (url) => url.startsWith(HOST + PREVIEWS),
    });
    installAdminDownloads(site, { elsewhere: parts.openLink });
    site.on('closed', () => {
      if (window === site) window = undefined;
    });
    return site;
  }

  async function openAt(page: ProtectedPage): Promise<Reply> {
    const opener = owner;
    if (!(await mayGo())) {
      // The page turns to the other one by itself: loaded anew, it would lose what is written there.
      await window?.hand(SHOW, { page });
      await window?.focus();
      return { ok: true };
    }
    const reply: Readonly<Record<string, unknown>> = await parts.askAccess();
    const { ok, ticket, preview, error } = reply;
    if (!ok || (preview !== true && !isTicket(ticket))) {
      return { ok: false, error: String(error || 'Arbeitsverwaltung ist noch nicht verfügbar.') };
    }
    const existingWindow = window;
    const site = existingWindow ?? (await create());
    if (opener !== owner) {
      await site.close();
      return { ok: false };
    }
    window = site;
    try {
      if (preview === true) await site.load(HOST + CONSOLE_SIGN_IN);
      else await site.load(`${HOST}/review.php/access`, { ticket: String(ticket), page });
      // The words that wait now are somebody else's.
      if (opener !== owner) return { ok: false };
      // The page can't ask for what waits to be written on.
      await parts.halfWritten.bring(site);
      if (existingWindow) await site.focus();
      else parts.stands();
      return { ok: true };
    } catch {
      // Nobody needs a window without a console: the one in which somebody asked for it tells of the failure.
      await site.close();
      return { ok: false, error: 'Der geschützte Control Room konnte nicht geladen werden. Bitte versuche es erneut.' };
    }
  }

  return {
    isOpen: () => window !== undefined,
    // Pages open one after another, or one that is on its way would be lost, and its ticket with it.
    open: (page) => inTurn(() => openAt(page)),
    mayGo,
    async close() {
      owner = {};
      const site = window;
      window = undefined;
      parts.halfWritten.forget();
      await site?.close();
    },
  };
}
