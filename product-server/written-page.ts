// Pages that the server writes itself. They need no script.
import { escaped } from '../app/shared/escaped.ts';
import { pageFile } from '../app/shared/site-pages.ts';
import { catalogue } from '../app/shared/texts/catalog.ts';
import { type Language, translate } from '../app/shared/texts/language.ts';
import type { Text } from '../app/shared/texts/sources.ts';
import type { Reply } from './endpoint.ts';

/** The page loads nothing of others, and no scripts but our own files. */
export const GUARDS = {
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

/** A plain page, for what has no files of its own. */
export const page = (head: string, body: string, language: Language = 'de'): Reply => ({
  headers: { ...GUARDS, 'Content-Type': 'text/html; charset=utf-8' },
  body: `<!doctype html><html lang="${language}"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>Tivora</title>${head}${body}</html>`,
});

/** Gives texts ready to stand in a page. */
export const sayIn = (language: Language) => (text: Text) => escaped(translate(text, language, catalogue));

/** A page that looks like the web site. `beside` stands at the right of its head. */
export function sitePage(
  language: Language,
  title: string,
  content: string,
  { beside = '', ...reply }: { readonly beside?: string; readonly status?: number } = {},
): Reply {
  const say = sayIn(language);
  return {
    ...reply,
    headers: { ...GUARDS, 'Content-Type': 'text/html; charset=utf-8' },
    body: `<!doctype html><html lang="${language}"><meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title} · Tivora</title><link rel="icon" href="/icon.png"><link rel="stylesheet" href="/about.css">
<body class="web-page about-page"><header class="site-head"><a class="home" href="/${pageFile('index', language)}"><b>Tivora</b></a>${beside}</header><main id="inhalt"><h1>${title}</h1>${content}</main>
<footer class="site-foot"><span>${say('Tivora · Gespräche zu jeder Seite')}</span><a href="/${pageFile('impressum', language)}">${say('Impressum')}</a><a href="/${pageFile('datenschutz', language)}">${say('Datenschutz')}</a></footer></body></html>`,
  };
}
