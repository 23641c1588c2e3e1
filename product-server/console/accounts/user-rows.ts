// Accounts as the console lists them.
import type { GivenRole, Role } from '../../../app/shared/console/roles.ts';
import { type AdminUserRow, USERS_PAGE, type UserFilter } from '../../../app/shared/console/users-actions.ts';
import { levelFor, markOf } from '../../../app/shared/levels/levels.ts';
import { searchWords } from '../../../app/shared/search-words.ts';
import type { Ground } from '../../endpoint.ts';
import { fingerprintOf } from '../../fingerprint.ts';
import { holdsAll } from '../../holds-all.ts';
import { blockIn } from '../../moderation/restrictions.ts';
import { seconds } from '../../seconds.ts';
import { OPERATORS } from '../roles.ts';

const ROWS = `SELECT accounts.id, username, email, accounts.created, role, points,
    block.created AS blocked, block.reason, block.until,
    (SELECT json_group_array(json_object('organization', organization, 'paidUntil', paid_until / 1000))
      FROM contracts WHERE account = accounts.id AND state = 'active') AS contracts
  FROM accounts JOIN account_roles ON account_roles.account = accounts.id
  LEFT JOIN level_members ON level_members.account = accounts.id
  LEFT JOIN restrictions AS block
    ON block.person = 'u:' || accounts.id AND (block.until IS NULL OR block.until > ?1)`;
const ROLE = '(SELECT role FROM account_roles WHERE account = accounts.id)';
const withRole = (role: GivenRole) => `id IN (${OPERATORS}) AND ${ROLE} = '${role}'`;
const FILTERS: Readonly<Record<UserFilter, string>> = {
  all: 'true',
  online: 'id IN (SELECT value FROM json_each(?3))',
  admin: withRole('admin'),
  moderator: withRole('moderator'),
  owner: withRole('owner'),
  blocked: `id IN (SELECT substr(person, 3) FROM restrictions WHERE person GLOB 'u:*' AND (until IS NULL OR until > ?1))`,
  'moderator-applications': `id IN (SELECT account FROM moderator_applications) AND ${ROLE} = 'user'`,
};
/** Names and addresses have no umlauts, whose small letters SQLite doesn't know. */
const FOUND = holdsAll("concat_ws(' ', lower(username), email, accounts.id)", '?2');

export interface UserRows {
  /** Accounts with exactly the searched name, and then the newest first. */
  list(search: string, filter: UserFilter, offset: number): Promise<{ items: AdminUserRow[]; more: boolean }>;
  find(account: string): (AdminUserRow & { readonly created_at: number }) | undefined;
}

export function openUserRows({ database, search: read, clock, layers }: Ground): UserRows {
  const find = database.prepare(`${ROWS} WHERE accounts.id = ?2`);

  function rowIn(row: Readonly<Record<string, unknown>>, online: ReadonlySet<string>): AdminUserRow {
    const { id, username, email, role, points, blocked, reason, until, contracts } = row;
    return {
      id: String(id),
      username: String(username),
      email: String(email),
      role: role as Role,
      blocked: blocked !== null,
      ...(blocked !== null && blockIn({ reason: String(reason), until: until === null ? null : Number(until) })),
      online: online.has(String(id)),
      // Only these fields outdate a row: others change by themselves.
      revision: fingerprintOf(role, blocked, until),
      ...(points === null ? {} : { progress: progressAt(Number(points)) }),
      ...(contracts !== '[]' && { contracts: JSON.parse(String(contracts)) }),
    };
  }
  return {
    async list(search, filter, offset) {
      const online = layers.presence.lately();
      const ids = filter === 'online' ? JSON.stringify([...online]) : '[]';
      const words = searchWords(search);
      const order = `${words.length > 0 ? '?2 ->> 0 IN (lower(username), email) DESC, ' : ''}accounts.created DESC, accounts.id`;
      // An index has all that the page is chosen by.
      const sql = `${ROWS} WHERE accounts.id IN (SELECT id FROM accounts WHERE ${FILTERS[filter]} AND ${FOUND} AND ?3 = ?3
          ORDER BY ${order} LIMIT ${USERS_PAGE + 1} OFFSET ?4)
        ORDER BY ${order}`;
      const rows = await read(sql, clock.now(), JSON.stringify(words), ids, offset);
      return { items: rows.slice(0, USERS_PAGE).map((row) => rowIn(row, online)), more: rows.length > USERS_PAGE };
    },
    find(account) {
      const row = find.get(clock.now(), account);
      return row && { ...rowIn(row, layers.presence.lately()), created_at: seconds(row.created) };
    },
  };
}

function progressAt(points: number) {
  const { level, color } = markOf(levelFor(points));
  return { level, points, color };
}
