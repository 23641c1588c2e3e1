// The faces of people, and whether they are there.
import type { AvatarRecord, AvatarTarget } from '../../app/shared/layers/layer-contents.ts';
import type { Ground } from '../endpoint.ts';

const FOUND = `SELECT id, username FROM accounts WHERE id IN (SELECT value FROM json_each(?))
  UNION SELECT id, username FROM accounts WHERE username IN (SELECT value FROM json_each(?))`;

export function createAvatars({ search, layers: { presence } }: Pick<Ground, 'search' | 'layers'>) {
  return async (targets: readonly AvatarTarget[]): Promise<AvatarRecord[]> => {
    const ids = targets.flatMap(({ user }) => user || []);
    const names = targets.flatMap(({ user, username }) => (user ? [] : username || []));
    const rows = await search(FOUND, JSON.stringify(ids), JSON.stringify(names));
    return rows.map((row) => {
      const [id, username] = [String(row.id), String(row.username)];
      const there = presence.of(id);
      return { id, username, displayName: username, avatar: '', ...(there ? { presence: there } : {}) };
    });
  };
}
