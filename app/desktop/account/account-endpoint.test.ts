import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HttpError, type HttpRequest } from '../../../platform/network/client.ts';
import type { AccountActions } from '../../shared/account/account-actions.ts';
import { OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { NO_ANSWER } from '../../shared/user-error.ts';
import { accountEndpoint, createAskAccount } from './account-endpoint.ts';

const TOKEN = 'a'.repeat(64);
const user = { id: 'b'.repeat(32), username: 'Mira' };
const challenge = { ok: true, needsAuthenticator: true, authenticatorChallenge: TOKEN, expiresIn: 300 };
const INVALID = 'Ungültige Kontoantwort.';
const FOR_AUTHENTICATOR = 'Ungültige Kontoantwort für den Authenticator.';

test('a reply counts only when it is sound, and a refusal brings its text and status', async () => {
  const signedIn = { ok: true, token: TOKEN, user };
  const sent = { ok: true, requestId: 'c'.repeat(48), expiresIn: 600 };
  for (const [action, status, body, problem, told] of [
    ['login', 200, signedIn],
    ['login', 200, { ...signedIn, token: TOKEN.toUpperCase() }, INVALID],
    ['login', 200, { ...signedIn, user: { ...user, username: 'M'.repeat(25) } }, INVALID],
    ['login', 200, challenge],
    ['login', 200, { ...challenge, expiresIn: 299 }, FOR_AUTHENTICATOR],
    ['login', 200, { ...challenge, token: TOKEN }, FOR_AUTHENTICATOR],
    ['code-request', 200, challenge, FOR_AUTHENTICATOR],
    ['code-login', 200, { ok: true, needsPassword: true }],
    ['code-login', 200, { ok: true }, INVALID],
    ['code-request', 200, sent],
    ['code-resend', 200, { ...sent, expiresIn: 599 }, INVALID],
    ['me', 200, { ok: true }],
    ['me', 200, { ok: false }, 'Anmeldung fehlgeschlagen.', 200],
    ['me', 403, { ok: false, error: 'x'.repeat(500) }, 'x'.repeat(300), 403],
    ['me', 403, { ok: false, error: '' }, 'Anmeldung fehlgeschlagen.', 403],
    ['me', 500, '<h1>Error</h1>', 'Dieser Server unterstützt noch keine Konten.'],
    ['me', 502, '<h1>Bad gateway</h1>', 'Dieser Server unterstützt noch keine Konten.', NO_ANSWER],
    ['me', 302, { ok: true }, 'Server nicht erreichbar.', NO_ANSWER],
  ] as const) {
    const text = typeof body === 'string' ? body : JSON.stringify(body);
    const ask = createAskAccount(async () => ({ status, headers: {}, body: Buffer.from(text) }));
    const asked = ask(OFFICIAL_CHAT, action as keyof AccountActions, {}).then(
      () => [],
      (error) => [error.message, error.status],
    );
    assert.deepEqual(await asked, problem ? [problem, told] : [], `${action}: ${text}`);
  }
});

test('only known fields travel, to https alone, and the token in no body', async () => {
  const requests: HttpRequest[] = [];
  const ask = createAskAccount(async (request) => {
    requests.push(request);
    throw new HttpError('too-big');
  });
  const fields = { email: 'a@b.example', delivery: 'sms', rememberPassword: true, honeypot: '', token: TOKEN };
  await assert.rejects(ask(OFFICIAL_CHAT, 'code-request', fields, TOKEN), { message: INVALID });
  await assert.rejects(ask(OFFICIAL_CHAT, 'code-resend', fields));
  const [first, second] = requests.map(({ body }) => JSON.parse(String(body)));
  assert.deepEqual(first, { action: 'code-request', email: 'a@b.example', delivery: 'sms' });
  assert.deepEqual(second, { action: 'code-resend', email: 'a@b.example' });
  assert.deepEqual(
    requests.map(({ headers }) => headers?.Authorization),
    [`Bearer ${TOKEN}`, undefined],
  );

  assert.equal(accountEndpoint('https://a.example/chat/api.php'), 'https://a.example/chat/auth.php');
  for (const address of [
    'ws://127.0.0.1:43128/',
    'http://a.example/',
    'https://a.example/?b',
    'https://a:b@c.example/',
  ])
    assert.throws(() => accountEndpoint(address), /HTTPS-Chatserver/);
});
