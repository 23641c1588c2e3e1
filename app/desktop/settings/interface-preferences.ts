// What the pages may keep with a settings profile: ten keys, each with a text.

import { LANGUAGE_PREFERENCE, LANGUAGES } from '../../shared/texts/language.ts';
import { FIRST_STEPS } from '../../shared/tours/first-steps.ts';
import { consentIn } from '../../shared/usage/usage.ts';

const LONGEST = 65_536;
const USAGE = 'usage-consent';

/** What each key may hold: free text, or only the listed values. */
const KEYS: Readonly<Record<string, readonly string[] | undefined>> = {
  'tivora-frame-v1': undefined,
  'chat-split': undefined,
  'conversation-tabs': undefined,
  'inbox-filter': undefined,
  'layer-layouts': undefined,
  'color-theme': ['light', 'dark'],
  [USAGE]: undefined,
  'admin-inline-controls': undefined,
  [FIRST_STEPS]: undefined,
  [LANGUAGE_PREFERENCE]: LANGUAGES,
};

export function isPreference(key: unknown, value: unknown): value is string {
  if (typeof key !== 'string' || !Object.hasOwn(KEYS, key)) return false;
  return typeof value === 'string' && value.length <= LONGEST && (KEYS[key]?.includes(value) ?? true);
}

/** What a new profile takes over from the last one: the language, the design, and a refusal of the statistics. */
export function takenAlong(preferences: Readonly<Record<string, string>>): Record<string, string> {
  const look = [LANGUAGE_PREFERENCE, 'color-theme'].flatMap((key) => {
    const value = preferences[key];
    return value === undefined ? [] : [[key, value]];
  });
  const refusal = consentIn(preferences[USAGE]).enabled ? {} : { [USAGE]: JSON.stringify({ enabled: false }) };
  return { ...Object.fromEntries(look), ...refusal };
}
