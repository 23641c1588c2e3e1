// Members apply to moderate, once. Whether somebody is chosen is decided by people.
import { check, object, pipe, string, trim } from 'valibot';
import type { ModeratorApplication } from '../../app/shared/account/account-actions.ts';
import { isMotivation } from '../../app/shared/account/account-limits.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import type { Ground } from '../endpoint.ts';
import { migrate } from '../migrations.ts';
import type { AccountAnswers } from './actions.ts';

const STEPS = [
  'CREATE TABLE moderator_applications (account TEXT PRIMARY KEY, motivation TEXT NOT NULL, at INTEGER NOT NULL) WITHOUT ROWID',
];

export const migrateApplications = (database: Ground['database']): void =>
  migrate(database, 'moderator-applications', STEPS);

export function moderatorApplicationAnswers({
  accounts,
  clock,
  database,
}: Ground): Pick<AccountAnswers, 'moderator-application-get' | 'moderator-application-submit'> {
  const find = database.prepare('SELECT at FROM moderator_applications WHERE account = ?');
  // After a lost answer the application comes again, and maybe in better words.
  const keep = database.prepare(
    `INSERT INTO moderator_applications VALUES (?, ?, ?)
      ON CONFLICT (account) DO UPDATE SET motivation = excluded.motivation`,
  );
  const remove = database.prepare('DELETE FROM moderator_applications WHERE account = ?');
  accounts.whenRemoved((id) => void remove.run(id));

  function applicationOf(account: string): { readonly application: ModeratorApplication | null } {
    const row = find.get(account);
    const submittedAt = row && new Date(Number(row.at)).toISOString();
    return { application: submittedAt ? { status: 'submitted', submittedAt } : null };
  }
  return {
    'moderator-application-get': { takes: object({}), run: (_, { member }) => applicationOf(member.id) },
    'moderator-application-submit': {
      takes: object({
        motivation: pipe(string(), trim(), check(isMotivation, 'Bitte schreibe 20 bis 2.000 Zeichen.' satisfies Text)),
      }),
      run({ motivation }, { member }) {
        keep.run(member.id, motivation, clock.now());
        return applicationOf(member.id);
      },
    },
  };
}
