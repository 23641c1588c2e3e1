// Who runs the service, and what each of them may do. Roles come from the console, and from the server's start: there
// alone owners are made, and any other role holds until the console gives that account one.

import { isDeepStrictEqual } from 'node:util';
import { ROLES, type Role } from '../../app/shared/console/roles.ts';
import { WrongWord } from '../command-line.ts';
import type { Ground } from '../endpoint.ts';
import { inTransaction, migrate } from '../migrations.ts';
import { openGivenRights } from './access/given.ts';
import { type Grants, type Group, type Operator, type RightName, type Rights, workOut } from './access/policy.ts';

export interface Person extends Operator {
  readonly id: string;
  readonly username: string;
}

export interface Roles {
  /** What the member may do at this moment. Every decision about it is made here. */
  rightsOf(member: { readonly id: string }): Rights;
  /** Whether the role comes from the console, and not from the server's start. */
  isGiven(member: { readonly id: string }): boolean;
  give(account: string, role: Exclude<Role, 'owner'>): void;
  /** Gives 64 digits, which change with each change that may concern somebody's rights. */
  revision(): string;
  /** Everybody with a role, owners first, with what they were given beside it. */
  all(): Person[];
  groups(): readonly Group[];
  saveGroup(group: Group): void;
  /** Gives somebody rights beside the role that they have now: they end with it. */
  giveBeside(person: Pick<Person, 'id' | 'role'>, given: Grants): void;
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

/** For queries: the accounts that may have a role. They are few, however many people there are. */
export const OPERATORS = `SELECT account FROM operator_roles UNION
  SELECT id FROM operator_start_roles CROSS JOIN accounts ON accounts.username = operator_start_roles.username`;

export const migrateRoles = (database: Ground['database']): void => migrate(database, 'operator-roles', STEPS);

const GIVEN: readonly string[] = ROLES.filter((role) => role !== 'user');

/** Reads roles from texts such as `Mira=moderator`. */
function rolesIn(given: readonly string[]): Readonly<Record<string, string>> {
  const roles = given.map((text) => {
    const [name = '', role = ''] = text.split('=');
    if (!name || !GIVEN.includes(role)) throw new WrongWord(`Which role? NAME=moderator, admin or owner, not ${text}`);
    return [name.toLowerCase(), role];
  });
  return Object.fromEntries(roles);
}

const NOBODY = workOut('user', { groups: [], overrides: {} });

export function openRoles(
  { database, accounts, command }: Pick<Ground, 'database' | 'accounts' | 'command'>,
  fromStart: readonly string[] = [],
): Roles {
  /** Nobody may do what this server doesn't do at all. */
  const withheld: readonly RightName[] = command ? [] : ['admin-console'];
  const givenRights = openGivenRights({ database });
  const find = database.prepare('SELECT role FROM account_roles WHERE account = ?');
  const findGivenRole = database.prepare("SELECT 1 FROM operator_roles WHERE account = ? AND role <> 'user'");
  const writeRole = database.prepare('INSERT OR REPLACE INTO operator_roles VALUES (?, ?)');
  const findRevision = database.prepare('SELECT revision FROM operator_policy');
  const renew = database.prepare('UPDATE operator_policy SET revision = lower(hex(randomblob(32)))');
  const listOperators = database.prepare(`SELECT id, username, role FROM accounts JOIN account_roles ON account = id
    WHERE role <> 'user' AND id IN (${OPERATORS})
    ORDER BY instr('owner admin moderator', role), username COLLATE NOCASE`);
  const removeStart = database.prepare('DELETE FROM operator_start_roles');
  const addStart = database.prepare('INSERT OR REPLACE INTO operator_start_roles VALUES (?, ?)');
  const endStart = database.prepare(
    'DELETE FROM operator_start_roles WHERE username = (SELECT username FROM accounts WHERE id = ?)',
  );
  // When an account goes, its name is free, and the next to have it is somebody else.
  accounts.whenRemoved((id) => void endStart.run(id));

  // If a role waited for its name, whoever takes the name first would run the service. Only on a server without any
  // account, its own people are still to come.
  const isNew = database.prepare('SELECT max(id) AS id FROM accounts').get()?.id === null;
  const start: Record<string, string> = {};
  for (const [name, role] of Object.entries(rolesIn(fromStart))) {
    if (isNew || accounts.named(name)) start[name] = role;
    else console.error(`--role gives nothing: nobody is called ${name}. Register that name, then start again.`);
  }
  const earlierStartRoles = database.prepare('SELECT username, role FROM operator_start_roles').all();
  // A full disk keeps no server from starting: it only writes what is new.
  if (!isDeepStrictEqual(Object.fromEntries(earlierStartRoles.map(({ username, role }) => [username, role])), start)) {
    inTransaction(database, () => {
      removeStart.run();
      for (const each of Object.entries(start)) addStart.run(...each);
      givenRights.endOutdated();
      renew.run();
    });
  }

  const revision = () => String(findRevision.get()?.revision);
  /**
   * The rights are worked out once for each revision. When a change is rolled back, the earlier revision is there
   * again.
   */
  let cached = { revision: '', groups: [] as readonly Group[], operators: new Map<string, Operator>() };
  function currentPolicy(): typeof cached {
    const newest = revision();
    if (cached.revision !== newest) cached = { revision: newest, groups: givenRights.groups(), operators: new Map() };
    return cached;
  }
  function operatorOf(id: string, role: Role): Operator {
    if (role === 'user') return NOBODY;
    const { groups, operators } = currentPolicy();
    const before = operators.get(id);
    // An account that the server's start names may begin at any time.
    if (before?.role === role) return before;
    const operator = workOut(role, givenRights.of(id, role, groups), withheld);
    operators.set(id, operator);
    return operator;
  }

  const rightsOf: Roles['rightsOf'] = ({ id }) => operatorOf(id, (find.get(id)?.role ?? 'user') as Role);
  return {
    rightsOf,
    isGiven: (member) => rightsOf(member).role !== 'owner' && findGivenRole.get(member.id) !== undefined,
    give(account, role) {
      writeRole.run(account, role);
      givenRights.endOutdated();
      renew.run();
    },
    revision,
    all: () =>
      listOperators.all().map((row) => {
        const [id, username] = [String(row.id), String(row.username)];
        return { id, username, ...operatorOf(id, row.role as Role) };
      }),
    groups: () => currentPolicy().groups,
    saveGroup(group) {
      givenRights.saveGroup(group);
      renew.run();
    },
    giveBeside({ id, role }, given) {
      givenRights.save(id, role, given);
      renew.run();
    },
  };
}
