// What people tell of themselves, in the reader's language: it is stored in German, and days as machines write them.
import { countryLabel } from '../../../page/kit/country-field.ts';
import { locale } from '../../../page/texts.ts';
import type { ProfileFact } from '../../../shared/chat/chat-protocol.ts';
import { timeText } from '../../../shared/formats.ts';
import { languageNames } from './languages.ts';

export function factWords(fact: ProfileFact, value: string): string {
  if (fact === 'country') return countryLabel(value);
  if (fact === 'languages') return languageNames(value);
  const day = fact === 'birthDate' ? Date.parse(value) : Number.NaN;
  return Number.isNaN(day) ? value : timeText(day, 'birthday', locale());
}
