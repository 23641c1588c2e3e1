// The guide's own answer: its steps, and where to read on.

import { guideFile } from '../../app/shared/site-pages.ts';
import { GUIDE, titleOf } from '../../app/shared/support/guide/guide.ts';
import type { GuideSection } from '../../app/shared/support/guide/section.ts';
import { inWords } from '../../app/shared/support/guide/words.ts';
import type { HelpLink, HelpTopic } from '../../app/shared/support/help.ts';
import { inEachLanguage, type Language } from '../../app/shared/texts/language.ts';

const SUGGESTED = ['app', 'browser', 'chat', 'second-layer', 'online-freunde', 'updates'];

export const TOPICS: readonly HelpTopic[] = GUIDE.filter(({ id }) => SUGGESTED.includes(id)).map((section) => ({
  id: section.id,
  title: inEachLanguage((language) => section[language].title),
  question: inEachLanguage((language) => section[language].questions[0] ?? ''),
}));

export function guideText(section: GuideSection, language: Language): string {
  const { lead, steps, notes = [] } = section[language];
  const numbered = steps.map((step, index) => `${index + 1}. ${inWords(step, language)}`);
  return [lead, ...numbered, ...notes.map((note) => inWords(note, language))].join('\n');
}

/** Behind its reader's name the sentence goes on: only a name of its own keeps its capital. */
export const afterName = (text: string): string =>
  text.startsWith('Tivora') ? text : text.replace(/\p{L}/u, (letter) => letter.toLowerCase());

export const linkTo = (id: string, language: Language): HelpLink => ({
  path: `/${guideFile(language)}#${id}`,
  title: titleOf(id, language),
});
