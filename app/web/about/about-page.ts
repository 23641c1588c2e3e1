// A page about Tivora as a document: what a part is about at the left, the things themselves at the right.

import { escaped } from '../../shared/escaped.ts';
import { partsOf } from '../../shared/support/guide/words.ts';
import { bound } from '../../shared/texts/bound.ts';
import type { Language } from '../../shared/texts/language.ts';
import { homeHead } from '../home-head.ts';
import { siteDocument } from '../site-document.ts';
import type { AboutPart, AboutRow, AboutWords, InAll } from './about-words.ts';

const STAYS: InAll = { de: 'Bleibt', en: 'Stays', es: 'Se queda', fr: 'Reste' };
const SEEN: InAll = { de: 'Sieht', en: 'Seen by', es: 'Lo ve', fr: 'Vu par' };

export function aboutPage({ page, title, lead, parts }: AboutWords, language: Language): string {
  const say = (text: string) => escaped(bound(text, language));
  const sentence = (text: string) =>
    partsOf(text, language)
      .map(({ text: words, names }) => (names ? `<b>${say(words)}</b>` : say(words)))
      .join('');
  const fact = (name: InAll, value = '') => (value ? `<dt>${name[language]}</dt><dd>${say(value)}</dd>` : '');

  function row(aboutRow: AboutRow): string {
    const { way, browser, known, onlyKnown } = aboutRow;
    const [what, text, stays, seen] = aboutRow[language];
    const facts = fact(STAYS, stays) + fact(SEEN, seen);
    const to = typeof way?.to === 'function' ? way.to(language) : way?.to;
    const markup = `<li${browser ? ` data-browser="${browser}"` : ''}><div><h3>${say(what)}</h3><p>${sentence(text)}</p></div>${
      facts && `<dl>${facts}</dl>`
    }${way ? `<a class="btn ${way.main ? 'main' : 'line'}" href="${to}">${say(way.text[language])}</a>` : ''}</li>`;
    return known
      ? `<!-- ${known.name}? -->${row(known.row)}<!-- else -->${onlyKnown ? '' : markup}<!-- end -->`
      : markup;
  }
  const part = ({ id, title, rows }: AboutPart) =>
    `<section id="${id}" aria-labelledby="${id}-title"><h2 id="${id}-title">${say(title[language])}</h2><ul>${rows.map(row).join('\n')}</ul></section>`;

  return siteDocument({
    page,
    language,
    title: title[language],
    description: lead[language],
    kind: 'about',
    head: page === 'index' ? homeHead(language, title[language], lead[language]) : undefined,
    main: `<h1>${say(title[language])}</h1><p class="lead">${say(lead[language])}</p>
${parts.map(part).join('\n')}`,
  });
}
