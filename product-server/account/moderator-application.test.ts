import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AccountActions } from '../../app/shared/account/account-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openAccount } from './actions.ts';

test('one application counts, of 20 to 2,000 characters', async () => {
  const server = openAlone<keyof AccountActions>(openAccount);
  const { token } = server.accounts.signIn((await layAccount(server, 'Mira')).id);
  const apply = (motivation: string) => server.ask('moderator-application-submit', { motivation }, token);
  const applied = () => server.ask('moderator-application-get', {}, token);

  for (const wrong of ['x'.repeat(19), `${'x'.repeat(19)}   `, 'x'.repeat(2001)]) {
    assert.equal((await apply(wrong)).status, 400);
  }
  assert.deepEqual(await applied(), { status: 200, ok: true, application: null });
  const first = await apply('🙂'.repeat(20));
  assert.equal((first.application as { status?: string }).status, 'submitted');
  // The answer was lost, and it comes again in other words.
  assert.deepEqual(await apply('🙂'.repeat(30)), first);
  assert.deepEqual(await applied(), first);
  const kept = server.database.prepare('SELECT motivation FROM moderator_applications').all();
  assert.deepEqual(
    kept.map(({ motivation }) => motivation),
    ['🙂'.repeat(30)],
  );
});
