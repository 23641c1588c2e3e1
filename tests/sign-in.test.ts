// People and their accounts: whole apps, and the server that knows them.
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { format } from 'node:util';
import { unsealValue } from '../app/desktop/settings/encrypted-value.ts';
import type { Requests } from '../app/shared/requests.ts';
import { fileSecrets } from '../platform/system/key-secrets.ts';
import { layAccount, mailedCode, PERSONAL_DATA } from './accounts.ts';
import { type MemoryApp, openApp, openServer, through } from './memory-app.ts';
import { until } from './waiting.ts';

/** The account's token, which stands sealed in the settings file. */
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
  assert.equal(server.mailbox.latest(email)?.subject, 'Bienvenue sur Tivora');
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

test('after a switch the app stands as a fresh start with this profile would', async (t) => {
  const server = await openServer(t, 'shop.example');
  const { email, password } = await layAccount(server, 'Mira');
  let app = await openApp(t, { server });
  /** The state once the server has told everything, without what the server itself counts and publishes. */
  const settledState = async (of: MemoryApp) => {
    const { selfId, dashboardRevision, pluginVersionCatalog, expectedPluginVersion, ...state } = await of.until(
      (state) =>
        (state.paused ? state.connected : state.globalChat.messages.length > 0) &&
        state.rooms.every(({ count }) => count === 1) &&
        state,
    );
    return state;
  };
  /** All that somebody can leave behind. */
  async function spread(): Promise<void> {
    await app.call('add-page', 'shop.example/schuhe');
    await app.call('open-page', { url: 'https://shop.example/socken' });
    await app.call('hide-page', { url: 'https://shop.example/hemden', hidden: true });
    await app.call('open-community', true);
    await app.until(({ connected }) => connected);
    assert.deepEqual(await app.call('send-community-message', 'Hallo!'), { ok: true });
    await app.call('open-layer', { url: 'https://shop.example/schuhe', content: 'a'.repeat(32) });
    await app.call('workspace', { layerPlacement: 'window' });
    await app.call('workspace', { detach: 'websites', enabled: true });
    await app.call('unseen-panes', ['inbox']);
    await app.call('open-layer', { url: 'https://gone.example/' });
    const { error, mainView } = await app.state();
    assert.deepEqual([error !== '', mainView], [true, 'messages']);
  }
  async function asAfterStart(): Promise<void> {
    const switched = await settledState(app);
    await app.quit();
    app = await openApp(t, { server, dataDir: app.dataDir });
    assert.deepEqual(switched, await settledState(app));
  }
  await spread();
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  await asAfterStart();
  await spread();
  await through(app, () => app.call('sign-out'));
  assert.ok((await app.state()).paused, 'a guest would be seen on the page that she hid');
  await asAfterStart();
});

test('what an old window still reports doesn’t reach the new profile', async (t) => {
  const server = await openServer(t, 'shop.example');
  const { email, password } = await layAccount(server, 'Mira');
  const app = await openApp(t, { server });
  await app.call('workspace', { detach: 'inbox', enabled: true });
  const inbox = () => app.shell?.windows.findLast(({ path, closed }) => !closed && path.includes('surface=inbox'));
  const old = await until(inbox);
  await through(app, async () => {
    await app.call('sign-in', { action: 'login', email, password });
    await assert.rejects(app.call('add-page', 'shop.example/schuhe'), /Untrusted caller/);
    await assert.rejects(async () => app.shell?.call(old, 'toggle-pause'), /Untrusted caller/);
    old.fire('moved');
  });
  await until(() => old.closed);
  const { paused, workspace } = await app.state();
  assert.deepEqual([paused, workspace.detached, workspace.windows, inbox()], [false, {}, {}, undefined]);

  await through(app, () => app.call('sign-out'));
  assert.notEqual(await until(inbox), old);
});

test('a sign-in that its server ended is over here too, with what was typed kept for its owner', async (t) => {
  const server = await openServer(t);
  const { email, password } = await layAccount(server, 'Mira');
  const app = await openApp(t, { server });
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  await app.until(({ connected }) => connected);
  const { profileKey } = await app.state();
  await app.call('workspace', { detach: 'inbox', enabled: true });
  const inbox = await until(() => app.shell?.windows.find(({ path }) => path.includes('surface=inbox')));
  await inbox.focus();
  await app.window.hide();
  await through(app, async () => server.accounts.signOut(tokenOf(app)));
  assert.ok(app.window.visible, 'whoever was in a window of its own reads why it is gone');
  const { account, accountSessionExpired, config } = await app.state();
  assert.deepEqual([account, accountSessionExpired], [null, true]);
  assert.match(config.name, /^Gast-/);
  assert.ok(app.window.sent.some(({ channel }) => channel === 'save-drafts'));
  assert.notEqual((await app.state()).profileKey, profileKey);

  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  assert.equal((await app.state()).accountSessionExpired, false);
});

test('whoever would lose words that can’t be saved may stay signed in', async (t) => {
  const server = await openServer(t);
  const app = await openApp(t, { server });
  const { email, password } = await layAccount(server, 'Mira');
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  const { window } = app;
  const send = window.send.bind(window);
  window.send = (channel, value) => {
    send(channel, value);
    if (channel === 'save-drafts') void app.call('drafts-saved', { unsaved: value as number });
  };
  const leave = async (button: number) => {
    const left = app.call('sign-out');
    const question = await until(() =>
      app.shell?.windows.find(({ path, closed }) => !closed && path.startsWith('/question/')),
    );
    await app.shell?.call(question, 'choose', button);
    return left;
  };
  assert.deepEqual(await leave(1), { ok: false, error: 'Du bist noch angemeldet.' });
  assert.equal((await app.state()).account?.username, 'Mira');
  assert.equal((await through(app, () => leave(0))).ok, true);
});

test('the app keeps passwords, tokens and codes to itself', async (t) => {
  const printed: string[] = [];
  for (const name of ['log', 'info', 'warn', 'error'] as const) {
    t.mock.method(console, name, (...said: unknown[]) => void printed.push(format(...said)));
  }
  const server = await openServer(t);
  const { email, password } = await layAccount(server, 'Mira');
  let app = await openApp(t, { server });
  const snapshots: unknown[] = [];
  const tokens: string[] = [];
  const enter = async (value: Requests['sign-in']['in']) => {
    snapshots.push(await through(app, () => app.call('sign-in', value)));
    tokens.push(tokenOf(app));
  };
  await enter({ action: 'login', email, password, rememberPassword: true });
  snapshots.push(await app.call('saved-login'), await app.call('manage-account', { action: 'me' }));
  snapshots.push(app.window.sent);
  await app.quit();
  app = await openApp(t, { server, dataDir: app.dataDir });
  const asked = await app.call('sign-in', { action: 'code-request', email });
  assert.ok(asked.ok && 'requestId' in asked);
  const code = await mailedCode(server, email);
  await enter({ action: 'code-login', requestId: asked.requestId, code });
  server.fail('/auth.php', { kind: 'status', status: 503 });
  await through(app, () => app.call('sign-out'));
  snapshots.push(await app.state(), app.window.sent);
  // No file comes or goes any more.
  await app.quit();

  const files = readdirSync(app.dataDir, { recursive: true, withFileTypes: true }).filter((file) => file.isFile());
  const places = [
    ...files.map(({ parentPath, name }) => [name, readFileSync(join(parentPath, name), 'latin1')] as const),
    ['the snapshots', JSON.stringify(snapshots)],
    ['the terminal', printed.join('\n')],
  ] as const;
  assert.ok(files.some(({ name }) => name === 'account-signout-queue.json'));
  for (const [place, text] of places) {
    for (const secret of [password, ...tokens]) assert.ok(!text.includes(secret), place);
    assert.doesNotMatch(text, new RegExp(`(?<![\\w.])${code}(?![\\w.])`), place);
  }
});
