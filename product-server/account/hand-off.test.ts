import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HAND_OFF_EXPIRES } from '../../app/shared/account/account-limits.ts';
import { APP_SIGNED_IN } from '../../app/shared/account/hand-off-actions.ts';
import { OFFICIAL_CHAT } from '../../app/shared/build-settings.ts';
import { createFetch, jsonOf } from '../../platform/network/client.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { temporary } from '../../tests/temporary.ts';
import { hashOf } from '../hash.ts';
import { startProductServer } from '../server.ts';
import { openAccount } from './actions.ts';

test('a ticket signs in one page, once, and only by a cookie', async (t) => {
  const server = await startProductServer({ dataDir: temporary() });
  t.after(server.close);
  const fetch = createFetch(server.mapping);
  const url = new URL('auth.php', OFFICIAL_CHAT);
  const ask = async (action: string, fields: object, headers: Record<string, string> = {}) => {
    const body = JSON.stringify({ action, ...fields });
    const reply = await fetch({ url: url.href, method: 'POST', headers, body, timeout: 60_000, limit: 16_384 });
    return { ...reply, said: jsonOf(reply) as Record<string, unknown> };
  };
  const page = { Origin: url.origin, 'X-Tivora-Browser': '1' };
  const { id } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const verifier = 'what only the page knows';
  const newTicket = async () => {
    const authorization = { Authorization: `Bearer ${token}` };
    const { said } = await ask('web-handoff-create', { challenge: hashOf(verifier) }, authorization);
    assert.match(String(said.ticket), /^[0-9a-f]{64}$/);
    return said.ticket;
  };
  assert.equal((await ask('web-handoff-create', { challenge: hashOf(verifier) })).status, 401);
  const ticket = await newTicket();
  for (const [headers, status] of [
    [{}, 403],
    [{ ...page, Origin: 'https://evil.example' }, 403],
    [page, 200],
    [page, 410],
  ] as const) {
    const reply = await ask('web-handoff', { ticket, verifier }, headers);
    assert.equal(reply.status, status, JSON.stringify(headers));
    assert.equal(reply.said.token, undefined);
    const cookie = String(reply.headers['set-cookie'] ?? '').split(';')[0] ?? '';
    if (status !== 200) continue;
    const me = await ask('me', {}, { ...page, Cookie: cookie });
    assert.equal((me.said.user as { username: string }).username, 'Mira');
  }
  const second = await newTicket();
  assert.equal((await ask('web-handoff', { ticket: second, verifier: 'a guess' }, page)).status, 410);
  assert.equal((await ask('web-handoff', { ticket: second, verifier }, page)).status, 410);
});

test('the page learns whether the app that it signs in still waits, and why a request is over', async () => {
  const server = openAlone<'desktop-request' | 'desktop-poll' | 'desktop-approve'>(openAccount);
  const { id } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const verifier = 'a'.repeat(64);
  const { requestId } = await server.ask('desktop-request', { challenge: hashOf(verifier) });
  const approve = (as = token) => server.ask('desktop-approve', { requestId }, as);
  const isAwaited = async () => (await approve()).awaited;
  server.pass(60_000);
  assert.equal((await server.ask('desktop-poll', { requestId, verifier })).pending, true);
  server.pass(5000);
  assert.equal(await isAwaited(), true);
  server.pass(60_000);
  assert.equal(await isAwaited(), false);
  const jonas = server.accounts.signIn((await layAccount(server, 'Jonas')).id);
  assert.match(String((await approve(jonas.token)).error), /anderes Konto/);
  await server.ask('desktop-poll', { requestId, verifier });
  assert.deepEqual(await approve(), { status: 410, error: APP_SIGNED_IN });
  server.pass(HAND_OFF_EXPIRES * 1000);
  assert.match(String((await approve()).error), /abgelaufen/);
});
