// One live website view: its page loads, where its pages may lead, and what it tells of them.
import { Aborted, type ViewEvent, type ViewNavigation, type WebView } from '../../../platform/shell/view.ts';
import { normalizePublicDesktopURL } from '../../shared/addresses/public-challenge-url.ts';
import { assertNever } from '../../shared/assert-never.ts';
import type { Text } from '../../shared/texts/sources.ts';
import type { SiteViewState } from '../../shared/website/site-view.ts';
import { asksFirst } from './page-url-check.ts';
import { isThisMachine, sanitizeSiteURL } from './site-address.ts';

/** A navigation that somebody broke off. */
const ABORTED = -3;
const ENDED = 'Die Webseitenansicht wurde beendet. Bitte erneut laden.';

const REFUSED = {
  program: 'Diese Adresse kann in der Webseitenansicht nicht geöffnet werden.',
  window: 'Neue Fenster gibt es in dieser Ansicht nicht. Über den Pfeil kannst du die Seite im Browser öffnen.',
  download:
    'Dateien lassen sich in dieser Ansicht nicht herunterladen. Über den Pfeil kannst du die Seite im Browser öffnen.',
} satisfies Readonly<Record<string, Text>>;

export interface SitePageParts {
  state(): SiteViewState;
  push(patch?: Partial<SiteViewState>): void;
  layout(): void;
  /** The view is gone, and why. */
  ended(error: string): void;
  nextPageLoad(): number;
  /** Tells the number or name that the browser gives a failure. */
  loadFailed(code: number | string): string;
}

export interface SitePage {
  /** The one that is asked for until it comes, and then its live address. */
  readonly url: string;
  readonly prepared: boolean;
  open(url: string): void;
  mayNavigate(navigation: ViewNavigation): boolean;
  heard(event: ViewEvent): void;
  end(): void;
}

export function createSitePage(view: () => WebView, parts: SitePageParts): SitePage {
  const { push, layout } = parts;
  let requested = '';
  /** Asked for, and not there yet. */
  let pending = '';
  let live = true;
  let prepared = false;
  /** Loads that we began, and those among them that a person asked for. */
  let loadId = 0;
  let pageLoadId = 0;
  let desktopRedirects = 0;
  /** Navigations, whoever began them. */
  let navigationId = 0;
  let navigationURL = '';
  let failedNavigation = -1;
  /** Something was refused: the browser tells that as a load, too. */
  let refused = false;
  let successfulLoad = -1;
  /** What the site asks before it shows a page, and that page. */
  let question = { url: '', page: '' };

  /** Where the reader is. At a question, that is the page behind it. */
  function arrivedAt(): string | undefined {
    const url = sanitizeSiteURL(view().state.url);
    return url === question.url ? question.page : url;
  }

  async function start(url: string, asked = true): Promise<void> {
    const load = ++loadId;
    const isCurrent = () => live && load === loadId;
    requested = pending = url;
    if (asked) {
      desktopRedirects = 0;
      pageLoadId = parts.nextPageLoad();
    }
    layout();
    push({ url, loading: true, error: '', pageLoadId, pageLoadStatus: 'loading' });
    try {
      await view().load(url);
      if (!isCurrent() || parts.state().pageLoadStatus === 'failed') return;
      pending = '';
      const arrived = arrivedAt();
      if (!arrived) throw new Error('Unbestätigte Webseitenadresse.');
      push({ url: arrived, loading: false, ...cleared(), pageLoadStatus: 'ready' });
    } catch (error) {
      if (!isCurrent()) return;
      pending = '';
      const elsewhere = navigationURL !== '' && navigationURL !== url;
      if (error instanceof Aborted || successfulLoad === load || elsewhere) {
        push({ pageLoadId, pageLoadStatus: 'failed' });
      } else {
        const text = parts.state().error || 'Die Webseite konnte nicht geladen werden.';
        push({ loading: false, pageLoadStatus: 'failed', error: text });
      }
    }
  }

  /** Sites send small screens to pages of their own. They are asked once for the other one. */
  function wantsDesktop(url: string, redirect: boolean): boolean {
    const projected = normalizePublicDesktopURL(url);
    const desktop = projected === url ? undefined : sanitizeSiteURL(projected);
    if (!desktop) return false;
    if (!redirect && view().state.url === desktop) push();
    else if (desktopRedirects++ === 0) void start(desktop, false);
    else push({ loading: false, error: 'Diese Webseite hat die angeforderte Desktopansicht nicht bereitgestellt.' });
    return true;
  }

  function refuse(error: Text): void {
    refused = true;
    push({ error });
  }
  /** What was refused while the page came stays to be read. */
  const cleared = () => (refused ? {} : { error: '' });

  function heard(event: ViewEvent): void {
    switch (event.kind) {
      case 'prepared':
        prepared = true;
        layout();
        break;
      case 'starts': {
        const url = sanitizeSiteURL(event.url);
        if (!url) return;
        navigationId++;
        navigationURL = url;
        refused = false;
        push({ loading: true, error: '' });
        break;
      }
      case 'redirected': {
        const [page, next] = [URL.parse(navigationURL), URL.parse(event.url)];
        if (page && next && asksFirst(next, page)) question = { url: next.href, page: page.href };
        navigationURL = sanitizeSiteURL(event.url) ?? navigationURL;
        break;
      }
      case 'loading':
        push({ loading: true, ...cleared() });
        break;
      case 'stopped':
        layout();
        push({ loading: false });
        break;
      case 'parsed':
        layout();
        break;
      case 'loaded':
        if (!sanitizeSiteURL(view().state.url) || failedNavigation === navigationId) return;
        successfulLoad = loadId;
        layout();
        push({ loading: false, ...cleared() });
        break;
      case 'navigated':
        pending = '';
        layout();
        push();
        break;
      case 'changed':
        push();
        break;
      case 'failed': {
        const url = sanitizeSiteURL(event.url);
        if (event.code === ABORTED || (url && navigationURL && url !== navigationURL)) return;
        failedNavigation = navigationId;
        push({ loading: false, error: parts.loadFailed(event.code) });
        break;
      }
      case 'refused':
        refuse(REFUSED[event.what]);
        break;
      case 'crashed':
        layout();
        push({ loading: false, pageLoadStatus: 'failed', error: ENDED });
        break;
      case 'gone':
        parts.ended(event.early ? 'Die Webseitenansicht konnte nicht geöffnet werden.' : ENDED);
        break;
      default:
        assertNever(event);
    }
  }

  return {
    get url() {
      return pending || (arrivedAt() ?? requested);
    },
    get prepared() {
      return prepared;
    },
    open: (url) => void start(url),
    mayNavigate({ url, mainFrame, redirect }) {
      if (mainFrame && wantsDesktop(url, redirect)) return false;
      if (sanitizeSiteURL(url) && !isThisMachine(url)) return true;
      refuse(REFUSED.program);
      return false;
    },
    heard: (event) => void (live && heard(event)),
    end() {
      live = false;
    },
  };
}
