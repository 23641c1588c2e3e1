// Coming and going in every order, against a server that answers when the test says so.
import assert from 'node:assert/strict';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import { temporary } from '../../../tests/temporary.ts';
import { settled } from '../../../tests/waiting.ts';
import { OFFICIAL_CHAT } from '../../shared/build-settings.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import type { SaveSettings } from '../settings/save-settings.ts';
import { createCalls } from '../windows/gate.ts';
import { createAccount } from './account-area.ts';
import { createSignOutQueue } from './sign-out-queue.ts';

const token = (letter: string) => letter.repeat(64);
const mira = { id: '1'.repeat(32), username: 'Mira' };
const signedIn = (letter: string) => ({ ok: true, token: token(letter), user: mira });
const challenge = { ok: true, needsAuthenticator: true, authenticatorChallenge: token('c'), expiresIn: 300 };
const login = { action: 'login', email: 'mira@post.example', password: 'Mira mag Tee' };
const code = { action: 'authenticator-login', challenge: token('c'), code: '123456' };

type Answer = object | Error;

function open() {
  const dataDir = temporary();
  const secrets = fileSecrets(dataDir);
  const config = {
    serverUrl: OFFICIAL_CHAT,
    accountToken: '',
    accountServer: '',
    account: null,
    name: 'Gast',
    guestName: 'Früher',
  } as AppSettings;
  const pendingAnswers: ((answer: Answer) => void)[] = [];
  const state = { switches: 0, diskFull: false, serverAway: true, isWriting: false, logouts: [] as string[] };
  const change = (fields: Partial<AppSettings>) => {
    if (state.diskFull) throw UserError.of('No space');
    Object.assign(config, fields);
  };
  const save = Object.assign(() => {}, { quietly() {}, change }) as SaveSettings;
  const nothing = () => {};
  const account = createAccount({
    dataDir,
    secrets,
    canSeal: async () => secrets.available(),
    config,
    save,
    log: nothing,
    isQuitting: () => false,
    openAddress: async () => {},
    openInApp: async () => {},
    comeForward: nothing,
    tell: nothing,
    saveDrafts: async () => {},
    mayLeave: async () => !state.isWriting,
    switchProfile: () => state.switches++,
    reconnect: nothing,
    push: nothing,
    ask: (async (_server: string, action: string, _fields: object, token = '') => {
      if (action === 'logout') {
        state.logouts.push(token);
        if (state.serverAway) throw UserError.of('Away');
        return {};
      }
      const answer = await new Promise<Answer>((done) => pendingAnswers.push(done));
      if (answer instanceof Error) throw answer;
      return answer;
    }) as never,
  });
  const run = createCalls(account.requests as never);
  const call = async (name: Parameters<typeof run>[0], value?: unknown) =>
    (await run(name, value, 'main')) as { ok: boolean; error?: string; status?: number };
  const reply = (answer: Answer, to = 0) => (pendingAnswers.splice(to, 1)[0] ?? assert.fail('Nobody asked'))(answer);
  return {
    account,
    dataDir,
    config,
    state,
    call,
    reply,
    /** Asks, and is answered. */
    async ask(value: object, answer: Answer, name: 'sign-in' | 'manage-account' = 'sign-in') {
      const asked = call(name, value);
      await settled();
      reply(answer);
      return asked;
    },
    /** A sign-in that its server has to end. */
    ends: (letter: string) => state.logouts.includes(token(letter)),
    queue: createSignOutQueue({ file: join(dataDir, 'account-signout-queue.json'), secrets, log: nothing } as never),
  };
}

test('a password is kept only as its owner wishes, also when an authenticator comes in between', async () => {
  const { ask, call, config } = open();
  const saved = async () => ((await call('saved-login')) as { email?: string }).email;
  assert.deepEqual(await ask({ ...login, rememberPassword: true }, challenge), challenge);
  assert.equal(await saved(), undefined);
  assert.equal((await call('sign-in', { ...code, code: '12345' })).ok, false, 'nobody is asked');
  assert.equal((await ask(code, UserError.of('Wrong', { status: 403 }))).status, undefined);
  assert.deepEqual(await ask(code, signedIn('a')), { ok: true, credentialSaved: true });
  assert.equal(await saved(), login.email);
  assert.deepEqual([config.name, config.guestName], ['Mira', 'Gast']);

  await ask(login, signedIn('b'));
  assert.equal(await saved(), login.email);
  await ask({ ...login, rememberPassword: false }, signedIn('d'));
  assert.equal(await saved(), undefined);
  assert.deepEqual(await call('use-saved-login'), {
    ok: false,
    error: 'Keine sicher gespeicherte Anmeldung für diesen Server vorhanden.',
  });
});

test('a kept password goes once the server says that it no longer fits, and for no other reason', async () => {
  const { ask, call, reply } = open();
  const saved = async () => ((await call('saved-login')) as { saved?: boolean }).saved;
  await ask({ ...login, rememberPassword: true }, signedIn('a'));
  for (const [refusal, stays] of [
    ['Dein Zugang ist gesperrt.', true],
    ['E-Mail-Adresse oder Passwort stimmt nicht.', false],
  ] as const) {
    const used = call('use-saved-login');
    await settled();
    reply(UserError.of(refusal, { status: 403 }));
    assert.deepEqual([(await used).error, await saved()], [refusal, stays]);
  }
});

test('somebody who has typed something in a website may stay with it, and signs neither in nor out', async () => {
  const { ask, call, config, state, ends } = open();
  state.isWriting = true;
  assert.equal((await ask(login, signedIn('a'))).error, 'Die Anmeldung wurde abgebrochen.');
  assert.deepEqual([config.accountToken, state.switches, ends('a')], ['', 0, true]);
  state.isWriting = false;
  await ask(login, signedIn('b'));
  state.isWriting = true;
  assert.equal((await call('sign-out')).error, 'Du bist noch angemeldet.');
  assert.deepEqual([config.accountToken, state.switches], [token('b'), 1]);
});

test('no sign-in stays open that nobody here can end', async () => {
  const late = open();
  const coming = late.call('sign-in', login);
  await settled();
  late.config.serverUrl = 'https://other.example/';
  late.reply(signedIn('a'));
  assert.match((await coming).error ?? '', /Server wurde inzwischen gewechselt/);
  assert.deepEqual([late.config.accountToken, late.ends('a')], ['', true]);

  const cancelled = open();
  await cancelled.ask(login, challenge);
  const completing = cancelled.call('sign-in', code);
  await settled();
  await cancelled.call('sign-in', { action: 'authenticator-cancel', challenge: token('c') });
  cancelled.reply(signedIn('a'));
  assert.equal((await completing).error, 'Die Anmeldung wurde abgebrochen.');
  assert.deepEqual([cancelled.state.switches, cancelled.ends('a')], [0, true]);

  const full = open();
  full.state.diskFull = true;
  assert.equal((await full.ask(login, signedIn('a'))).error, 'No space');
  assert.deepEqual([full.config.account, full.ends('a')], [null, true]);

  const again = open();
  await again.ask(login, signedIn('a'));
  await again.ask(login, signedIn('b'));
  assert.deepEqual([again.config.accountToken, again.ends('a'), again.ends('b')], [token('b'), true, false]);
});

test('one thing at a time; who wants to leave doesn’t finish coming in', async () => {
  const { ask, call, reply, config, state } = open();
  await ask(login, challenge);
  const first = call('sign-in', { action: 'code-request', email: login.email });
  for (const [name, value] of [
    ['sign-in', login],
    ['manage-account', { action: 'me' }],
    ['sign-out', undefined],
    ['use-saved-login', undefined],
  ] as const) {
    assert.equal((await call(name, value)).error, 'Bitte den laufenden Vorgang abwarten.', name);
  }
  // Typing an address waits for nobody.
  const proposed = call('sign-in', { action: 'address-suggest', query: 'Ufer' });
  reply({ ok: true, requestId: 'r' });
  reply({ ok: true, suggestions: [] });
  assert.deepEqual(await first, { ok: true, requestId: 'r' });
  assert.deepEqual(await proposed, { ok: true, suggestions: [] });
  const long = await call('sign-in', { action: 'address-suggest', query: 'x'.repeat(2048) });
  assert.equal(long.error, 'Bitte die Kontofelder prüfen.');
  assert.match((await call('sign-in', code)).error ?? '', /starte die Anmeldung neu/);

  await ask(login, signedIn('a'));
  assert.deepEqual(await call('sign-out'), { ok: true, revocationPending: true });
  assert.deepEqual([config.accountToken, config.account, config.name, state.switches], ['', null, 'Gast', 2]);
  config.name = 'Neuer Gast';
  assert.deepEqual(await call('sign-out'), { ok: true, revocationPending: true });
  assert.deepEqual([config.name, state.switches], ['Neuer Gast', 2]);
});

test('nobody waits for a question that only reads, and its late answer takes nothing back', async () => {
  const { ask, call, reply, config } = open();
  await ask(login, signedIn('a'));
  const older = { ok: true, user: mira };
  const look = call('manage-account', { action: 'me' });
  const change = call('manage-account', { action: 'profile' });
  reply({ ok: true, user: { ...mira, email: 'neu@post.example' } }, 1);
  await change;
  reply(older);
  await look;
  assert.equal(config.account?.email, 'neu@post.example');

  const looking = call('manage-account', { action: 'me' });
  assert.deepEqual(await call('sign-out'), { ok: true, revocationPending: true });
  reply(older);
  assert.equal((await looking).ok, false);
  assert.equal(config.account, null);
});

test('what a reply tells of the account is taken only when it is sound', async () => {
  const { ask, config, ends } = open();
  const manage = (value: object, answer: Answer) => ask(value, answer, 'manage-account');
  await ask(login, signedIn('a'));
  const email = 'neu@post.example';
  for (const reply of [
    {},
    { user: null, token: 'x' },
    { user: { id: mira.id } },
    { user: { ...mira, id: '2'.repeat(32) }, token: token('b') },
  ]) {
    assert.deepEqual(await manage({ action: 'me' }, { ok: true, ...reply }), { ok: true, user: mira });
    assert.equal(config.accountToken, token('a'));
  }
  await manage({ action: 'me' }, { ok: true, user: { ...mira, email }, token: token('b') });
  assert.deepEqual([config.account?.email, config.accountToken, ends('a')], [email, token('b'), true]);
  // The page needs the plan, too, and never gets a token.
  const membership = { verified: true };
  const user = { ...mira, email: login.email };
  assert.deepEqual(
    await manage({ action: 'membership-status' }, { ok: true, membership, user, token: config.accountToken }),
    { ok: true, membership, user },
  );
  assert.equal(config.account?.email, login.email);
  const refused = (status: number) => manage({ action: 'me' }, UserError.of('No', { status }));
  assert.deepEqual([(await refused(401)).status, (await refused(403)).status], [401, undefined]);
  assert.deepEqual(await manage({ action: 'delete' }, { ok: true }), { ok: true, user: null });
  assert.deepEqual([config.account, ends('b')], [null, false]);
});

test('fields that can’t be right never leave the app', async () => {
  const { call } = open();
  for (const value of [
    undefined,
    { action: 'me' },
    { ...login, email: `${'m'.repeat(242)}@post.example` },
    { ...login, password: '…'.repeat(5462) },
    { action: 'code-login', filler: 'x'.repeat(65_536) },
  ]) {
    assert.equal((await call('sign-in', value)).error, 'Bitte die Kontofelder prüfen.');
  }
  assert.equal((await call('manage-account', { action: 'login' })).error, 'Bitte die Kontofelder prüfen.');
  assert.equal((await call('manage-account', { action: 'me' })).error, 'Bitte anmelden.');
});

test('killed while it signed out, the app starts signed out', async () => {
  const { account, ask, config, queue, state } = open();
  await ask(login, signedIn('a'));
  queue.add({ server: OFFICIAL_CHAT, token: token('a') });
  account.start();
  assert.deepEqual([config.accountToken, config.name, state.switches], ['', 'Gast', 2]);
  await settled();
  account.stop();
});

test('somebody who signs out on a full disk goes as soon as the server knows it', async () => {
  const { ask, call, config, dataDir, state } = open();
  await ask(login, signedIn('a'));
  // Without its folder, the app can't write anything any more.
  rmSync(dataDir, { recursive: true });
  assert.equal((await call('sign-out')).error, 'Away');
  assert.equal(config.accountToken, token('a'));
  state.serverAway = false;
  assert.deepEqual(await call('sign-out'), { ok: true, revocationPending: false });
  assert.equal(config.accountToken, '');
});
