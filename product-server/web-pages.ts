// The pages that people open in their own browsers, from the folder that the build made. Where one of them isn't built
// yet, a plain page says so.
import { extname, join } from 'node:path';
import { ReadError, readRegularFile } from '../platform/files/read-regular.ts';
import { createSendFile } from './compressed.ts';
import type { Reply, Request } from './endpoint.ts';

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
};
const LIMIT = 8_388_608;

/** Nothing of others, and no scripts but our own files. */
const GUARDS = {
  'Content-Security-Policy': [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'self'",
    "font-src 'self'",
    "img-src 'self' data: blob:",
    "connect-src 'self'",
    "form-action 'self'",
    "base-uri 'none'",
    "frame-ancestors 'none'",
  ].join('; '),
  'Referrer-Policy': 'no-referrer',
  // Browsers ask for what isn't listed, in words of their own.
  'Permissions-Policy':
    'camera=(), microphone=(self), geolocation=(), display-capture=(), midi=(), usb=(), serial=(), hid=(), payment=()',
  'X-Content-Type-Options': 'nosniff',
};

export function createWebPages(folder: string | undefined): (request: Request) => Reply | undefined | Promise<Reply> {
  const sendFile = createSendFile();
  return (request) => {
    const { method, url, headers } = request;
    const type = TYPES[extname(url.pathname)];
    // One folder deep, in plain letters: no path leads anywhere else.
    const own = /^\/(?:[\w-]+\/)?[\w.-]+$/.test(url.pathname) && !url.pathname.includes('..');
    if (method !== 'GET') return undefined;
    if (folder !== undefined && type && own) {
      try {
        const bytes = readRegularFile(join(folder, url.pathname), LIMIT);
        return sendFile(request, { bytes, type, headers: { 'Cache-Control': 'no-cache', ...GUARDS } });
      } catch (error) {
        if (!(error instanceof ReadError)) throw error;
      }
    }
    // Whoever opens the Second Layer of the home page is told whether that exists.
    if (url.pathname === '/') return { ...notBuilt, status: 200 };
    return headers.accept?.includes('text/html') ? notBuilt : undefined;
  };
}

const notBuilt: Reply = {
  status: 404,
  headers: { ...GUARDS, 'Content-Type': 'text/html; charset=utf-8' },
  body: `<!doctype html><html lang="de"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Tivora</title><h1>Diese Seite gibt es noch nicht.</h1><p>Sie entsteht gerade.</p></html>`,
};
