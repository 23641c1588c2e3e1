// The pages that people open in their own browsers, from the folder that the build made.
import { lstatSync } from 'node:fs';
import { join } from 'node:path';
import { escaped } from '../app/shared/escaped.ts';
import { CHOSEN, guideFile, INVITED, pageFile } from '../app/shared/site-pages.ts';
import { fill, type Language } from '../app/shared/texts/language.ts';
import { ReadError, readRegularFile } from '../platform/files/read-regular.ts';
import { createSendFile } from './compression.ts';
import type { Reply, Request } from './endpoint.ts';
import { languageAsked } from './language-asked.ts';
import { isOwnPath } from './publishing/file-list.ts';
import { LONGEST, typeOf } from './publishing/page-files.ts';
import type { Site } from './publishing/site.ts';
import { GUARDS, page, sayIn, sitePage } from './written-page.ts';

type PageRequest = Pick<Request, 'method' | 'url' | 'headers'>;

/** Reads each file once for as long as it stays the same: the bytes are the very same then. */
function createReader(): (folder: string, path: string) => Buffer {
  const files = new Map<string, { readonly state: string; readonly bytes: Buffer }>();
  return (folder, path) => {
    const file = join(folder, path);
    const seen = lstatSync(file, { bigint: true, throwIfNoEntry: false });
    const state = `${file} ${seen?.ino} ${seen?.size} ${seen?.mtimeNs} ${seen?.ctimeNs}`;
    const before = files.get(path);
    if (before?.state === state) return before.bytes;
    const bytes = readRegularFile(file, LONGEST);
    files.set(path, { state, bytes });
    return bytes;
  };
}

/** Files of the kinds that pages are made of. */
export function createFolder({ folderFor }: Site, change = (document: Buffer) => document) {
  const sendFile = createSendFile();
  const read = createReader();
  return (
    request: Pick<Request, 'url' | 'headers'>,
    path: string,
    guards: Readonly<Record<string, string>> = GUARDS,
  ) => {
    const type = typeOf(path);
    const own = path.startsWith('/') && isOwnPath(path.slice(1));
    const folder = type && own ? folderFor(path.slice(1), request.url.search) : undefined;
    if (folder === undefined || !type) return undefined;
    try {
      const bytes = read(folder, path);
      const headers = { 'Cache-Control': 'no-cache', ...guards };
      return sendFile(request, { path, bytes: path.endsWith('.html') ? change(bytes) : bytes, type, headers });
    } catch (error) {
      if (!(error instanceof ReadError)) throw error;
      return undefined;
    }
  };
}

/** One page opens in the app whatever these addresses name: it finds that in its own address. */
const LINKS = /^\/(?:app\/?|app\/index\.html|app\/r\/\d+\.\d+\.\d+\/desktop\/ui\/index\.html|public-share\.php)$/;
const OPENER = '/open.html';
const INVITATION = `/${pageFile(INVITED, 'de')}`;

/** What pages say of something that the server knows, and of something that it doesn't: they hold both. */
const EITHER = /<!-- (\w+)\? -->([\s\S]*?)<!-- else -->([\s\S]*?)<!-- end -->/g;

/** What documents load: scripts and style sheets of ours. */
const PARTS = /(<(?:script|link)\b[^>]*? (?:src|href)="\/?)([\w-]+\.(?:js|css))"/g;

/** The values by the names that pages use. Each may know nothing yet. */
export type PageValues = Readonly<Record<string, () => Values | undefined>>;
type Values = Readonly<Record<string, string>>;

export type WebPages = (request: PageRequest) => Reply | undefined | Promise<Reply>;

/** `change` has the last word on each document. */
export function createWebPages(
  site: Site,
  valuesByName: PageValues,
  change = (document: string) => document,
): WebPages {
  function fillIn(bytes: Buffer, values: ReadonlyMap<string, Values | undefined>): Buffer {
    const text = bytes.toString();
    const full = text.replace(EITHER, (_, name: string, told: string, otherwise: string) => {
      const own = values.get(name);
      return own ? fill(told, inEach(own, escaped)) : otherwise;
    });
    const marked = full.replace(PARTS, (all, start: string, file: string) => {
      const mark = site.markOf(file);
      return mark === undefined ? all : `${start}${file}?${mark}"`;
    });
    const changed = change(marked);
    return changed === text ? bytes : Buffer.from(changed);
  }
  interface Filled {
    /** The names of the values that the document tells of. */
    readonly names: readonly string[];
    readonly parts: readonly string[];
    with: string;
    bytes: Buffer;
  }
  const documents = new WeakMap<Buffer, Filled>();
  /** A document is filled in anew only once the server knows something else, or a file that it loads has changed. */
  function filled(bytes: Buffer): Buffer {
    const text = documents.has(bytes) ? '' : bytes.toString();
    const document = documents.get(bytes) ?? {
      names: Array.from(text.matchAll(EITHER), ([, name = '']) => name),
      parts: Array.from(text.matchAll(PARTS), ([, , file = '']) => file),
      with: '',
      bytes,
    };
    documents.set(bytes, document);
    const values = new Map(document.names.map((name) => [name, valuesByName[name]?.()]));
    const now = JSON.stringify([[...values], document.parts.map(site.markOf)]);
    if (document.with !== now) Object.assign(document, { with: now, bytes: fillIn(bytes, values) });
    return document.bytes;
  }
  const send = createFolder(site, filled);
  return (request) => {
    const { method, url, headers } = request;
    // The app looks in this way whether a page is there, before it opens it.
    if (method !== 'GET' && method !== 'HEAD') return undefined;
    const language = languageAsked(headers['accept-language']);
    if (url.pathname === '/') {
      return send(request, `/${pageFile('index', language)}`) ?? bareHome(language);
    }
    const isInvited = url.pathname === INVITATION && !url.searchParams.has(CHOSEN);
    const path = isInvited ? `/${pageFile(INVITED, language)}` : url.pathname;
    const file = send(request, LINKS.test(path) ? OPENER : path);
    return file ?? (headers.accept?.includes('text/html') ? missing(language) : undefined);
  };
}

const inEach = (values: Values, change: (text: string) => string) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, change(value)]));

/** The home page where no pages were built. It exists all the same: anyone who opens its Second Layer is told so. */
const bareHome = (language: Language) => page('', `<a href="/${guideFile(language)}">Tivora</a>`, language);

const missing = (language: Language): Reply => {
  const say = sayIn(language);
  const way = `<a class="btn main" href="/${pageFile('index', language)}">${say('Zur Startseite')}</a>`;
  const words = say('Vielleicht ist sie umgezogen, oder in der Adresse fehlt ein Zeichen.');
  return sitePage(language, say('Diese Seite gibt es nicht.'), `<p class="lead">${words}</p>${way}`, { status: 404 });
};
