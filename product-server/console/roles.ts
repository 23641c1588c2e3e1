// Who runs the service, and what each of them may do. Roles come from the console, and from the server's start: there
// alone owners are made, and any other role holds until the console gives that account one.

import { isDeepStrictEqual } from 'node:util';
import { NAMED_RIGHTS, type Right } from '../../app/shared/console/rights.ts';
import { isAtLeast, ROLES, type Role } from '../../app/shared/console/roles.ts';
import { SERVER_ACTIONS } from '../../app/shared/server-actions.ts';
import type { Ground } from '../endpoint.ts';
import { allOrNone, growTables } from '../tables.ts';

type Rows = typeof SERVER_ACTIONS;
export type RightName =
  | { [Name in keyof Rows]: Rows[Name] extends { readonly for: 'operator' } ? Name : never }[keyof Rows]
  | keyof typeof NAMED_RIGHTS;

export const RIGHTS = {
  ...Object.fromEntries(Object.entries(SERVER_ACTIONS).filter(([, row]) => row.for === 'operator')),
  ...NAMED_RIGHTS,
} as Readonly<Record<RightName, Right>>;

export interface Rights {
  readonly role: Role;
  readonly effective: Readonly<Record<RightName, boolean>>;
}

export interface Roles {
  /** What the member may do at this moment. Whoever decides about it asks here. */
  rightsOf(member: { readonly id: string }): Rights;
  /** The role comes from the console, and not from the server's start. */
  isGiven(member: { readonly id: string }): boolean;
  give(account: string, role: Exclude<Role, 'owner'>): void;
  /** 64 digits: others after each change that may concern somebody's rights. */
  revision(): string;
}

const STEPS = [
  `CREATE TABLE operator_roles (
    account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, role TEXT NOT NULL
  ) WITHOUT ROWID;
  -- From the server's start, for that run: also for accounts that begin later.
  CREATE TABLE operator_start_roles (username TEXT PRIMARY KEY COLLATE NOCASE, role TEXT NOT NULL) WITHOUT ROWID;
  CREATE TABLE operator_policy (only INTEGER PRIMARY KEY CHECK (only = 1), revision TEXT NOT NULL);
  INSERT INTO operator_policy VALUES (1, lower(hex(randomblob(32))));
  CREATE VIEW account_roles AS
    SELECT id AS account, iif(start.role = 'owner', 'owner', coalesce(given.role, start.role, 'user')) AS role
    FROM accounts LEFT JOIN operator_roles AS given ON given.account = id
      LEFT JOIN operator_start_roles AS start ON start.username = accounts.username;`,
];

const GIVEN: readonly string[] = ROLES.filter((role) => role !== 'user');

/** From texts such as `Mira=moderator`. */
function rolesIn(given: readonly string[]): Readonly<Record<string, string>> {
  const roles = given.map((text) => {
    const [name = '', role = ''] = text.split('=');
    if (!name || !GIVEN.includes(role)) throw new Error(`Which role? NAME=moderator, admin or owner, not ${text}`);
    return [name.toLowerCase(), role];
  });
  return Object.fromEntries(roles);
}

/** What this server doesn't do at all, nobody may. */
const rightsByRole = (withheld: readonly RightName[]) =>
  Object.fromEntries(
    ROLES.map((role) => {
      const isHis = (name: string, from: Role) => isAtLeast(role, from) && !withheld.some((each) => each === name);
      const effective = Object.entries(RIGHTS).map(([name, { from }]) => [name, isHis(name, from)]);
      return [role, { role, effective: Object.fromEntries(effective) }];
    }),
  ) as Readonly<Record<Role, Rights>>;

export function openRoles(
  { database, accounts, command }: Pick<Ground, 'database' | 'accounts' | 'command'>,
  fromStart: readonly string[] = [],
): Roles {
  const byRole = rightsByRole(command ? [] : ['admin-console']);
  growTables(database, 'operator-roles', STEPS);
  const find = database.prepare('SELECT role FROM account_roles WHERE account = ?');
  const given = database.prepare("SELECT 1 FROM operator_roles WHERE account = ? AND role <> 'user'");
  const give = database.prepare('INSERT OR REPLACE INTO operator_roles VALUES (?, ?)');
  const policy = database.prepare('SELECT revision FROM operator_policy');
  const renew = database.prepare('UPDATE operator_policy SET revision = lower(hex(randomblob(32)))');
  const removeStart = database.prepare('DELETE FROM operator_start_roles');
  const addStart = database.prepare('INSERT OR REPLACE INTO operator_start_roles VALUES (?, ?)');
  const endStart = database.prepare(
    'DELETE FROM operator_start_roles WHERE username = (SELECT username FROM accounts WHERE id = ?)',
  );
  // The name is free from then on, and whoever takes it is somebody else.
  accounts.whenRemoved((id) => void endStart.run(id));

  const start = rolesIn(fromStart);
  const before = database.prepare('SELECT username, role FROM operator_start_roles').all();
  // A full disk keeps no server from starting: it only writes what is new.
  if (!isDeepStrictEqual(Object.fromEntries(before.map(({ username, role }) => [username, role])), start)) {
    allOrNone(database, () => {
      removeStart.run();
      for (const each of Object.entries(start)) addStart.run(...each);
      renew.run();
    });
  }

  const rightsOf: Roles['rightsOf'] = ({ id }) => byRole[(find.get(id)?.role ?? 'user') as Role];
  return {
    rightsOf,
    isGiven: (member) => rightsOf(member).role !== 'owner' && given.get(member.id) !== undefined,
    give(account, role) {
      give.run(account, role);
      renew.run();
    },
    revision: () => String(policy.get()?.revision),
  };
}
