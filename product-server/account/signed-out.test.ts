import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { systemClock } from '../../platform/time/clock.ts';
import { PERSONAL_DATA } from '../../tests/accounts.ts';
import { temporary } from '../../tests/temporary.ts';
import { migrateAll } from '../all-migrations.ts';
import { openSettings } from '../settings.ts';
import { openAccounts } from './accounts.ts';

test('whoever signs out on a full disk stays signed out', () => {
  const [database, folder] = [new DatabaseSync(':memory:'), temporary()];
  migrateAll(database);
  const known = { database, clock: systemClock };
  const settings = openSettings(known);
  const open = () => openAccounts({ ...known, folder, settings });
  const accounts = open();
  const mira = accounts.add({ username: 'Mira', email: 'mira@post.example', password: null, profile: PERSONAL_DATA });
  const [laptop, phone] = [accounts.signIn(mira.id).token, accounts.signIn(mira.id).token];
  database.exec('PRAGMA query_only = ON');
  accounts.signOut(laptop);
  for (const { memberOf } of [accounts, open()]) {
    assert.equal(memberOf(laptop), undefined);
    assert.equal(memberOf(phone)?.username, 'Mira');
  }
  database.exec('PRAGMA query_only = OFF');
  open();
  assert.equal(database.prepare('SELECT count(*) AS count FROM account_sign_ins').get()?.count, 1);
});
