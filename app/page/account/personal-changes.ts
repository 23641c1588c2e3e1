// Saves what was changed in a form with personal data, and nothing that another device has changed since it opened.
import { PERSONAL_FIELDS, type PersonalData } from '../../shared/account/account-record.ts';
import { ownChanges } from '../../shared/own-changes.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AskManage } from './asking.ts';

const ADDRESS = PERSONAL_FIELDS.slice(PERSONAL_FIELDS.indexOf('street'));

/** Half an address from here and half from there would be nobody's. Names can't change. */
const partsOf = (data: PersonalData) => ({
  birthDate: data.birthDate,
  address: JSON.stringify(ADDRESS.map((name) => data[name] ?? '')),
});

/** `shown`: what stands in the form before anybody writes. Gives what is stored then. */
export function savePersonalChanges(
  ask: AskManage,
  shown: PersonalData,
): (here: PersonalData) => Promise<PersonalData> {
  const before = partsOf(shown);
  const versions = [before];
  return async (here) => {
    const { profile: now } = await ask('profile-read', {});
    const { address } = partsOf(now);
    const parts = partsOf(here);
    const changes = ownChanges(parts, versions);
    const isNews = ![parts, ...versions].some((version) => version.address === address);
    if (changes.address && isNews) {
      // Told once: anyone who saves again then has decided.
      versions.push({ ...before, address });
      throw new UserError(
        'Du hast deine Anschrift inzwischen woanders geändert. Speichere noch einmal, wenn gelten soll, was hier steht.',
      );
    }
    versions.push(parts);
    const { birthDate = now.birthDate } = changes;
    const { firstName, lastName } = now;
    const profile = { ...(changes.address ? here : now), firstName, lastName, birthDate };
    await ask('profile', { profile });
    return profile;
  };
}
