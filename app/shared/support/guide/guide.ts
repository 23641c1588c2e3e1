// The user guide, topic by topic.
import { bound } from '../../texts/bound.ts';
import type { Language } from '../../texts/language.ts';
import { ACCOUNT } from './account.ts';
import { BROWSER } from './browser.ts';
import { CHAT } from './chat.ts';
import { LAYERS } from './layers.ts';
import { MEMBERSHIP } from './membership.ts';
import { PEOPLE } from './people.ts';
import type { GuideSection } from './section.ts';
import { START } from './start.ts';
import { UPKEEP } from './upkeep.ts';
import { WORKSPACE } from './workspace.ts';

/** This section has no steps of its own: it leads to all others by the questions that they answer. */
export const QUESTIONS: GuideSection = {
  id: 'fragen',
  de: { title: 'Häufige Fragen', lead: 'Such dir aus, was dich beschäftigt.', questions: [], steps: [] },
  en: { title: 'Frequent questions', lead: 'Pick what is on your mind.', questions: [], steps: [] },
  es: { title: 'Preguntas frecuentes', lead: 'Elige lo que te interesa.', questions: [], steps: [] },
  fr: { title: 'Questions fréquentes', lead: 'Choisis ce qui t’intéresse.', questions: [], steps: [] },
};

const TOPICS = [
  'app',
  'browser',
  'browser-schalter',
  'arbeitsplatz',
  'chat',
  'second-layer',
  'profile',
  'updates',
  QUESTIONS.id,
  'hilfe-9',
  'hilfe-10',
  'neu0190',
];
const WRITTEN = [
  ...START,
  ...BROWSER,
  ...WORKSPACE,
  ...CHAT,
  ...LAYERS,
  ...ACCOUNT,
  ...PEOPLE,
  ...MEMBERSHIP,
  ...UPKEEP,
  QUESTIONS,
];

/** The sections in the order in which one leafs through them: each topic is followed by what belongs to it. */
export const GUIDE: readonly GuideSection[] = TOPICS.flatMap((topic) => [
  ...WRITTEN.filter(({ id }) => id === topic),
  ...WRITTEN.filter(({ under }) => under === topic),
]).map((section) => ({ ...section, fr: JSON.parse(bound(JSON.stringify(section.fr), 'fr')) }));

export const topicOf = ({ id, under }: GuideSection): string => under ?? id;

export const titleOf = (id: string, language: Language): string =>
  GUIDE.find((section) => section.id === id)?.[language].title ?? '';
