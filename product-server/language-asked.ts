import { type Language, languageOf, resolveLanguage } from '../app/shared/texts/language.ts';

/** The first language that we speak among those that the reader's browser or app names. */
export function languageAsked(languages = '', otherwise?: Language): Language {
  const wanted = languages.split(',').map((each) => each.split(';', 1)[0]);
  return resolveLanguage(wanted.find(languageOf), otherwise);
}
