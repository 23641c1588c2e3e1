// What a profile shows to its readers: the display name, and the fields that are for them.
import { fullName } from '../app/shared/account/full-name.ts';
import type { PersonBadges } from '../app/shared/membership/badges.ts';
import type { Audience, ProfileSettings } from '../app/shared/people/profile.ts';
import { PROFILE_FIELDS } from '../app/shared/people/profile.ts';
import type { Account } from './account/accounts.ts';
import { hasOurName } from './our-name.ts';

/** What everybody may call the account. */
export function displayNameOf(
  { username, profile }: Account,
  { displayNameMode }: ProfileSettings,
  { organization }: PersonBadges,
): string {
  // Members who speak for nobody any more have their own name again.
  if (displayNameMode === 'company') return organization?.name ?? username;
  const realName = fullName(profile);
  return displayNameMode === 'real' && !hasOurName(realName) ? realName : username;
}

/** What these audiences get to read of a profile. */
export function factsFor(
  account: Account,
  settings: ProfileSettings,
  audiences: readonly Audience[],
  marks: PersonBadges,
) {
  const seen = PROFILE_FIELDS.filter(
    (field) => settings.fields[field] !== '' && audiences.includes(settings.visibility[field]),
  );
  return {
    displayName: displayNameOf(account, settings, marks),
    ...Object.fromEntries(seen.map((field) => [field, settings.fields[field]])),
  };
}
