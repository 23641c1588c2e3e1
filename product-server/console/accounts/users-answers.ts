// What operators are answered about accounts: finding them, and giving a role.
import { boolean, exactOptional, maxLength, object, picklist, pipe, string } from 'valibot';
import {
  type AdminUserRow,
  USER_FILTERS,
  type USERS_ACTIONS,
  USERS_SEARCH_LENGTH,
  type UsersActions,
} from '../../../app/shared/console/users-actions.ts';
import { forbidden } from '../../actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { id, offset } from '../../schemas.ts';
import { changedMeanwhile } from '../../settings.ts';
import type { Rights } from '../access/policy.ts';
import type { Area } from '../console-answers.ts';
import { guestRows } from './guest-rows.ts';
import { createRestricting, restriction } from './restricting.ts';
import { createPublished } from './user-detail.ts';
import { openUserRows } from './user-rows.ts';

const search = exactOptional(pipe(string(), maxLength(USERS_SEARCH_LENGTH)));

export function usersArea(ground: Ground): Area<UsersActions, typeof USERS_ACTIONS> {
  const { database, operators, restrictions } = ground;
  const users = openUserRows(ground);
  const published = createPublished(ground);
  const restricting = createRestricting(ground);
  const application = database.prepare('SELECT motivation, at FROM moderator_applications WHERE account = ?');

  function find(account: string) {
    const user = users.find(account);
    if (!user) throw Refused.of('Dieses Konto gibt es nicht mehr.', 404);
    return user;
  }

  /** People's payments concern only those who can shut them out. */
  function shownTo<Row extends AdminUserRow>({ effective }: Rights, { contracts, ...row }: Row) {
    const mayKnow = effective['admin-restrict'] || effective['admin-user-update'];
    return { ...row, ...(mayKnow && contracts && { contracts }) };
  }

  return {
    answers: {
      'admin-users': {
        takes: object({ search, filter: exactOptional(picklist(USER_FILTERS)), offset }),
        async run({ search = '', filter = 'all', offset }, { rights }) {
          if (filter === 'moderator-applications' && rights.role !== 'owner') throw forbidden();
          const { items, more } = await users.list(search, filter, offset);
          return { items: items.map((row) => shownTo(rights, row)), more };
        },
      },
      'admin-user-detail': {
        takes: object({ user: id }),
        async run({ user: account }, { rights }) {
          find(account);
          const what = await published(account);
          const user = shownTo(rights, find(account));
          const row = rights.role === 'owner' && user.role === 'user' ? application.get(account) : undefined;
          if (!row) return { user, ...what };
          const [motivation, submittedAt] = [String(row.motivation), new Date(Number(row.at)).toISOString()];
          return { user, moderatorApplication: { motivation, submittedAt }, ...what };
        },
      },
      'admin-user-update': {
        takes: object({
          user: id,
          revision: string(),
          role: picklist(['user', 'moderator', 'admin']),
          blocked: boolean(),
        }),
        run({ user: account, revision, role, blocked }, { log, afterwards }) {
          const target = { kind: 'user', id: account };
          log(target);
          const userBefore = find(account);
          if (userBefore.role === 'owner') {
            throw Refused.of('Rolle und Zugang von Inhabern lassen sich hier nicht ändern.', 403);
          }
          const [newRole, newBlock] = [userBefore.role !== role, userBefore.blocked !== blocked];
          // After a lost answer, the same change comes again.
          if ((newRole || newBlock) && userBefore.revision !== revision) throw changedMeanwhile();
          if (newRole) operators.roles.give(account, role);
          // A block that stays keeps its reason and its end.
          if (newBlock && blocked) afterwards(restricting.shutOut(`u:${account}`, { reason: '', until: null }));
          else if (newBlock) restrictions.lift(`u:${account}`);
          log(target, { role: userBefore.role, blocked: userBefore.blocked }, { role, blocked });
          return {};
        },
      },
      'admin-guests': { takes: object({ search, offset }), run: guestRows(ground) },
      'admin-restrict': { takes: restriction, run: restricting.run },
    },
  };
}
