// The guide's sentences as their readers see them.
import { catalogue } from '../../texts/catalog.ts';
import { type Language, translate } from '../../texts/language.ts';

/** A sign before the words, or an arrow after them, is drawn, not read. */
const SIGNS = /^[^\p{L}\p{Nd}¿¡]\s|\s↗$/gu;

/** What a button, a field or a menu entry of the app is called in a language. */
function buttonWords(german: string, language: Language): string {
  if (!Object.hasOwn(catalogue(), german)) throw new Error(`The guide names what the app doesn't have: ${german}`);
  return translate(german, language, catalogue).replace(SIGNS, '');
}

export interface Part {
  readonly text: string;
  /** Something to press or to look for; with the app's own German text, if it is the app's. */
  readonly names?: 'app' | 'browser';
  readonly german?: string;
}

/** A sentence, cut where it names something. */
export const partsOf = (sentence: string, language: Language): readonly Part[] =>
  sentence.split(/(\[[^\]]+\]|\*[^*]+\*)/).flatMap((text): Part[] => {
    const inner = text.slice(1, -1);
    if (text.startsWith('[')) return [{ text: buttonWords(inner, language), names: 'app', german: inner }];
    if (text.startsWith('*')) return [{ text: inner, names: 'browser' }];
    return text ? [{ text }] : [];
  });

/** The sentence as an answer's text: what it names is bold. */
export const inWords = (sentence: string, language: Language): string =>
  partsOf(sentence, language)
    .map(({ text, names }) => (names ? `**${text}**` : text))
    .join('');
