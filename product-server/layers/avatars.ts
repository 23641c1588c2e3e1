// The faces of people, and whether they are there.
import type { AvatarRecord, AvatarTarget } from '../../app/shared/layers/layer-contents.ts';
import type { Ground } from '../endpoint.ts';
import { displayNameOf } from '../public-profile.ts';

const FOUND = `SELECT id, username FROM accounts WHERE id IN (SELECT value FROM json_each(?))
  UNION SELECT id, username FROM accounts WHERE username IN (SELECT value FROM json_each(?))`;

export function createAvatars(ground: Ground) {
  const { read, accounts, blockedPeople, people, layers, membership, levels } = ground;
  return async (targets: readonly AvatarTarget[], reader: string | undefined): Promise<AvatarRecord[]> => {
    const ids = targets.flatMap(({ user }) => user || []);
    const names = targets.flatMap(({ user, username }) => (user ? [] : username || []));
    const rows = await read(FOUND, JSON.stringify(ids), JSON.stringify(names));
    return rows.flatMap((row) => {
      const account = accounts.find(String(row.id));
      if (!account) return [];
      const { id, username } = account;
      const settings = people.profiles.of(account);
      const badges = membership.badges.of(id);
      const visiblePresence =
        reader && blockedPeople.between(`u:${reader}`, `u:${id}`) ? undefined : layers.presence.of(id);
      const face = {
        id,
        username,
        displayName: displayNameOf(account, settings, badges),
        avatar: settings.avatar,
        ...badges,
        progress: levels.markOf(id),
      };
      return visiblePresence ? { ...face, presence: visiblePresence } : face;
    });
  };
}
