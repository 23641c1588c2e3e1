// The texts that the main process shows itself: menus, dialogs, messages of updates and repair.
import { createRequire } from 'node:module';
import type { Catalogue } from '../../shared/texts/catalog.ts';
import { type Language, languageOf, resolveLanguage, translate } from '../../shared/texts/language.ts';
import type { Text, Values } from '../../shared/texts/sources.ts';

export { type Language, resolveLanguage };

/** Only the first choice counts: somebody with Italian before German reads English. */
export function preferredSystemLanguage(system: { languages(): readonly string[] }): Language {
  try {
    return languageOf(system.languages()[0]) ?? 'en';
  } catch {
    return 'en';
  }
}

export interface Translator {
  <T extends Text>(source: T, ...values: Values<T>): string;
  /** For texts that come from elsewhere, such as a server's message: unknown ones stay as they are. */
  any<T>(source: T, values?: Readonly<Record<string, unknown>>): T | string;
}

const require = createRequire(import.meta.url);
let loadedCatalogue: Catalogue | undefined;

/** Loaded with the first text that isn't shown in German; a build without it shows German. */
function load(): Catalogue {
  if (loadedCatalogue) return loadedCatalogue;
  try {
    loadedCatalogue = (
      require('../../shared/texts/catalog.ts') as typeof import('../../shared/texts/catalog.ts')
    ).catalogue();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'MODULE_NOT_FOUND') throw error;
    loadedCatalogue = {};
  }
  return loadedCatalogue;
}

/** Asks for the language at every text, so that a change applies to the next one. */
export function nativeTranslator(language: () => Language, catalogue: () => Catalogue = load): Translator {
  const any = <T>(source: T, values?: Readonly<Record<string, unknown>>) =>
    typeof source === 'string' ? translate(source, language(), catalogue, values) : source;
  return Object.assign((source: string, values?: Readonly<Record<string, unknown>>) => String(any(source, values)), {
    any,
  });
}
