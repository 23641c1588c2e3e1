// The user guide as a document: a page for each language, complete without any script, for it is also read from the disk.
// One section shows at a time, the one that the address names.

import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { GUIDE, QUESTIONS, topicOf } from '../../shared/support/guide/guide.ts';
import type { GuideSection } from '../../shared/support/guide/section.ts';
import { partsOf } from '../../shared/support/guide/words.ts';
import { guideFile } from '../../shared/support/guide-file.ts';
import { catalogue } from '../../shared/texts/catalog.ts';
import { LANGUAGE_NAMES, LANGUAGES, type Language, translate } from '../../shared/texts/language.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { figureFor } from './figures.ts';
import { escaped, sign } from './markup.ts';

const site = (page: string) => `https://${PRODUCT_HOST}/${page}`;

const sentence = (text: string, language: Language) =>
  partsOf(text, language)
    .map(({ text: words, names }) => (names ? `<b>${escaped(words)}</b>` : escaped(words)))
    .join('');

/** Its topic, and what else belongs there. */
const relatives = (section: GuideSection) =>
  GUIDE.filter((other) => other !== section && topicOf(other) === topicOf(section));

export function guidePage(language: Language): string {
  const say = (text: Text) => escaped(translate(text, language, catalogue));
  const link = ({ id, ...words }: GuideSection, text = escaped(words[language].title)) =>
    `<a href="#${id}">${text}</a>`;

  const step = (section: GuideSection, text: string, index: number) => {
    const figure = figureFor(section.id, index, text, language);
    return `<li><p>${sentence(text, language)}</p>${figure ? `<figure inert aria-hidden="true">${figure}</figure>` : ''}</li>`;
  };
  const leaf = (section: GuideSection | undefined, way: 'back' | 'forward') => {
    if (!section) return '<span></span>';
    const title = escaped(section[language].title);
    return link(section, way === 'back' ? `${sign('back', 's')}${title}` : `${title}${sign('forward', 's')}`);
  };
  const all = () =>
    GUIDE.flatMap((section) => {
      const [question] = section[language].questions;
      return question ? [`<li>${link(section, escaped(question))}</li>`] : [];
    }).join('');

  function article(section: GuideSection, index: number): string {
    const { title, lead, steps, notes = [] } = section[language];
    const more = relatives(section);
    return `<article id="${section.id}" data-topic="${topicOf(section)}" aria-labelledby="${section.id}-title"><h1 id="${section.id}-title">${escaped(title)}</h1><p class="lead">${escaped(lead)}</p>
${section.id === QUESTIONS.id ? `<ul class="all">${all()}</ul>` : `<ol>${steps.map((text, at) => step(section, text, at)).join('')}</ol>`}
${notes.map((note) => `<p class="aside">${sign('mark')}<span>${sentence(note, language)}</span></p>`).join('')}
${more.length ? `<section class="more"><h2>${say('Mehr dazu')}</h2><ul>${more.map((each) => `<li>${link(each)}</li>`).join('')}</ul></section>` : ''}
<nav class="on" aria-label="${say('Weiterblättern')}">${leaf(GUIDE[index - 1], 'back')}${leaf(GUIDE[index + 1], 'forward')}</nav></article>`;
  }

  const tongues = LANGUAGES.map(
    (each) =>
      `<a href="${guideFile(each)}" lang="${each}" hreflang="${each}"${each === language ? ' aria-current="true"' : ''}>${LANGUAGE_NAMES[each]}</a>`,
  );
  return `<!doctype html>
<html lang="${language}" data-theme="light">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${say('Anleitung')} · Tivora</title>
<link rel="icon" href="icon.png">
<link rel="stylesheet" href="guide.css">
<link rel="stylesheet" href="guide-topics.css">
<script type="module" src="guide.js"></script>
</head>
<body class="web-page guide-page">
<!-- drawings -->
<header class="site-head"><a class="home" href="${site('')}" aria-label="Tivora">${sign('tivora')}<b>Tivora</b></a>
<nav id="main-menu" aria-label="Tivora"><a href="#${GUIDE[0]?.id}" aria-current="page">${say('Anleitung')}</a><a href="${site('konto.html')}">${say('Konto')}</a></nav>
<nav class="tongues" aria-label="${say('Sprache')}">${tongues.join('')}</nav><div id="display" class="display"></div></header>
<main id="inhalt"><nav class="topics" aria-label="${say('Themen')}">${GUIDE.filter(({ under }) => !under)
    .map((topic) => link(topic))
    .join('')}</nav>
${GUIDE.map(article).join('\n')}</main>
<footer class="site-foot"><span>${say('Tivora · Gespräche zu jeder Seite')}</span><a href="${site('impressum.html')}">${say('Impressum')}</a><a href="${site('datenschutz.html')}">${say('Datenschutz')}</a></footer>
<output id="toast" class="toast" popover="manual"></output>
</body>
</html>
`;
}

/** Which topic the shown section belongs to, no script has to tell. */
export function topicStyles(): string {
  const [first] = GUIDE;
  const current = GUIDE.map((section) => `:has(#${section.id}:target) .topics [href="#${topicOf(section)}"]`);
  const usual = `:not(:has(article:target)) .topics [href="#${first?.id}"]`;
  return `${[...current, usual].map((rule) => `.guide-page${rule}`).join(',\n')} {
  background: var(--own);
  color: var(--ink);
  font-weight: 600;
}
`;
}
