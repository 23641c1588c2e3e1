// Appeals of those who were shut out. `console/appeals-answers.ts` has the operators' side.
import { exactOptional, object, picklist, string } from 'valibot';
import { EMAIL_LENGTH, isToken } from '../../app/shared/account/account-limits.ts';
import { APPEAL, type Appeal, type AppealActions, type AppealState } from '../../app/shared/account/appeal-actions.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { guestOf } from '../chat/guests.ts';
import { type Ground, Refused } from '../endpoint.ts';
import { idFor } from '../idempotency.ts';
import { migrate } from '../migrations.ts';
import { newId } from '../new-id.ts';
import { rowsThatFit } from '../rows-that-fit.ts';
import { asMailed, text } from '../schemas.ts';
import { seconds } from '../seconds.ts';
import type { AccountAnswers } from './actions.ts';
import { password } from './schemas.ts';

const MOST_A_DAY = 5;
const DAY = 86_400_000;

const STEPS = [
  `CREATE TABLE appeals (
    id TEXT PRIMARY KEY, person TEXT NOT NULL, created INTEGER NOT NULL, status TEXT NOT NULL, body TEXT NOT NULL,
    response TEXT
  ) WITHOUT ROWID;
  CREATE INDEX appeals_of ON appeals (person, created);`,
];

export const migrateAppeals = (database: Ground['database']): void => migrate(database, 'appeals', STEPS);

const NONE: Text = 'Für diese Kennung liegt keine aktive Zugangssperre vor.';
/** The account page runs in somebody's own browser, and knows no guest. */
const IN_APP: Text = 'Als Gast findest du Grund und Einspruch in der Tivora-App: Nur sie kennt deine Gastkennung.';

export function appealAnswers({
  accounts,
  clock,
  database,
  proofs,
  restrictions,
}: Ground): Pick<AccountAnswers, keyof AppealActions> {
  const findAllOf = database.prepare('SELECT * FROM appeals WHERE person = ? ORDER BY created DESC, id LIMIT 100');
  const recent = database.prepare(
    `SELECT count(*) AS count FROM appeals WHERE person = ?1 AND created BETWEEN ?2 - ${DAY} AND ?2`,
  );
  const find = database.prepare('SELECT 1 FROM appeals WHERE id = ?');
  const add = database.prepare("INSERT INTO appeals VALUES (?, ?, ?, 'open', ?, NULL)");
  const reword = database.prepare("UPDATE appeals SET body = ? WHERE id = ? AND status = 'open'");
  const removeAll = database.prepare('DELETE FROM appeals WHERE person = ?');
  accounts.whenRemoved((id) => void removeAll.run(`u:${id}`));

  function submit(person: string, written: string, id: string): void {
    const body = written.trim();
    const { length } = Array.from(body);
    if (length < APPEAL.shortest || length > APPEAL.longest) {
      throw new Refused('Bitte beschreibe deinen Einspruch mit 10 bis 2000 Zeichen.');
    }
    if (!restrictions.of(person)) throw new Refused(NONE, 409);
    if (find.get(id)) return void reword.run(body, id);
    const now = clock.now();
    if (Number(recent.get(person, now)?.count) >= MOST_A_DAY) {
      throw new Refused('Du kannst an einem Tag höchstens fünf Einsprüche einreichen.', 429);
    }
    add.run(id, person, now, body);
  }

  function stateOf(person: string): AppealState {
    const { reason, until = null } = restrictions.of(person) ?? {};
    const state = {
      restricted: reason !== undefined,
      ...(reason === undefined ? {} : { reason }),
      ...(until === null ? {} : { expires: seconds(until) }),
    };
    const items = findAllOf.all(person).map(
      ({ created, status, body, response }): Appeal => ({
        created: seconds(created),
        status: String(status),
        body: String(body),
        ...(response === null ? {} : { response: String(response) }),
      }),
    );
    return { ...state, items: rowsThatFit(items, state) };
  }

  return {
    'access-appeal': {
      takes: object({
        operation: picklist(['status', 'submit']),
        kind: picklist(['account', 'guest']),
        // Wrong passwords are counted by what was typed here.
        email: text(EMAIL_LENGTH),
        password,
        body: string(),
        guestKey: exactOptional(string()),
        requestId: exactOptional(string()),
      }),
      async run({ operation, kind, email: named, password, body, guestKey, requestId }, { network }) {
        if (kind === 'guest' && !isToken(guestKey)) throw new Refused(IN_APP);
        const typed = asMailed(named.trim().toLowerCase());
        const email = accounts.named(typed)?.email ?? typed;
        const person =
          kind === 'guest'
            ? guestOf(String(guestKey))
            : `u:${(await proofs.signIn(email, password, network, typed)).id}`;
        if (operation === 'submit') {
          // If somebody presses again after a lost answer, it is the same appeal.
          const request = requestId ?? newId();
          submit(person, body, idFor(person, request));
        }
        return stateOf(person);
      },
    },
  };
}
