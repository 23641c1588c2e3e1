// Saves what was changed in a form with personal data, and nothing that another device has changed since it opened.
import { PERSONAL_FIELDS, type PersonalData } from '../../shared/account/account-record.ts';
import { mergeWithAddress } from '../../shared/own-changes.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AskManage } from './asking.ts';

const ADDRESS = PERSONAL_FIELDS.slice(PERSONAL_FIELDS.indexOf('street'));

/**
 * `shown` is what stands in the form before anybody writes. The function that it gives saves, and tells what is stored
 * then.
 */
export function savePersonalChanges(
  ask: AskManage,
  shown: PersonalData,
): (here: PersonalData) => Promise<PersonalData> {
  const merge = mergeWithAddress(shown, ADDRESS, () => {
    throw new UserError(
      'Du hast deine Anschrift inzwischen woanders geändert. Speichere noch einmal, wenn gelten soll, was hier steht.',
    );
  });
  return async (here) => {
    const { profile: now } = await ask('profile-read', {});
    const profile = merge(here, now);
    await ask('profile', { profile });
    return profile;
  };
}
