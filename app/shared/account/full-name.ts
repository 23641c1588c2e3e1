// First and last name, as their owner puts them together.
import type { PersonalData } from './account-record.ts';

/** Names in Chinese characters or Hangul begin with the family, and have no space. */
const FAMILY_FIRST = /^[\p{Script=Han}\p{Script=Hangul}]+$/u;

export function fullName({ firstName, lastName }: Pick<PersonalData, 'firstName' | 'lastName'>): string {
  const familyFirst = lastName + firstName;
  return FAMILY_FIRST.test(familyFirst) ? familyFirst : `${firstName} ${lastName}`;
}
