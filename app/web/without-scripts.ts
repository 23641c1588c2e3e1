// What a page that its script draws shows where none runs. Nobody has told it what its reader speaks: it says it in all
// languages.
import { LANGUAGES } from '../shared/texts/language.ts';
import { sign } from './markup.ts';
import { sayIn } from './site-document.ts';

export function withoutScripts(): string {
  const words = LANGUAGES.map((language) => {
    const say = sayIn(language);
    return `<p lang="${language}">${say('Diese Seite braucht JavaScript. Erlaube es in deinem Browser, und lade sie neu.')}</p>`;
  });
  return `<noscript class="web-page"><header class="site-head"><a class="home" href="/">${sign('tivora')}<b>Tivora</b></a></header>
<main class="view-state">${words.join('\n')}</main></noscript>`;
}
