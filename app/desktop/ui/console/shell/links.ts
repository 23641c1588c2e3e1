// Links to a page of the console change the page, wherever they stand.
import { MAKER_HOST } from '../../../../shared/build-settings.ts';
import { type ConsolePage, isPage, resolvePage } from '../../../../shared/console/pages.ts';

/** The addresses at which the console is served. */
const PATHS = ['/control-room/', '/control-room', '/review.php/control/desktop/ui/admin.html'];
const ORIGIN = `https://${MAKER_HOST}`;

const withoutFragment = ({ origin, pathname, search }: URL | Location) => origin + pathname + search;

/** The page that a link names, if any. */
export function pageOf(link: HTMLAnchorElement, preview: boolean): ConsolePage | undefined {
  const written = link.getAttribute('href') ?? '';
  const named = link.dataset.controlPage ?? (written.startsWith('#') ? written.slice(1) : fragment());
  const page = resolvePage(named);
  return isPage(page) ? page : undefined;

  function fragment(): string {
    const url = URL.parse(written, document.baseURI);
    const isHere = url && withoutFragment(url) === withoutFragment(location);
    const isConsole = url?.origin === ORIGIN && PATHS.includes(url.pathname) && !preview;
    return isHere || isConsole ? (url?.hash.slice(1) ?? '') : '';
  }
}

export function followLinks(go: (page: ConsolePage) => void, preview: () => boolean): void {
  document.addEventListener('click', (event) => {
    if (event.defaultPrevented || event.button !== 0) return;
    if (event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) return;
    const link = (event.target as Element).closest('a');
    if (!link || link.target === '_blank' || link.hasAttribute('download')) return;
    const page = pageOf(link, preview());
    if (!page) return;
    event.preventDefault();
    go(page);
  });
}
