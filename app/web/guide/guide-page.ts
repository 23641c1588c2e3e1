// The user guide. It is also read from the disk.
// One section shows at a time, the one that the address names.

import { escaped } from '../../shared/escaped.ts';
import { GUIDE, QUESTIONS, topicOf } from '../../shared/support/guide/guide.ts';
import type { GuideSection } from '../../shared/support/guide/section.ts';
import { partsOf } from '../../shared/support/guide/words.ts';
import { catalogue } from '../../shared/texts/catalog.ts';
import { type Language, translate } from '../../shared/texts/language.ts';
import { sign } from '../markup.ts';
import { sayIn, siteDocument } from '../site-document.ts';
import { figureFor } from './figures.ts';

const sentence = (text: string, language: Language) =>
  partsOf(text, language)
    .map(({ text: words, names }) => (names ? `<b>${escaped(words)}</b>` : escaped(words)))
    .join('');

/** The section's topic, and what else belongs there. */
const relatives = (section: GuideSection) =>
  GUIDE.filter((other) => other !== section && topicOf(other) === topicOf(section));

export function guidePage(language: Language): string {
  const say = sayIn(language);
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

  const topics = GUIDE.filter(({ under }) => !under).map((topic) => link(topic));
  return siteDocument({
    page: 'ANLEITUNG',
    language,
    title: translate('Anleitung', language, catalogue),
    description: GUIDE[0]?.[language].lead ?? '',
    kind: 'guide',
    styles: ['guide-topics'],
    guide: `#${GUIDE[0]?.id}`,
    main: `<nav class="topics" aria-label="${say('Themen')}">${topics.join('')}</nav>
${GUIDE.map(article).join('\n')}`,
  });
}

/** The styles that mark the topic of the shown section: no script has to tell it. */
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
