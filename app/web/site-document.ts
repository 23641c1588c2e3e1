// A page of the web site as a document: complete without any script, in one language.

import { escaped } from '../shared/escaped.ts';
import { accountPage, CHOSEN, INVITED, pageAddress, pageFile, type SitePage } from '../shared/site-pages.ts';
import { catalogue } from '../shared/texts/catalog.ts';
import { LANGUAGE_NAMES, LANGUAGES, type Language, translate } from '../shared/texts/language.ts';
import type { Text } from '../shared/texts/sources.ts';
import { sign } from './markup.ts';

export interface SiteDocument {
  readonly page: SitePage;
  readonly language: Language;
  readonly title: string;
  /** A sentence that search engines show. */
  readonly description: string;
  /** Stands in place of both title and description. */
  readonly head?: string | undefined;
  /** The name of its script and its main style sheet, and the class of its body. */
  readonly kind: 'guide' | 'about';
  readonly styles?: readonly string[];
  /** Where the guide begins. */
  readonly guide?: string;
  /** What stands between head and foot. */
  readonly main: string;
}

export const sayIn = (language: Language) => (text: Text) => escaped(translate(text, language, catalogue));

export function siteDocument({ page, language, title, description, kind, main, ...more }: SiteDocument): string {
  const say = sayIn(language);
  const way = (to: SitePage, text: Text, address = pageAddress(to, language)) =>
    `<a href="${address}"${to === page ? ' aria-current="page"' : ''}>${say(text)}</a>`;
  const choice = page === INVITED ? `?${CHOSEN}` : '';
  const tongues = LANGUAGES.map(
    (each) =>
      `<a href="${pageFile(page, each)}${choice}" lang="${each}" hreflang="${each}"${each === language ? ' aria-current="true"' : ''}>${LANGUAGE_NAMES[each]}</a>`,
  );
  return `<!doctype html>
<html lang="${language}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
${more.head ?? `<title>${escaped(title)} · Tivora</title>\n<meta name="description" content="${escaped(description)}">`}
<link rel="icon" href="icon.png">
${[kind, ...(more.styles ?? [])].map((name) => `<link rel="stylesheet" href="${name}.css">`).join('\n')}
<script type="module" src="${kind}.js"></script>
</head>
<body class="web-page ${kind}-page">
<!-- drawings -->
<header class="site-head"><a class="home" href="${pageAddress('index', language)}" aria-label="Tivora">${sign('tivora')}<b>Tivora</b></a>
<nav id="main-menu" aria-label="Tivora">${way('ANLEITUNG', 'Anleitung', more.guide)}${way('downloads', 'Downloads')}<a href="${accountPage(language)}">${say('Konto')}</a></nav>
<nav class="tongues" aria-label="${say('Sprache')}">${tongues.join('')}</nav><div id="display" class="display"></div></header>
<main id="inhalt">${main}</main>
<footer class="site-foot"><span>${say('Tivora · Gespräche zu jeder Seite')}</span>${way('impressum', 'Impressum')}${way('datenschutz', 'Datenschutz')}</footer>
<output id="toast" class="toast" popover="manual"></output>
</body>
</html>
`;
}
