import { type Language, languageOf, resolveLanguage } from '../app/shared/texts/language.ts';

/** Of the reader's languages, as their browser or the app names them, the first that we speak. */
export function languageAsked(languages = '', otherwise?: Language): Language {
  const wanted = languages.split(',').map((each) => each.split(';', 1)[0]);
  return resolveLanguage(wanted.find(languageOf), otherwise);
}
