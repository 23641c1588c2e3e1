// Where the guide stands, in each language: the same names on the web and beside the app.
import type { Language } from '../texts/language.ts';

export const guideFile = (language: Language): string =>
  language === 'de' ? 'ANLEITUNG.html' : `ANLEITUNG.${language}.html`;
