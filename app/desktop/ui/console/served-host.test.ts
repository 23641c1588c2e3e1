import assert from 'node:assert/strict';
import { test } from 'node:test';
import { UserError } from '../../../shared/user-error.ts';
import { createServedHost } from './served-host.ts';

test('on the web the console learns who is signed in before it asks, and a lost answer is no dead end', async () => {
  const asked: string[] = [];
  let isDown = true;
  const host = createServedHost(async (_, body) => {
    asked.push((body as { action: string }).action);
    if (isDown) throw UserError.of('Server nicht erreichbar.');
    return { ok: true, user: { username: 'mira.w' } };
  });
  const request = () => host.call('request', { action: 'admin-users' });
  await assert.rejects(request, /nicht erreichbar/);
  isDown = false;
  await request();
  await request();
  assert.deepEqual(asked, ['me', 'me', 'admin-users', 'admin-users']);
  assert.deepEqual(await host.call('state'), { ok: true, username: 'mira.w' });
  await assert.rejects(host.call('inline', true), /nur in der Tivora-App/);
});
