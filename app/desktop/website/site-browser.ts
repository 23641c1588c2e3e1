// The website view of one window: what its page may ask of it, and the state that it hears.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { ViewOptions, WebView } from '../../../platform/shell/view.ts';
import { normalizePublicChallengeURL, normalizePublicDesktopURL } from '../../shared/addresses/public-challenge-url.ts';
import { isRecord } from '../../shared/is-record.ts';
import {
  NO_SITE_VIEW,
  type SiteAction,
  type SiteLayout,
  type SiteViewReply,
  type SiteViewState,
} from '../../shared/website/site-view.ts';
import { allowedResource, sanitizeSiteURL } from './site-address.ts';
import { applyDesktopViewport } from './site-browser-profile.ts';
import { clippedLayout, layoutIn, NO_PLACE } from './site-layout.ts';
import { createSitePage, type SitePage, type SitePageParts } from './site-page.ts';

const ACTIONS: readonly unknown[] = ['open', 'layout', 'reload', 'back', 'forward', 'close'] satisfies SiteAction[];
/** The size of a page that nobody sees yet. */
const UNSEEN = { width: 1280, height: 900 };

const FAILED = 'Die Webseitenansicht konnte nicht geöffnet werden.';

export interface SiteBrowser {
  /** Answers at once: what takes its time is told by the state. */
  handle(command: unknown): SiteViewReply;
  state(): SiteViewState;
  /** Our panes leave some of the website free. */
  isInView(): boolean;
  /** Somebody would lose what they have typed there. */
  isWritten(): Promise<boolean>;
  /** Settles once nothing is left of the view. */
  dispose(): Promise<void>;
}

export interface SiteBrowserParts extends Pick<ViewOptions, 'userAgent' | 'texts'> {
  readonly window: ShellWindow;
  languages(): readonly string[];
  readonly loadFailed: SitePageParts['loadFailed'];
  onState(state: SiteViewState): void;
}

export const isSiteAction = (value: unknown): value is SiteAction => ACTIONS.includes(value);

const refusal = (error: string, native = true): SiteViewReply => ({ ok: false, native, error });

export function createSiteBrowser(parts: SiteBrowserParts): SiteBrowser {
  const { window, onState, userAgent, languages, texts, loadFailed } = parts;
  const closed: SiteViewState = { ...NO_SITE_VIEW, native: true };
  let current: { readonly view: WebView; readonly page: SitePage; desktopMode: boolean } | undefined;
  let state = closed;
  let place: SiteLayout = NO_PLACE;
  let lastPageLoad = 0;
  let lastLayout = 0;
  let disposed = false;
  let ending = Promise.resolve();

  function push(patch: Partial<SiteViewState> = {}): void {
    if (current) {
      const { title, canGoBack, canGoForward } = current.view.state;
      state = {
        ...state,
        open: true,
        url: normalizePublicChallengeURL(current.page.url),
        title: title.replace(/[\u0000-\u001f\u007f]/g, ' ').slice(0, 512),
        canGoBack,
        canGoForward,
        desktopMode: current.desktopMode,
      };
    }
    if (patch.url !== undefined) patch = { ...patch, url: normalizePublicChallengeURL(patch.url) };
    // A link belongs to the error that tells of it.
    const link = patch.error === undefined ? state.link : undefined;
    state = { ...state, link, ...patch, occluded: place.occluded };
    onState({ ...state });
  }

  const hide = () => current?.view.place({ clip: undefined, page: { x: 0, y: 0, ...UNSEEN }, still: true });

  async function layout(): Promise<void> {
    const own = ++lastLayout;
    const entry = current;
    if (!entry || window.closed) return;
    const [content, zoom] = await Promise.all([window.content(), window.zoom().catch(() => 1)]);
    if (own !== lastLayout || entry !== current) return;
    const { bounds, cover, splitRatio, splitGap, pageZoom, occluded } = place;
    const { container, page, visible } = clippedLayout(bounds, content, cover, zoom, splitRatio, splitGap);
    const away = !window.visible || window.bounds.state === 'minimised';
    // A view without a page isn't shown, so that our own words stand there, and not the browser's or the page before.
    const clip = visible && !entry.view.state.empty ? container : undefined;
    entry.view.place({ clip, page, still: occluded || away });
    if (!entry.page.prepared) return;
    const fits = await applyDesktopViewport(entry.view, visible ? page : UNSEEN, zoom * pageZoom);
    const desktopMode = fits && userAgent !== undefined;
    if (entry !== current || entry.desktopMode === desktopMode) return;
    entry.desktopMode = desktopMode;
    push();
  }
  const layOut = () => void layout().catch(hide);

  function create(): SitePage {
    const page = createSitePage(() => view, {
      state: () => state,
      push,
      layout: layOut,
      ended: close,
      nextPageLoad: () => ++lastPageLoad,
      loadFailed,
    });
    const { mayNavigate } = page;
    const view = window.view({ userAgent, languages: languages(), texts, mayNavigate, mayLoad: allowedResource });
    current = { view, page, desktopMode: false };
    view.on(page.heard);
    return page;
  }

  function close(error = ''): void {
    const entry = current;
    if (!entry) return;
    current = undefined;
    entry.page.end();
    ending = entry.view.close().catch(() => {});
    state = closed;
    push({ error });
  }

  function run(action: SiteAction, url: string): void {
    if (action === 'close') close();
    else if (action === 'open') (current?.page ?? create()).open(url);
    else if (current) {
      layOut();
      if (action === 'layout') push();
      else current.view[action]();
    }
  }

  const offs = [
    ...(['resized', 'moved', 'minimised', 'maximised', 'restored', 'focus', 'blur'] as const).map((event) =>
      window.on(event, layOut),
    ),
    ...(['crashed', 'navigated'] as const).map((event) => window.on(event, () => close())),
    window.on('closed', () => void dispose()),
  ];
  function dispose(): Promise<void> {
    disposed = true;
    for (const off of offs.splice(0)) off();
    close();
    return ending;
  }

  return {
    state: () => ({ ...state }),
    isInView: () => current !== undefined && place.cover !== 'both',
    // A page that asks its reader something stands still, and can't tell what they have typed: it may be a whole form.
    isWritten: async () => state.asks || ((await current?.view.isWritten()) ?? false),
    dispose,
    handle(command) {
      if (disposed || window.closed) return refusal('Die native Webseitenansicht ist hier nicht verfügbar.', false);
      if (!isRecord(command) || !isSiteAction(command.action)) return refusal('Unbekannte Webseitenaktion.');
      const layout = layoutIn(command);
      if (!layout) return refusal('Ungültiger Webseitenbereich.');
      const url = command.action === 'open' ? sanitizeSiteURL(normalizePublicDesktopURL(command.url)) : '';
      if (url === undefined) return refusal('Bitte eine gültige HTTP- oder HTTPS-Adresse ohne Zugangsdaten eingeben.');
      place = { ...place, ...layout };
      try {
        run(command.action, url);
      } catch {
        push({ loading: false, error: FAILED });
        return refusal(FAILED);
      }
      return { ok: true, native: true, state: { ...state } };
    },
  };
}
