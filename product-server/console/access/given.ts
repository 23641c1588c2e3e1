// What operators were given beside their role: groups, and personal exceptions.
import type { Role } from '../../../app/shared/console/roles.ts';
import type { Ground } from '../../endpoint.ts';
import { migrate } from '../../migrations.ts';
import type { Grants, Group } from './policy.ts';

export interface GivenRights {
  /** Groups stand in the order in which they were made. */
  groups(): Group[];
  of(account: string, role: Role, groups: readonly Group[]): Grants;
  saveGroup(group: Group): void;
  save(account: string, role: Role, given: Grants): void;
  /**
   * To be called after roles have changed: what was given to a moderator is nothing for an administrator, nor the other
   * way.
   */
  endOutdated(): void;
}

const STEPS = [
  `CREATE TABLE operator_groups (
    number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, name TEXT NOT NULL, mode TEXT NOT NULL, grants TEXT NOT NULL
  );
  CREATE TABLE operator_given (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, role TEXT NOT NULL,
    groups TEXT NOT NULL, overrides TEXT NOT NULL
  ) WITHOUT ROWID;`,
];

export const migrateGivenRights = (database: Ground['database']): void => migrate(database, 'operator-given', STEPS);

const NOTHING: Grants = { groups: [], overrides: {} };

/** The roles' own tables have to be there. */
export function openGivenRights({ database }: Pick<Ground, 'database'>): GivenRights {
  const groups = database.prepare('SELECT id, name, mode, grants FROM operator_groups ORDER BY number');
  const find = database.prepare('SELECT groups, overrides FROM operator_given WHERE account = ? AND role = ?');
  const saveGroup = database.prepare(
    `INSERT INTO operator_groups (id, name, mode, grants) VALUES (?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET name = excluded.name, mode = excluded.mode, grants = excluded.grants`,
  );
  const save = database.prepare('INSERT OR REPLACE INTO operator_given VALUES (?, ?, ?, ?)');
  const endOutdated = database.prepare(
    'DELETE FROM operator_given WHERE role <> (SELECT role FROM account_roles WHERE account = operator_given.account)',
  );
  return {
    groups: () =>
      groups.all().map(({ id, name, mode, grants }) => ({
        id: String(id),
        name: String(name),
        mode: mode as Group['mode'],
        grants: JSON.parse(String(grants)),
      })),
    of(account, role, groups) {
      const row = find.get(account, role);
      if (!row) return NOTHING;
      const ids: string[] = JSON.parse(String(row.groups));
      return { groups: groups.filter(({ id }) => ids.includes(id)), overrides: JSON.parse(String(row.overrides)) };
    },
    saveGroup: ({ id, name, mode, grants }) => void saveGroup.run(id, name, mode, JSON.stringify(grants)),
    save: (account, role, { groups, overrides }) =>
      void save.run(account, role, JSON.stringify(groups.map(({ id }) => id)), JSON.stringify(overrides)),
    endOutdated: () => void endOutdated.run(),
  };
}
