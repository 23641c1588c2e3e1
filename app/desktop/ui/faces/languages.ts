// The languages that somebody may say they speak. What is kept is always the German name.
import { locale, t } from '../../../page/texts.ts';

const LANGUAGES: Readonly<Record<string, string>> = {
  Deutsch: 'de',
  Englisch: 'en',
  Französisch: 'fr',
  Spanisch: 'es',
  Italienisch: 'it',
  Portugiesisch: 'pt',
  Niederländisch: 'nl',
  Polnisch: 'pl',
  Ukrainisch: 'uk',
  Russisch: 'ru',
  Türkisch: 'tr',
  Arabisch: 'ar',
  Persisch: 'fa',
  Hebräisch: 'he',
  Hindi: 'hi',
  Chinesisch: 'zh',
  Japanisch: 'ja',
  Koreanisch: 'ko',
  Griechisch: 'el',
  Schwedisch: 'sv',
  Norwegisch: 'no',
  Dänisch: 'da',
  Finnisch: 'fi',
  Tschechisch: 'cs',
  Rumänisch: 'ro',
  Ungarisch: 'hu',
};
const SIGNS = 'Gebärdensprache';

export interface SpokenLanguage {
  readonly value: string;
  readonly label: string;
  readonly chosen: boolean;
}

const namesIn = (stored: string) =>
  stored
    .split(/[,;\n]/)
    .map((part) => part.trim())
    .filter(Boolean);

/** Turns stored names into those of the reader's language. */
function labels(): (value: string) => string {
  const names = new Intl.DisplayNames(locale(), { type: 'language' });
  return (value) => {
    const code = Object.hasOwn(LANGUAGES, value) ? LANGUAGES[value] : undefined;
    if (value === SIGNS) return t('Gebärdensprache');
    return code && locale() !== 'de' ? (names.of(code) ?? value) : value;
  };
}

export const languageNames = (stored: string): string => namesIn(stored).map(labels()).join(', ');

/** The choices include whatever somebody wrote before there was a list. */
export function languageChoices(stored: string): readonly SpokenLanguage[] {
  const chosen = namesIn(stored);
  const labelOf = labels();
  return [...new Set([...Object.keys(LANGUAGES), SIGNS, ...chosen])].map((value) => ({
    value,
    label: labelOf(value),
    chosen: chosen.includes(value),
  }));
}
