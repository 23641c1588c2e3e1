// What each account tells of itself, and to whom.
import type { ProfileChanges, ProfileField, ProfileSettings } from '../../app/shared/people/profile.ts';
import { PROFILE_FIELDS } from '../../app/shared/people/profile.ts';
import type { Account } from '../account/accounts.ts';
import type { Ground } from '../endpoint.ts';

export interface Profiles {
  of(account: Account): ProfileSettings;
  save(account: string, settings: ProfileSettings): void;
}

const PRIVATE: readonly ProfileField[] = ['firstName', 'lastName', 'birthDate', 'contactEmail'];
const each = <Value>(value: (field: ProfileField) => Value) =>
  Object.fromEntries(PROFILE_FIELDS.map((field) => [field, value(field)])) as Record<ProfileField, Value>;

/** The settings until the account chooses. Its postal address is nobody's business: city and country start empty. */
const startOf = ({ profile }: Account): ProfileSettings => ({
  displayNameMode: 'username',
  fields: { ...each(() => ''), birthDate: profile.birthDate },
  contacts: [],
  visibility: each((field) => (PRIVATE.includes(field) ? 'private' : 'public')),
  avatar: '',
  cover: '',
  friendsVisibility: 'friends',
  friendRequests: 'everyone',
  messages: 'everyone',
  groupInvitations: 'everyone',
});

export const withChanges = (settings: ProfileSettings, changes: ProfileChanges): ProfileSettings => ({
  ...settings,
  ...changes,
  fields: { ...settings.fields, ...changes.fields },
  visibility: { ...settings.visibility, ...changes.visibility },
});

export function openProfiles({ database }: Pick<Ground, 'database'>): Profiles {
  const read = database.prepare('SELECT settings FROM people_profiles WHERE account = ?');
  const write = database.prepare('INSERT OR REPLACE INTO people_profiles VALUES (?, ?)');
  return {
    of(account) {
      const row = read.get(account.id);
      const start = startOf(account);
      // A profile that was saved by an older server may lack what has come since.
      const settings = row ? withChanges(start, JSON.parse(String(row.settings))) : start;
      const { firstName, lastName } = account.profile;
      return { ...settings, fields: { ...settings.fields, firstName, lastName, contactEmail: account.email } };
    },
    save: (account, settings) => void write.run(account, JSON.stringify(settings)),
  };
}
