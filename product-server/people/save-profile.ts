// Saves a profile: what members say of themselves, with its pictures.
import type { ProfileChanges } from '../../app/shared/people/profile.ts';
import type { Account } from '../account/accounts.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { inTransaction } from '../migrations.ts';
import { refuseOutdated } from '../refuse-outdated.ts';
import { withChanges } from './profile-settings.ts';

export interface SaveProfile {
  /** Saves all changes of the profile, or none. */
  save(changes: ProfileChanges, member: Member, since?: string): void;
}

export function createSaveProfile({ database, accounts, people, layers, membership }: Ground): SaveProfile {
  return {
    save(changes, member, since) {
      if (changes.displayNameMode === 'company' && !membership.badges.of(member.id).organization) {
        throw new Refused('Du vertrittst gerade keine Institution.', 409);
      }
      const savedSettings = people.profiles.of(accounts.find(member.id) as Account);
      refuseOutdated(since, savedSettings);
      const settings = withChanges(savedSettings, changes);
      const changedPictures = (['avatar', 'cover'] as const).filter((kind) => settings[kind] !== savedSettings[kind]);
      for (const kind of changedPictures) {
        const file = settings[kind] ? layers.files.find(settings[kind]) : undefined;
        const isOwn = file?.owner === member.id && file.profileKind === kind;
        if (settings[kind] && !isOwn) throw new Refused('Dieses Bild ist nicht mehr da. Bitte wähle es neu.', 409);
      }
      inTransaction(database, () => {
        for (const kind of changedPictures) {
          layers.files.show(settings[kind], null);
          layers.files.remove(savedSettings[kind]);
        }
        people.profiles.save(member.id, settings);
      });
      if (changedPictures.length > 0) layers.files.cleanUp().catch(console.error);
    },
  };
}
