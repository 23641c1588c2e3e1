// People and their accounts: whole apps, and the server that knows them.
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { unsealValue } from '../app/desktop/settings/encrypted-value.ts';
import { fileSecrets } from '../platform/system/key-secrets.ts';
import { layAccount, mailedCode, PERSONAL_DATA } from './accounts.ts';
import { type MemoryApp, openApp, openServer } from './memory-app.ts';
import { until } from './waiting.ts';

/** Somebody comes or goes: gives the answer, once the window has its new page. */
async function through<Reply>(app: MemoryApp, act: () => Promise<Reply>): Promise<Reply> {
  const pages = app.window.loaded.length;
  const reply = await act();
  await until(() => app.window.loaded.length > pages);
  await app.call('ui-ready');
  return reply;
}

/** As it stands in the settings file, sealed. */
function tokenOf({ dataDir }: MemoryApp): string {
  const { accountToken } = JSON.parse(readFileSync(join(dataDir, 'settings.json'), 'utf8'));
  return unsealValue(fileSecrets(dataDir), accountToken);
}

const pagesOf = ({ rooms }: Awaited<ReturnType<MemoryApp['state']>>) =>
  rooms.filter(({ scope, manual }) => scope === 'page' && manual).map(({ url }) => url);

test('two people at one computer: each registers or signs in, and finds their own pages again', async (t) => {
  const server = await openServer(t, 'shop.example');
  const jonas = await layAccount(server, 'Jonas', { authenticator: true });
  let app = await openApp(t, { server });
  const atFirst = pagesOf(await app.state());
  await app.call('set-preference', {
    profile: (await app.state()).profileKey,
    key: 'tivora-app-language-v1',
    value: 'fr',
  });

  // Mira registers, and adds a page.
  const email = 'mira@post.example';
  const password = 'Mira mag Tee';
  const asked = await app.call('sign-in', {
    action: 'register-code',
    email,
    username: 'Mira',
    password,
    passwordConfirmation: password,
    profileVersion: 2,
    profile: PERSONAL_DATA,
    accountType: 'private',
  });
  assert.ok(asked.ok && 'requestId' in asked, JSON.stringify(asked));
  const code = await mailedCode(server, email);
  const { requestId } = asked;
  const done = { ok: true, credentialSaved: false };
  assert.deepEqual(await through(app, () => app.call('sign-in', { action: 'code-login', requestId, code })), done);
  await app.call('add-page', 'shop.example/schuhe');
  const hers = pagesOf(await app.state());
  assert.equal(hers.length, atFirst.length + 1);
  assert.equal((await app.state()).rendererPrefs['tivora-app-language-v1'], 'fr', 'what she can read');

  // She is still there after a restart, also for the chat server.
  await app.quit();
  app = await openApp(t, { server, dataDir: app.dataDir });
  const back = await app.until((state) => state.connected && state);
  assert.deepEqual([back.account?.username, back.config.name, pagesOf(back)], ['Mira', 'Mira', hers]);

  // She leaves while the server is away; it learns of it a minute after its return.
  const token = tokenOf(app);
  assert.equal(server.accounts.memberOf(token)?.username, 'Mira');
  server.fail('/auth.php', { kind: 'status', status: 503 });
  assert.deepEqual(await through(app, () => app.call('sign-out')), { ok: true, revocationPending: true });
  const guest = await app.state();
  assert.deepEqual([guest.account, guest.accountSessionExpired, pagesOf(guest)], [null, false, atFirst]);
  assert.ok(server.accounts.memberOf(token));
  server.fail('/auth.php');
  await until(() => !server.accounts.memberOf(token));

  // Jonas has an authenticator app.
  const login = { action: 'login', email: jonas.email, password: jonas.password } as const;
  const question = await app.call('sign-in', login);
  assert.ok(question.ok && 'authenticatorChallenge' in question, JSON.stringify(question));
  const answer = { challenge: question.authenticatorChallenge, code: jonas.authenticatorCode() };
  assert.deepEqual(await through(app, () => app.call('sign-in', { action: 'authenticator-login', ...answer })), done);
  assert.deepEqual(pagesOf(await app.state()), atFirst);
});
