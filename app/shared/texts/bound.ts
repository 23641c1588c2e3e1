import type { Language } from './language.ts';

/** What French sets apart from a word or a number stays in its line. */
export const bound = (text: string, language: Language): string =>
  language === 'fr'
    ? text
        .replace(/ ([:;?!»])/g, '\u00a0$1')
        .replaceAll('« ', '«\u00a0')
        // "2 000", and "25 %" also where the number is still to come.
        .replace(/([\d}]) (?=\d{3}(?!\d)|%)/g, '$1\u00a0')
    : text;
