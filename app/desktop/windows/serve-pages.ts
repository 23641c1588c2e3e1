// The windows' pages, from the interface of this run. Nothing outside its folder can be asked for.
import { extname, join } from 'node:path';
import { ReadError, readRegularFile } from '../../../platform/files/read-regular.ts';
import type { AppReply, AppRequest } from '../../../platform/shell/shell.ts';
import { ADMIN_POLICY } from '../../shared/console/served.ts';
import {
  ADMIN_PAGE,
  BUNDLE_LIMITS,
  LAYER_FRAME,
  LAYER_PAGE,
  MAIN_PAGE,
  rendererPath,
} from '../../shared/updates/bundle-rules.ts';
import { firstPaint } from './first-paint.ts';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.txt': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.ico': 'image/x-icon',
  '.webp': 'image/webp',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
};

/** Players that a message may show inside the page. */
const EMBEDS = [
  'https://www.youtube-nocookie.com',
  'https://player.vimeo.com',
  'https://open.spotify.com',
  'https://w.soundcloud.com',
];

/** What others write is shown in Second Layers: their pages may load still less. */
const policy = (mediaOrigin: string, layer: boolean, styles: string) =>
  [
    "default-src 'self'",
    `style-src 'self' ${styles}`,
    `img-src 'self' data: ${mediaOrigin}`,
    `frame-src ${layer ? '' : "'self' "}${EMBEDS.join(' ')}`,
    `media-src https: ${layer ? '' : 'blob: '}${mediaOrigin}`,
    `connect-src 'self' ${mediaOrigin}`,
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');

/** An unlisted feature would ask the user, in words that are the browser's. What they have copied is none of our business. */
const FEATURES =
  'clipboard-read camera display-capture geolocation midi usb serial hid bluetooth payment idle-detection';
const PERMISSIONS = FEATURES.split(' ')
  .map((feature) => `${feature}=()`)
  .join(', ');

/** Voice messages are recorded in the main window: no other window, and no frame, may listen. */
const mayListen = ({ url, mainFrame }: AppRequest) =>
  mainFrame && url.pathname === `/${MAIN_PAGE}` && !url.searchParams.has('surface');

const guards = (request: AppRequest, policy: string) => ({
  'Content-Security-Policy': policy,
  // Films and sounds that people link to lie anywhere.
  'Referrer-Policy': 'no-referrer',
  'Permissions-Policy': `${PERMISSIONS}, microphone=(${mayListen(request) ? 'self' : ''})`,
});

export function createPageServer(
  folder: () => string,
  mediaOrigin: () => string,
  /** The profile's interface preferences, such as the design. */
  look: () => Readonly<Record<string, string>> = () => ({}),
): (request: AppRequest) => AppReply {
  return (request) => {
    const { url, method } = request;
    const path = url.pathname.slice(1);
    const type = TYPES[extname(path)];
    if (method !== 'GET' || !type || !rendererPath(path)) return { status: 404 };
    try {
      const body = readRegularFile(join(folder(), path), BUNDLE_LIMITS.files);
      const headers = { 'Content-Type': type, 'Cache-Control': 'no-cache', 'X-Content-Type-Options': 'nosniff' };
      if (!type.startsWith('text/html')) return { body, headers };
      if (path === ADMIN_PAGE) return { body, headers: { ...headers, ...guards(request, ADMIN_POLICY) } };
      const { document, styles } = firstPaint(body.toString('utf8'), url.searchParams.get('surface'), look());
      const rules = policy(mediaOrigin(), path === LAYER_PAGE || path === LAYER_FRAME, styles);
      return { body: document, headers: { ...headers, ...guards(request, rules) } };
    } catch (error) {
      if (error instanceof ReadError) return { status: 404 };
      throw error;
    }
  };
}
