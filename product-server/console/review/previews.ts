// A state of the web pages as its users will have it, before it is published. Nobody has approved it yet, and it comes from
// the console's own address: its scripts could press the console's buttons. So it runs apart.
//
//   /review.php/c/STATE/konto.html          looks at the cookie, and leads on
//   /review.php/c/STATE.WORD/konto.html     has the page, for whoever knows the word
//
// There no page has an origin: it loads all by that word, without a cookie, and reaches nothing but this path. What it asks
// of the server, `trial.ts` answers.
import { existsSync } from 'node:fs';
import { PRODUCT_HOST } from '../../../app/shared/build-settings.ts';
import { CONSOLE_HOSTS, PREVIEWS } from '../../../app/shared/console/served.ts';
import { escaped } from '../../../app/shared/escaped.ts';
import { LONGEST_RECORDING } from '../../../app/shared/support/help.ts';
import { type Endpoint, type Ground, Refused, type Reply, type Request } from '../../endpoint.ts';
import { createExpiringMap } from '../../expiring-map.ts';
import { newId } from '../../new-id.ts';
import { cookieToken } from '../../page-sign-in.ts';
import type { FileList } from '../../publishing/file-list.ts';
import { createWebPages, type WebPages } from '../../web-pages.ts';
import { GUARDS, page } from '../../written-page.ts';
import { openTrial, type ServerParts, type Visitor } from './trial.ts';

const PLACE = new RegExp(`^${PREVIEWS}([a-z0-9-]+)(?:\\.([0-9a-f]{32}))?/(.*)$`);
const HOUR = 3_600_000;

interface Preview {
  readonly state: string;
  /**
   * The sign-in that looks at the preview, with which that ends. An account made in one of its previews is in all of
   * them.
   */
  readonly token: string;
  readonly pages: WebPages;
  readonly visitor: Visitor;
}

/** Lets the page read its files: it has no origin, and sends no cookie. */
const READABLE = { 'Access-Control-Allow-Origin': 'null' };

function guardsAt(host: string, root: string): Readonly<Record<string, string>> {
  const here = `https://${host}${root}`;
  const policy = GUARDS['Content-Security-Policy']
    .replaceAll("'self'", here)
    .replace("frame-ancestors 'none'", `frame-ancestors https://${host}`);
  return {
    ...GUARDS,
    ...READABLE,
    'Content-Security-Policy': `sandbox allow-scripts allow-forms allow-popups; ${policy}`,
  };
}

/** Links of the page that lead to pages of the same state. */
const OWN = new RegExp(`((?:href|src|action)=")(?:https://${PRODUCT_HOST.replaceAll('.', '\\.')})?/(?!/)`, 'g');
const within = (root: string) => (document: string) =>
  document
    .replace(OWN, `$1${root}`)
    .replace('<meta charset="utf-8">', `$&\n<meta name="tivora-preview-base" content="${root}">`);

const listOf = (files: FileList): Reply => {
  const names = Object.keys(files).filter((file) => file.endsWith('.html'));
  const rows = names.map((name) => `<li><a href="${escaped(name)}">${escaped(name)}</a></li>`);
  return page('', `<h1>Seiten dieses Arbeitsstands</h1><ul>${rows.join('')}</ul>`);
};
const messagePage = (status: number, heading: string, text: string): Reply => ({
  ...page('', `<h1>${heading}</h1><p>${text}</p>`),
  status,
});
const AGAIN = 'Öffne die Vorschau im Control Room unter „Entwicklung &amp; Vorschau“ noch einmal.';
const GONE = messagePage(404, 'Diesen Stand gibt es nicht mehr.', AGAIN);
const LATE = messagePage(410, 'Diese Vorschau ist abgelaufen.', AGAIN);
const MISSING = messagePage(404, 'Diese Seite gibt es in diesem Stand nicht.', 'Geh zurück, und wähle eine andere.');

export function openPreviews(ground: Ground, trialParts: ServerParts): Endpoint {
  const { operators, clock, publishing, memberOf } = ground;
  const { pagesOf = (site, change) => createWebPages(site, {}, change) } = ground;
  const previews = createExpiringMap<Preview>(clock, HOUR);
  const trial = openTrial(ground, trialParts);

  /** Gives nothing while the state is built anew, or once nobody keeps it any more. */
  function find(id: string): { readonly files: FileList; readonly folder: string } | undefined {
    const { state, from, isBuilding } = publishing.working.now();
    if (state?.id === id) return isBuilding ? undefined : { files: state.files, folder: from };
    const folder = publishing.states.folderOf(id);
    const files = publishing.states.find(id)?.files;
    return files && existsSync(folder) ? { files, folder } : undefined;
  }

  /**
   * Each opening has a word of its own: if a preview were opened again and again with the same one, it would never end.
   */
  function openPreview(state: string, token: string): string {
    const earlierPreview = previews.find((each) => each.state === state && each.token === token);
    const word = newId();
    const site = { folderFor: () => find(state)?.folder, markOf: () => undefined };
    const pages = pagesOf(site, within(`${PREVIEWS}${state}.${word}/`));
    previews.set(word, { state, token, pages, visitor: earlierPreview?.visitor ?? trial.visitor() });
    return word;
  }

  /** The right to publish is the right to see what comes. */
  function lead(request: Request, state: string, file: string): Reply {
    operators.reader(request, 'admin-control-app-publish');
    if (!find(state)) return GONE;
    const word = openPreview(state, cookieToken(request));
    const Location = `${PREVIEWS}${state}.${word}/${file}${request.url.search}`;
    return { status: 303, headers: { Location, 'Referrer-Policy': 'no-referrer' }, body: '' };
  }

  async function show({ method, url, headers }: Request, { state, pages }: Preview, file: string): Promise<Reply> {
    const found = find(state);
    if (!found) return GONE;
    if (['', 'index.html'].includes(file) && !found.files['index.html']) return listOf(found.files);
    if (file !== '' && !Object.hasOwn(found.files, file)) return MISSING;
    return (await pages({ method, url: new URL(`/${file}`, url), headers })) ?? MISSING;
  }

  async function answer(request: Request, [, state = '', word, file = '']: readonly string[]): Promise<Reply> {
    if (word === undefined) return request.method === 'GET' ? lead(request, state, file) : MISSING;
    const preview = previews.get(word);
    if (preview?.state !== state || !memberOf(preview.token)) return LATE;
    return (await preview.visitor(request, file)) ?? show(request, preview, file);
  }

  function refusal(error: unknown, { accept }: Request['headers']): Reply {
    if (!(error instanceof Refused)) throw error;
    const { status, message } = error;
    if (accept?.includes('text/html')) return messagePage(status, escaped(message), AGAIN);
    return { status, body: { ok: false, error: message } };
  }

  return {
    path: PREVIEWS,
    hosts: CONSOLE_HOSTS,
    limit: LONGEST_RECORDING,
    guestLimit: LONGEST_RECORDING,
    async answer(request) {
      const { host, url, headers } = request;
      const place = PLACE.exec(url.pathname) ?? [];
      const root = place[2] ? `${PREVIEWS}${place[1]}.${place[2]}/` : PREVIEWS;
      const reply = await answer(request, place).catch((error) => refusal(error, headers));
      return { ...reply, headers: { ...reply.headers, ...guardsAt(host, root) }, onlyRead: true };
    },
    close: trial.close,
  };
}
