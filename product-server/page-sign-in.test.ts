// What a page of ours may do, and pages of others may not. Both speak to the real server.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import { createFetch, jsonOf } from '../platform/network/client.ts';
import { layAccount } from '../tests/accounts.ts';
import { openServer } from '../tests/memory-app.ts';

const ORIGIN = `https://${PRODUCT_HOST}`;

test('a page is signed in by its cookie, and acts only with the word that it alone was told', async (t) => {
  const server = await openServer(t);
  const fetch = createFetch(server.mapping);
  const { email, password } = await layAccount(server, 'Mira');
  let cookie = '';
  async function ask(action: string, fields: object = {}, headers: Record<string, string> = {}) {
    const reply = await fetch({
      url: `${ORIGIN}/auth.php`,
      method: 'POST',
      headers: { 'X-Tivora-Browser': '1', Origin: ORIGIN, ...(cookie ? { Cookie: cookie } : {}), ...headers },
      body: JSON.stringify({ ...fields, action }),
      timeout: 60_000,
      limit: 100_000,
    });
    const [set] = [reply.headers['set-cookie']].flat();
    if (set) cookie = set.split(';')[0] ?? '';
    return { set, status: reply.status, said: jsonOf(reply) as Record<string, unknown> };
  }

  const { set = '', said } = await ask('login', { email, password });
  assert.match(set, /^__Host-tivora=[0-9a-f]{64}; Max-Age=\d+; Path=\/; Secure; HttpOnly; SameSite=Strict$/);
  assert.deepEqual(Object.keys(said), ['ok', 'user']);

  const { csrf } = (await ask('me')).said;
  const word = { 'X-Tivora-CSRF': String(csrf) };
  assert.equal((await ask('profile-read')).status, 403);
  assert.equal((await ask('profile-read', {}, { 'X-Tivora-CSRF': '0'.repeat(64) })).status, 403);
  assert.equal((await ask('profile-read', {}, word)).status, 200);
  // Signed in or not, a foreign page gets nowhere; and without our header the cookie says nothing.
  assert.equal((await ask('me', {}, { Origin: 'https://evil.example' })).status, 403);
  assert.equal((await ask('code-delivery-status', {}, { Origin: 'null' })).status, 403);
  assert.equal((await ask('me', {}, { 'X-Tivora-Browser': '0' })).status, 401);

  const old = cookie;
  const changed = { currentPassword: password, password: 'Mira mag Kaffee', passwordConfirmation: 'Mira mag Kaffee' };
  assert.deepEqual(Object.keys((await ask('password', changed, word)).said), ['ok', 'user']);
  assert.notEqual(cookie, old);
  assert.equal((await ask('me', {}, { Cookie: old })).status, 401);
  const renewed = { 'X-Tivora-CSRF': String((await ask('me')).said.csrf) };
  assert.match((await ask('logout', {}, renewed)).set ?? '', /^__Host-tivora=; Max-Age=0;/);
});
