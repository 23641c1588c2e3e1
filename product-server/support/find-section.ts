// Finds the section of the guide that answers a question. People ask in whole sentences, and bend their words: what
// counts is how much of a question's rare words a section knows, however they end.

import { remember } from '../../app/shared/remember.ts';
import { GUIDE, QUESTIONS } from '../../app/shared/support/guide/guide.ts';
import type { GuideSection, GuideWords } from '../../app/shared/support/guide/section.ts';
import { inWords } from '../../app/shared/support/guide/words.ts';
import type { Language } from '../../app/shared/texts/language.ts';
import { plainWords } from './plain-words.ts';

interface Indexed {
  readonly section: GuideSection;
  /** Each word stands with how well it tells what the section is about. */
  readonly words: ReadonlyMap<string, number>;
  readonly questions: readonly (readonly string[])[];
}

const WEIGHTS = { title: 1, question: 0.9, lead: 0.6, step: 0.45 } as const;
const UNKNOWN = 2;
/** Below this, a section isn't about what was asked. */
const ENOUGH = 0.5;
const CLEAR = 1;
/** A question with words that the guide doesn't have may well be about something else. */
const CLEARER = 2;

function wordsOf({ title, lead, questions, steps, notes = [] }: GuideWords, language: Language) {
  const words = new Map<string, number>();
  const add = (text: string, weight: number) => {
    for (const word of plainWords(inWords(text, language), language))
      words.set(word, Math.max(weight, words.get(word) ?? 0));
  };
  add(title, WEIGHTS.title);
  for (const question of questions) add(question, WEIGHTS.question);
  add(lead, WEIGHTS.lead);
  for (const step of [...steps, ...notes]) add(step, WEIGHTS.step);
  return words;
}

/** The index of a language is made when somebody first asks in it. */
const indexOf = remember((language: Language): readonly Indexed[] =>
  GUIDE.filter((section) => section.id !== QUESTIONS.id).map((section) => ({
    section,
    words: wordsOf(section[language], language),
    questions: [section[language].title, ...section[language].questions].map((text) => plainWords(text, language)),
  })),
);

/** How alike two words are: the same, bent otherwise, or one within the other, as German likes to build them. */
function likeness(a: string, b: string): number {
  if (a === b) return 1;
  const [short, long] = a.length < b.length ? [a, b] : [b, a];
  if (short.length < 4) return 0;
  let same = 0;
  while (same < short.length && short[same] === long[same]) same++;
  if (same >= 4 && same >= short.length - 2 && long.length - same <= 4) return 0.9;
  if (short.length >= 5 && (long.startsWith(short) || long.endsWith(short))) return 0.7;
  return 0;
}

function best(word: string, words: ReadonlyMap<string, number>): number {
  let found = words.get(word) ?? 0;
  for (const [known, weight] of words) if (weight > found) found = Math.max(found, weight * likeness(word, known));
  return found;
}

/** Gives the share of a question's weight that another question has, and the other way round. */
function overlap(questionWeights: ReadonlyMap<string, number>, guideWords: readonly string[]): number {
  if (guideWords.length === 0) return 0;
  let [shared, all] = [0, 0];
  for (const [word, weight] of questionWeights) {
    all += weight;
    shared += weight * Math.max(...guideWords.map((other) => likeness(word, other)));
  }
  const back = guideWords.filter((other) =>
    [...questionWeights.keys()].some((word) => likeness(word, other) > 0),
  ).length;
  return all ? (shared / all) * Math.sqrt(back / guideWords.length) : 0;
}

export interface SectionMatch {
  readonly section: GuideSection;
  readonly score: number;
}

/** The best section comes first; there is none when the guide has nothing about the question. */
export function findSections(question: string, language: Language): readonly SectionMatch[] {
  const index = indexOf(language);
  const words = [...new Set(plainWords(question, language))];
  /** How much each word tells: rare words tell the most. A word that the guide doesn't have may be anything. */
  const wordWeights = new Map(
    words.map((word) => {
      const having = index.filter((each) => best(word, each.words) > 0).length;
      return [word, having ? Math.log((index.length + 1) / having) : UNKNOWN] as const;
    }),
  );
  const clear = words.some((word) => !index.some((each) => best(word, each.words) > 0)) ? CLEARER : CLEAR;
  const totalWeight = [...wordWeights.values()].reduce((sum, weight) => sum + weight, 0);
  return index
    .map(({ section, words: known, questions }) => {
      let held = 0;
      for (const [word, weight] of wordWeights) held += weight * best(word, known);
      const closest = Math.max(...questions.map((each) => overlap(wordWeights, each)));
      return { section, score: totalWeight ? held / totalWeight + closest : 0, held };
    })
    .filter(({ score, held }) => score >= ENOUGH && held >= clear)
    .sort((a, b) => b.score - a.score);
}
