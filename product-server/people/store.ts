// All that the server knows of people beyond their accounts.
import type { Consent } from '../conversations/consent.ts';
import type { Ground } from '../endpoint.ts';
import { openPosts, type Posts } from './posts.ts';
import { openProfiles, type Profiles } from './profile-settings.ts';
import { createRelationships, type Relationships } from './relationships.ts';
import { openReleaseMail, type ReleaseMail } from './release-mail.ts';
import { createPeopleRights, type PeopleRights } from './rights.ts';

export interface PeopleStore {
  readonly profiles: Profiles;
  readonly posts: Posts;
  readonly relationships: Relationships;
  readonly rights: PeopleRights;
  readonly releaseMail: ReleaseMail;
  /** Who may write to whom, and invite them, as they chose it. */
  readonly consent: Consent;
}

export function openPeopleStore(
  ground: Pick<Ground, 'database' | 'clock' | 'accounts' | 'blockedPeople'>,
): PeopleStore {
  const profiles = openProfiles(ground);
  const relationships = createRelationships(ground);
  function agrees(from: string, to: string, what: 'messages' | 'groupInvitations'): boolean {
    const account = ground.accounts.find(to);
    const choice = account ? profiles.of(account)[what] : 'nobody';
    return choice === 'everyone' || (choice === 'friends' && relationships.areFriends(from, to));
  }
  return {
    profiles,
    posts: openPosts(ground),
    relationships,
    rights: createPeopleRights(ground, relationships),
    releaseMail: openReleaseMail(ground.database),
    consent: {
      mayWrite: (from, to) => agrees(from, to, 'messages'),
      mayInvite: (from, to) => agrees(from, to, 'groupInvitations'),
    },
  };
}
