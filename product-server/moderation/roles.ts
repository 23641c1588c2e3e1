// Who may tidy up. Nobody can give roles yet: they come with the server's command, and hold for that run.
import type { GivenRole, Role } from '../../app/shared/console/roles.ts';
import type { Member } from '../endpoint.ts';

export type RoleOf = (member: Pick<Member, 'username'>) => Role;

const ROLES: readonly string[] = ['moderator', 'admin', 'owner'] satisfies GivenRole[];

/** From texts such as `Mira=moderator`; also for accounts that register later. */
export function createRoles(given: readonly string[] = []): RoleOf {
  const roles = new Map<string, Role>();
  for (const text of given) {
    const [name = '', role = ''] = text.split('=');
    if (!name || !ROLES.includes(role)) throw new Error(`Which role? NAME=moderator, admin or owner, not ${text}`);
    roles.set(name.toLowerCase(), role as GivenRole);
  }
  return ({ username }) => roles.get(username.toLowerCase()) ?? 'user';
}
