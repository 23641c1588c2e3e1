import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AccountActions } from '../../app/shared/account/account-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openAccount } from './actions.ts';

const body = 'Das war keine Werbung, sondern ein Rezept.';

test('somebody who was shut out stays outside, says why not five times a day, and reads the answers', async () => {
  const endpoint = openAlone<keyof AccountActions>(openAccount);
  const { ask, pass, database } = endpoint;
  const { email, password, id } = await layAccount(endpoint, 'Mira');
  const jonas = await layAccount(endpoint, 'Jonas');
  const { token } = endpoint.accounts.signIn(id);
  endpoint.restrictions.add(`u:${id}`, { reason: 'Werbung', until: null });
  const ended = { status: 401, error: 'Anmeldung abgelaufen. Bitte erneut anmelden.' };
  assert.deepEqual(
    await ask('me', {}, token),
    { ...ended, accountBlocked: true },
    'or her app would speak of her time',
  );
  const appeal = (operation: string, change: object = {}) =>
    ask('access-appeal', { operation, kind: 'account', email, password, body, ...change });

  const { status, error } = await ask('login', { email, password });
  assert.deepEqual([status, /Sperre & Einspruch/.test(String(error))], [403, true]);
  assert.equal((await ask('login', { email: jonas.email, password: jonas.password })).status, 200);

  // The name does as well as the address.
  const told = await appeal('status', { email: 'mira' });
  assert.deepEqual(told, { status: 200, ok: true, restricted: true, reason: 'Werbung', items: [] });
  assert.equal((await appeal('submit', { body: 'zu kurz' })).status, 400);
  assert.match(String((await appeal('status', { kind: 'guest' })).error), /in der Tivora-App/);
  for (let time = 0; time < 5; time++) {
    // The answer was lost, and Mira presses again.
    const requestId = String(time).repeat(32);
    await appeal('submit', { requestId, body: 'Das war gar keine Werbung.' });
    assert.equal((await appeal('submit', { requestId })).status, 200);
    pass(1000);
  }
  assert.equal((await appeal('submit')).status, 429);
  database.prepare("UPDATE appeals SET response = 'Stimmt.', status = 'resolved' WHERE person = ?").run(`u:${id}`);
  const { items } = await appeal('status');
  assert.deepEqual((items as object[]).length, 5);
  assert.deepEqual((items as object[])[0], {
    created: Date.parse('2026-05-04T12:00:04Z') / 1000,
    status: 'resolved',
    body,
    response: 'Stimmt.',
  });
  const calm = { email: jonas.email, password: jonas.password };
  assert.deepEqual([(await appeal('status', calm)).restricted, (await appeal('submit', calm)).status], [false, 409]);

  endpoint.restrictions.lift(`u:${id}`);
  assert.deepEqual(await ask('me', {}, token), ended);

  // Guessing ends here as it does at the door, and doesn't tell whose address it is.
  const guess = (typed: string) => appeal('status', { email: typed, password: 'x' });
  const atTheDoor = async () => (await ask('login', { email, password: 'x' })).status;
  for (let time = 0; time < 10; time++) assert.equal((await guess('Mira')).status, 403);
  assert.deepEqual([(await guess('mira')).status, await atTheDoor()], [429, 403]);
  for (let time = 0; time < 9; time++) assert.equal((await guess(email)).status, 403);
  assert.deepEqual([(await guess(email)).status, await atTheDoor()], [429, 429]);
});
