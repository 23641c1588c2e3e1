// The console on the web: the very files that the app shows in its own window. With a ticket, the app opens it as the
// member who is signed in there.
import { join } from 'node:path';
import { MAKER_HOST } from '../../app/shared/build-settings.ts';
import { isPage, resolvePage } from '../../app/shared/console/pages.ts';
import { CONSOLE_HOSTS, CONSOLE_PLACES, REVIEW, SERVED_POLICY } from '../../app/shared/console/served.ts';
import { textOf } from '../actions.ts';
import type { OpenEndpoint, Reply, Request } from '../endpoint.ts';
import { refuseForeignOrigin, signInCookie } from '../page-sign-in.ts';
import { siteAt } from '../publishing/site.ts';
import { createFolder } from '../web-pages.ts';
import { GUARDS, page } from '../written-page.ts';

const FILES = /^(?:admin\.(?:html|css|js)|(?:chunks|assets)\/[^/]+)$/;
const ICON = 'window-icon.png';

const guards = {
  ...GUARDS,
  'Content-Security-Policy': SERVED_POLICY,
  'Permissions-Policy': GUARDS['Permissions-Policy'].replace('microphone=(self)', 'microphone=()'),
};

/** Gives the file's path in the folder of the app's pages. */
function fileAt(pathname: string): string | undefined {
  for (const place of CONSOLE_PLACES) {
    if (pathname === new URL(`../${ICON}`, `https://${MAKER_HOST}${place}`).pathname) return `/${ICON}`;
    const file = pathname === place ? 'admin.html' : pathname.replace(place, '');
    if (pathname.startsWith(place) && FILES.test(file)) return `/ui/${file}`;
  }
  return undefined;
}

/** `pages` is the folder that the build made for the app. */
export function createServedConsole(
  pages: string | undefined,
): (request: Request) => Reply | undefined | Promise<Reply> {
  const send = createFolder(siteAt(pages && join(pages, 'desktop')));
  return (request) => {
    const { method, host, url } = request;
    if (method !== 'GET' || !CONSOLE_HOSTS.includes(host)) return undefined;
    if (url.pathname === REVIEW) {
      return { status: 303, headers: { Location: `${CONSOLE_PLACES[0]}#development` }, body: '' };
    }
    // The page's files are looked for beside it: so its address has to end with a slash.
    if (`${url.pathname}/` === CONSOLE_PLACES[0])
      return { status: 308, headers: { Location: CONSOLE_PLACES[0] }, body: '' };
    const file = fileAt(url.pathname);
    return file === undefined ? undefined : send(request, file, guards);
  };
}

const LATE: Reply = {
  ...page(
    '',
    '<h1>Dieser Zugang gilt nicht mehr.</h1><p>Schließe dieses Fenster, und öffne die Administration in Tivora noch einmal.</p>',
  ),
  status: 410,
};

/** Each ticket counts once, and gives the sign-in of the app that asked for it. */
export const openAccess: OpenEndpoint = ({ operators, settings }) => ({
  path: '/review.php/access',
  hosts: [MAKER_HOST],
  limit: 1000,
  async answer(request) {
    // Nobody gets into a stranger's account by a form that the stranger sent them.
    refuseForeignOrigin(request);
    const form = new URLSearchParams(request.method === 'POST' ? await textOf(request.body) : '');
    const token = operators.tickets.take(form.get('ticket') ?? '');
    if (token === undefined) return LATE;
    const wanted = form.get('page') ?? '';
    const at = isPage(resolvePage(wanted)) ? wanted : 'overview';
    const headers = { ...signInCookie(token, settings), Location: `${CONSOLE_PLACES[0]}#${at}` };
    return { status: 303, headers, body: '', onlyRead: true };
  },
});
