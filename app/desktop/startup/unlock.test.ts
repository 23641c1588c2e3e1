import assert from 'node:assert/strict';
import { randomBytes } from 'node:crypto';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { desktopSecrets } from '../../../platform/system/desktop-secrets.ts';
import { keyringSecrets } from '../../../platform/system/key-secrets.ts';
import type { AskKeyring, KeyringAnswer } from '../../../platform/system/keyring.ts';
import type { Secrets } from '../../../platform/system/system.ts';
import type { ProductServer } from '../../../product-server/server.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { type MemoryApp, openApp, openServer, through } from '../../../tests/memory-app.ts';
import { temporary } from '../../../tests/temporary.ts';
import { until } from '../../../tests/waiting.ts';
import { recordIn } from '../../shared/is-record.ts';
import { layerFor } from '../../shared/layers/second-layer.ts';
import { layerOf } from '../../shared/workspace/layer-tabs.ts';
import { sealValue, unsealValue } from '../settings/encrypted-value.ts';

const KEY = randomBytes(32);

/** Starts the app on a desktop whose keyring gives these answers, one for each question. */
async function onDesktop(t: TestContext, server: ProductServer, dataDir: string, ...answers: unknown[]) {
  const ask: AskKeyring = async (how) => {
    const isOpen = answers[0] instanceof Uint8Array;
    if (how === 'look' && !isOpen) return 'refused';
    return (answers.shift() ?? assert.fail('asked once too often')) as KeyringAnswer | Promise<KeyringAnswer>;
  };
  const secrets = desktopSecrets(dataDir, keyringSecrets(ask));
  return { app: await openApp(t, { server, dataDir, secrets }), secrets };
}

/** Older versions had the keyring seal the pairing, too. */
function sealPairing(dataDir: string, secrets: Secrets, code: string): void {
  const file = join(dataDir, 'settings.json');
  const pairingToken = sealValue(secrets, code.replaceAll(' ', '').toLowerCase());
  writeFileSync(file, JSON.stringify({ ...recordIn(readFileSync(file, 'utf8')), pairingToken }));
}

/** Lets the page save what is typed there whenever the app wants to have it. */
function typeIn(app: MemoryApp, profile: string, key: string, text: string): void {
  const { window } = app;
  const send = window.send.bind(window);
  window.send = (channel, payload) => {
    send(channel, payload);
    if (channel !== 'save-drafts') return;
    void app.call('save-draft', { profile, key, value: { text } });
    void app.call('drafts-saved', payload as number);
  };
}

async function draftsOf(app: MemoryApp): Promise<unknown[]> {
  const { items } = (await app.call('drafts')) as { items: readonly { readonly value: { readonly text: string } }[] };
  return items.map(({ value }) => value.text).sort();
}

test('the window doesn’t wait for a locked keyring, and once that opens, everybody is back with every word', async (t) => {
  const server = await openServer(t);
  const mira = await layAccount(server, 'Mira');
  const dataDir = temporary();

  let { app, secrets } = await onDesktop(t, server, dataDir, KEY);
  const guest = await app.state();
  await app.call('save-draft', { profile: guest.profileKey, key: 'global', value: { text: 'Von gestern' } });
  const login = { action: 'login', email: mira.email, password: mira.password, rememberPassword: true } as const;
  await through(app, () => app.call('sign-in', login));
  const { profileKey: hers } = await app.state();
  await app.call('save-draft', { profile: hers, key: 'chat:a', value: { text: 'Von Mira' } });
  const { code } = await app.call('pairing-code');
  await app.quit();
  sealPairing(dataDir, secrets, code);

  const answer = Promise.withResolvers<KeyringAnswer>();
  ({ app, secrets } = await onDesktop(t, server, dataDir, answer.promise));
  const locked = await app.state();
  assert.deepEqual([locked.account, locked.paused, await draftsOf(app)], [null, true, []]);
  const typed = { profile: locked.profileKey, key: 'global', value: { text: 'Von heute' } };
  assert.equal((await app.call('save-draft', typed)).ok, false, 'nobody is told that it is safe');
  typeIn(app, locked.profileKey, 'global', 'Von heute');
  await through(app, async () => answer.resolve(KEY));
  const back = await app.state();
  assert.deepEqual([back.account?.username, back.profileKey, back.paused], ['Mira', hers, false]);
  assert.deepEqual(await draftsOf(app), ['Von Mira', 'Von gestern', 'Von heute'].sort());
  assert.equal((await app.call('pairing-code')).code, code);
  assert.equal((await app.call('saved-login')).email, mira.email);
});

test('a guest stays the same one, and goes on writing while the keyring opens', async (t) => {
  const server = await openServer(t);
  const dataDir = temporary();
  const guestKey = () => unsealValue(secrets, recordIn(readFileSync(join(dataDir, 'settings.json'), 'utf8'))?.guestKey);

  let { app, secrets } = await onDesktop(t, server, dataDir, KEY);
  const { profileKey: profile } = await app.state();
  await app.call('save-draft', { profile, key: 'global', value: { text: 'Von gestern' } });
  await app.quit();
  const before = guestKey();
  assert.match(before, /^[0-9a-f]{64}$/);

  const known = ['Von gestern'];
  for (const [text, isLoading] of [
    ['Von heute', false],
    ['Von eben', true],
  ] as const) {
    const answer = Promise.withResolvers<KeyringAnswer>();
    ({ app, secrets } = await onDesktop(t, server, dataDir, answer.promise));
    if (isLoading) app.window.fire('navigated');
    typeIn(app, profile, 'global', text);
    answer.resolve(KEY);
    known.push(text);
    await until(async () => (await draftsOf(app)).length === known.length);
    assert.deepEqual(await draftsOf(app), known.toSorted());
    assert.equal(app.window.loaded.length, 1, 'what stands in dialogues stays there');
    await app.quit();
    assert.equal(guestKey(), before);
  }
});

test('whoever has refused to open their keyring, or starts without a desktop, is still signed in the next time', async (t) => {
  const server = await openServer(t);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const dataDir = temporary();
  const start = async (...answers: KeyringAnswer[]) => (await onDesktop(t, server, dataDir, ...answers)).app;
  const signIn = (app: MemoryApp, { email, password }: typeof mira) =>
    app.call('sign-in', { action: 'login', email, password });
  const nameIn = async (app: MemoryApp) => (await app.state()).account?.username;

  let { app, secrets } = await onDesktop(t, server, dataDir, KEY);
  await through(app, () => signIn(app, mira));
  const { code } = await app.call('pairing-code');
  await app.quit();
  sealPairing(dataDir, secrets, code);
  const codes = new Set<string>();
  for (const away of [() => start('refused'), () => start('missing'), () => openApp(t, { server, dataDir })]) {
    app = await away();
    assert.equal(await nameIn(app), undefined);
    codes.add((await app.call('pairing-code')).code);
    await app.quit();
  }
  app = await start(KEY);
  assert.equal(await nameIn(app), 'Mira');
  codes.add((await app.call('pairing-code')).code);
  assert.equal(codes.size, 1, 'browsers needn’t be paired anew each time');
  await app.quit();

  // Somebody else wants to sign in, and is asked once more.
  app = await start('refused', 'refused', KEY);
  assert.match(((await signIn(app, jonas)) as { error?: string }).error ?? '', /nicht sicher speichern/);
  assert.equal((await signIn(app, jonas)).ok, true);
  // Between two pages, the window may ask for nothing.
  await until(async () => (await nameIn(app).catch(() => '')) === 'Jonas');
});

test('the page of a link stands there once the keyring opens, unless its reader has left it', async (t) => {
  const server = await openServer(t, 'tee.example');
  const mira = await layAccount(server, 'Mira');
  const dataDir = temporary();
  const login = { action: 'login', email: mira.email, password: mira.password } as const;
  const pageAt = (path: string) => `https://tee.example/${path}`;
  const comes = (app: MemoryApp, path: string, name?: string) =>
    until(async () => {
      // Between two pages, the window may ask for nothing.
      const { account, workspace } = (await app.state().catch(() => undefined)) ?? {};
      return account?.username === name && layerOf(workspace?.layerTarget) === layerFor(pageAt(path))?.id;
    });

  let { app } = await onDesktop(t, server, dataDir, KEY);
  await through(app, () => app.call('sign-in', login));
  for (const how of ['at-once', 'while-loading', 'by-hand', 'turned', 'closed']) {
    await app.call('open-layer', { url: pageAt('last') });
    await comes(app, 'last', 'Mira');
    await app.quit();

    const answer = Promise.withResolvers<KeyringAnswer>();
    ({ app } = await onDesktop(t, server, dataDir, answer.promise, KEY));
    if (how === 'while-loading') app.window.fire('navigated');
    app.window.on('navigated', () => void app.call('ui-ready'));
    const { id } = layerFor(pageAt(how)) ?? assert.fail();
    app.startAgain([`tivora://layer/${id}`]);
    if (how !== 'while-loading') await comes(app, how);
    if (how === 'turned') await app.call('open-layer', { url: pageAt('other') });
    if (how === 'closed') await app.call('layer-tab', { key: `embedded:${id}`, close: true });
    answer.resolve(how === 'by-hand' ? 'refused' : KEY);
    if (how === 'by-hand') {
      // The page that comes with the keyring stands already when the server answers, and goes again.
      server.fail('/auth.php', { kind: 'slow', milliseconds: 100 });
      await until(async () => (await app.call('sign-in', login)).ok);
      server.fail('/auth.php');
    }
    const isLeft = how === 'turned' || how === 'closed';
    await comes(app, isLeft ? 'last' : how, 'Mira');
    // What comes again would be there before the next link.
    app.startAgain([`tivora://layer/${layerFor(pageAt('next'))?.id}`]);
    await comes(app, 'next', 'Mira');
    const { layerWindows } = await app.state();
    assert.equal(
      layerWindows.some(({ key }) => key === `embedded:${id}`),
      !isLeft,
      how,
    );
  }
});
