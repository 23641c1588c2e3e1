import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ACCOUNT_ACTIONS, type AccountActions } from '../../app/shared/account/account-actions.ts';
import type { PersonalData } from '../../app/shared/account/account-record.ts';
import { layAccount, PERSONAL_DATA } from '../../tests/accounts.ts';
import { type Answer, openAlone } from '../../tests/endpoint.ts';
import { openAccount } from './actions.ts';
import { authenticatorCode, stepOf } from './authenticator.ts';

const MINUTE = 60_000;
const TOKEN = /^[0-9a-f]{64}$/;

type Action = keyof AccountActions;
const openEndpoint = () => openAlone<Action>(openAccount);

const registration = (username: string, email: string, profile: Partial<PersonalData> = {}) => ({
  profileVersion: 2,
  accountType: 'private',
  email,
  username,
  password: 'Zehn Zeichen',
  passwordConfirmation: 'Zehn Zeichen',
  profile: { ...PERSONAL_DATA, ...profile },
  honeypot: '',
});

test('an account begins with its code, and lasts until its owner signs out', async () => {
  const { ask, code, letters, accounts } = openEndpoint();
  const asked = await ask('register-code', registration('Mira', ' Mira@Post.example'));
  assert.equal(accounts.byEmail('mira@post.example'), undefined);
  // Meanwhile somebody else is quicker with the name.
  const second = await ask('register-code', registration('mIRA', 'other@post.example'));
  const secondCode = code();
  const { token, user } = await ask('code-login', { requestId: asked.requestId, code: letters[0]?.code });
  assert.match(String(token), TOKEN);
  const { id } = user as { id: string };
  assert.deepEqual(user, {
    id,
    username: 'Mira',
    email: 'mira@post.example',
    emailVerified: true,
    accountType: 'private',
    authenticator: false,
    session: { preview: false, untilLogout: true },
    usageAgeGroup: '30-44',
    createdAt: Date.parse('2026-05-04T12:00:00Z') / 1000,
  });
  const again = await ask('code-login', { requestId: asked.requestId, code: letters[0]?.code });
  assert.deepEqual(again, { status: 409, error: 'Zu dieser E-Mail-Adresse gibt es schon ein Konto.' });
  assert.equal((await ask('code-login', { requestId: second.requestId, code: secondCode })).status, 409);
  assert.equal((await ask('register-code', registration('MIRA', 'third@post.example'))).status, 409);

  assert.deepEqual((await ask('me', {}, token)).user, user);
  const moved = { ...PERSONAL_DATA, city: 'Hamburg' };
  assert.equal((await ask('profile', { profile: moved }, token)).status, 200);
  assert.deepEqual((await ask('profile-read', {}, token)).profile, moved);
  assert.equal((await ask('profile', { profile: { ...moved, lastName: 'Wolf' } }, token)).status, 403);
  assert.equal((await ask('logout', {}, token)).status, 200);
  assert.deepEqual(await ask('me', {}, token), { status: 401, error: 'Anmeldung abgelaufen. Bitte erneut anmelden.' });
});

test('what no account can have is refused', async () => {
  const { ask } = openEndpoint();
  const good = registration('Mira', 'mira@post.example');
  for (const wrong of [
    { email: 'mira@post@example' },
    { email: `${'m'.repeat(250)}@a.de` },
    { username: 'mi' },
    { username: '.mira' },
    { username: 'Mira Wolff' },
    { password: 'neun Zei.', passwordConfirmation: 'neun Zei.' },
    { passwordConfirmation: 'zehn Zeichen' },
    { password: 'ä'.repeat(8193), passwordConfirmation: 'ä'.repeat(8193) },
    { profile: { ...PERSONAL_DATA, birthDate: '2001-02-29' } },
    { profile: { ...PERSONAL_DATA, birthDate: '1899-12-31' } },
    { profile: { ...PERSONAL_DATA, firstName: ' ' } },
    // Letters that show nothing: their owner would be in every chat without a name.
    { profile: { ...PERSONAL_DATA, firstName: '\u3164' } },
    { profile: { ...PERSONAL_DATA, city: 'x'.repeat(151) } },
    { accountType: 'organization' },
  ]) {
    assert.equal((await ask('register-code', { ...good, ...wrong })).status, 400, JSON.stringify(wrong).slice(0, 80));
  }
  assert.equal((await ask('register' as Action, good)).status, 400);
  for (const [action, traits] of Object.entries(ACCOUNT_ACTIONS)) {
    assert.equal((await ask(action as Action, {}, '0'.repeat(64))).status, 401, action);
    if (traits.for !== 'anybody') assert.equal((await ask(action as Action)).status, 401, action);
  }
});

test('no new account speaks for the service by its name', async () => {
  const { ask } = openEndpoint();
  const statuses = ['Tivora-Team37', 'mein.T-i.vora', 'Viktoria'].map(
    async (name) => (await ask('register-code', registration(name, 'mira@post.example'))).status,
  );
  assert.deepEqual(await Promise.all(statuses), [409, 409, 200]);
});

test('nobody learns who has an account', async () => {
  const endpoint = openEndpoint();
  const { ask, letters, pass } = endpoint;
  await layAccount(endpoint, 'Mira');
  const withoutId = ({ requestId, ...reply }: Answer) => ({ ...reply, requestId: String(requestId).length });
  for (const [action, fields] of [
    ['code-request', {}],
    ['password-reset-request', {}],
    ['register-code', registration('Jonas', '')],
  ] as const) {
    const known = await ask(action, { ...fields, email: 'mira@post.example' });
    const unknown = await ask(action, { ...fields, email: 'nobody@post.example' });
    assert.deepEqual(withoutId(known), withoutId(unknown), action);
    assert.equal(known.status, 200);
  }
  // A machine that fills in every field learns nothing either.
  const trapped = await ask('register-code', { ...registration('Jonas', 'm@post.example'), honeypot: 'cheap!' });
  assert.deepEqual(withoutId(trapped), withoutId(await ask('register-code', registration('Jonas', 'n@post.example'))));
  // Anyone who registers again gets to know what the matter is, but no code.
  assert.deepEqual(
    letters.map(({ to, code }) => [to, code?.length]),
    [
      ['mira@post.example', 6],
      ['mira@post.example', 6],
      ['mira@post.example', undefined],
      ['nobody@post.example', 6],
      ['n@post.example', 6],
    ],
  );
  pass(MINUTE);
  const wrong = await ask('login', { email: 'mira@post.example', password: 'x' });
  assert.deepEqual(await ask('login', { email: 'nobody@post.example', password: 'x' }), wrong);
  assert.equal(wrong.status, 403);
});

test('a mailed code counts once, and for ten minutes', async () => {
  const endpoint = openEndpoint();
  const { ask, pass, code, letters } = endpoint;
  const { email } = await layAccount(endpoint, 'Mira');
  const request = async () => String((await ask('code-request', { email })).requestId);
  const enter = async (requestId: string, given = code()) =>
    (await ask('code-login', { requestId, code: given })).status;
  const wrong = () => code().replace(/./g, (digit) => String((Number(digit) + 1) % 10));

  const once = await request();
  assert.deepEqual([await enter(once), await enter(once)], [200, 403]);
  assert.equal((await ask('code-request', { email })).status, 429, 'the next one has to wait');
  pass(MINUTE / 2);
  const late = await request();
  pass(10 * MINUTE);
  assert.equal(await enter(late), 403);
  const guessed = await request();
  for (let tries = 0; tries < 5; tries++) assert.equal(await enter(guessed, wrong()), 403);
  assert.equal(await enter(guessed), 403);
  for (let mails = letters.length; mails < 10; mails++) {
    pass(MINUTE);
    await request();
  }
  pass(MINUTE);
  assert.equal((await ask('code-request', { email })).status, 429, 'ten an hour');
  pass(60 * MINUTE);
  assert.equal(await enter(await request()), 200);
});

test('an account without a password gets one with its first code', async () => {
  const { ask, code, accounts } = openEndpoint();
  const email = 'mira@post.example';
  accounts.add({ username: 'Mira', email, password: null, profile: PERSONAL_DATA });
  const { requestId } = await ask('code-request', { email });
  const entered = { requestId, code: code() };
  assert.equal((await ask('code-login', entered)).needsPassword, true);
  const short = { password: 'kurz', passwordConfirmation: 'kurz' };
  assert.equal((await ask('code-login', { ...entered, ...short })).status, 400);
  const password = 'lang genug';
  const done = await ask('code-login', { ...entered, password, passwordConfirmation: password });
  assert.match(String(done.token), TOKEN);
  assert.match(String((await ask('login', { email, password })).token), TOKEN);
});

test('guessing ends after ten wrong ones, also when they come at once; mailed codes still work', async () => {
  const endpoint = openEndpoint();
  const { ask, code, pass } = endpoint;
  const { id, email, password } = await layAccount(endpoint, 'Mira');
  const { token } = endpoint.accounts.signIn(id);
  const login = async (given: string) => (await ask('login', { email, password: given })).status;
  const all = await Promise.all(Array.from({ length: 12 }, (_, index) => login(`${index}`)));
  assert.deepEqual(all, [...Array(10).fill(403), 429, 429]);
  assert.equal(await login(password), 429);
  const inside = await ask('authenticator-begin', { currentPassword: password }, token);
  assert.equal(inside.status, 200, 'who is signed in looks after the account meanwhile');
  const { requestId } = await ask('code-request', { email });
  assert.match(String((await ask('code-login', { requestId, code: code() })).token), TOKEN);
  pass(15 * MINUTE);
  assert.equal(await login(password), 200);
});

test('a phone may go half a minute wrong, and no code counts after one that came later', () => {
  const secret = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
  const taken = (last: number) =>
    [-2, -1, 0, 1, 2].map((ahead) => stepOf(authenticatorCode(secret, (10 + ahead) * 30_000), secret, 314_000, last));
  assert.deepEqual(taken(0), [undefined, 9, 10, 11, undefined]);
  assert.deepEqual(taken(10), [undefined, undefined, undefined, 11, undefined]);
});

test('no stranger locks an owner out, or ends the codes that they wait for', async () => {
  const endpoint = openEndpoint();
  const { ask, askFrom, code } = endpoint;
  const { email, password } = await layAccount(endpoint, 'Mira');
  const guess = (from: string, given = 'x') => {
    const appeal = { operation: 'status', kind: 'account', email: 'mira', password: given, body: '' };
    return askFrom(from)('access-appeal', appeal);
  };
  const { requestId } = await ask('code-request', { email });
  const own = code();
  const stranger = askFrom('stranger');
  for (let time = 0; time < 10; time++) assert.equal((await guess('stranger')).status, 403);
  assert.equal((await guess('stranger', password)).status, 429);
  assert.equal((await ask('login', { email, password })).status, 200);

  const theirs = await stranger('code-request', { email });
  assert.equal((await stranger('code-request', { email })).status, 429);
  for (let time = 0; time < 5; time++) await stranger('code-login', { requestId: theirs.requestId, code: 'x' });
  // Codes that owners wait for are kept in memory, beside what strangers leave there.
  for (const action of ['code-request', 'desktop-request', 'passkey-login-options'] as const) {
    const flood = Array.from({ length: 2010 }, (_, index) =>
      stranger(action, { email: `m${index}@post.example`, challenge: 'a'.repeat(64) }),
    );
    assert.equal((await Promise.all(flood)).at(-1)?.status, 429, action);
  }
  assert.equal((await ask('code-login', { requestId, code: own })).status, 200);

  // All networks together have a limit, too, or many machines could guess what a single one can't.
  for (let machine = 0; machine < 29; machine++) {
    for (let time = 0; time < 10; time++) await guess(`machine ${machine}`);
  }
  assert.equal((await guess('one more', password)).status, 429);
});

test('somebody who tries many accounts has no more guesses for that', async () => {
  const endpoint = openEndpoint();
  const { ask, askFrom, code } = endpoint;
  const { email, password } = await layAccount(endpoint, 'Mira');
  const stranger = askFrom('stranger');
  const statuses = async (action: Action, fields: object) =>
    Promise.all([stranger, ask].map(async (from) => (await from(action, fields)).status));

  for (let account = 0; account < 20; account++) {
    const { requestId } = await stranger('code-request', { email: `m${account}@post.example` });
    for (let time = 0; time < 5; time++) await stranger('code-login', { requestId, code: '000000' });
  }
  const { requestId } = await stranger('code-request', { email });
  assert.deepEqual(await statuses('code-login', { requestId, code: code() }), [429, 200]);

  for (let account = 0; account < 30; account++) {
    const otherSignIn = await layAccount(endpoint, `Jonas${account}`);
    for (let time = 0; time < 10; time++) await stranger('login', { email: otherSignIn.email, password: 'x' });
  }
  assert.deepEqual(await statuses('login', { email, password }), [429, 200]);
});

test('with an authenticator a password is half of it', async () => {
  const endpoint = openEndpoint();
  const { ask, clock, pass } = endpoint;
  // An example from the standard: 59 seconds after 1970.
  assert.equal(authenticatorCode('GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ', 59_000), '287082');
  const { email, password } = await layAccount(endpoint, 'Mira');
  const first = await ask('login', { email, password });
  const { secret } = await ask('authenticator-begin', { currentPassword: password }, first.token);
  const appCode = (ahead = 0) => authenticatorCode(String(secret), clock.now() + ahead);
  assert.equal((await ask('authenticator-confirm', { code: appCode(-90_000) }, first.token)).status, 403);
  // Here and below, the first answer was lost.
  for (const _ of [1, 2]) {
    assert.equal((await ask('authenticator-confirm', { code: appCode() }, first.token)).status, 200);
  }

  const challenge = async () => {
    const { status, token, expiresIn, ...asked } = await ask('login', { email, password });
    assert.deepEqual([status, token, expiresIn, asked.needsAuthenticator], [200, undefined, 300, true]);
    return String(asked.authenticatorChallenge);
  };
  const answer = async (challenge: string, code: string) =>
    (await ask('authenticator-login', { challenge, code })).status;
  assert.equal(await answer(await challenge(), appCode()), 403, 'each code counts once');
  const open = await challenge();
  assert.equal(await answer(open, appCode(30_000)), 200);
  pass(MINUTE);
  assert.equal(await answer(open, appCode()), 403);
  const guessed = await challenge();
  for (let tries = 0; tries < 5; tries++) assert.equal(await answer(guessed, appCode(MINUTE * 5)), 403);
  assert.equal(await answer(guessed, appCode()), 403);
  const late = await challenge();
  pass(5 * MINUTE);
  assert.equal(await answer(late, appCode()), 403);
  const removal = { currentPassword: password, code: appCode() };
  for (const _ of [1, 2]) assert.equal((await ask('authenticator-remove', removal, first.token)).status, 200);
  assert.match(String((await ask('login', { email, password })).token), TOKEN);
});

test('a new password or address ends every other sign-in', async () => {
  const endpoint = openEndpoint();
  const { ask, code, letters, pass } = endpoint;
  const { email, password: currentPassword } = await layAccount(endpoint, 'Mira');
  const other = await ask('login', { email, password: currentPassword });
  const ownSignIn = await ask('login', { email, password: currentPassword });
  const password = 'Noch mehr Tee';
  const twice = { password, passwordConfirmation: password };
  assert.equal((await ask('password', { ...twice, currentPassword: password }, ownSignIn.token)).status, 403);
  const changed = await ask('password', { ...twice, currentPassword }, ownSignIn.token);
  const statusesOf = async (...tokens: readonly unknown[]) =>
    (await Promise.all(tokens.map((token) => ask('me', {}, token)))).map(({ status }) => status);
  assert.deepEqual(await statusesOf(other.token, ownSignIn.token, changed.token), [401, 401, 200]);
  // The answer was lost.
  const again = await ask('password', { ...twice, currentPassword }, changed.token);

  const newEmail = 'mira.wolff@post.example';
  const { requestId } = await ask('email-change-request', { email: newEmail, currentPassword: password }, again.token);
  const [oldCode, newCode] = letters.slice(-2).map((letter) => letter.code);
  const codes = { requestId, oldCode, newCode };
  assert.equal((await ask('email-change-confirm', { ...codes, newCode: oldCode }, again.token)).status, 403);
  const moved = await ask('email-change-confirm', codes, again.token);
  assert.equal((moved.user as { email: string }).email, newEmail);
  assert.deepEqual(await statusesOf(again.token, moved.token), [401, 200]);

  pass(MINUTE);
  const reset = await ask('password-reset-request', { email: newEmail });
  const confirmed = {
    requestId: reset.requestId,
    code: code(),
    password: 'Wieder neu!',
    passwordConfirmation: 'Wieder neu!',
  };
  const another = { password: 'Noch anders!', passwordConfirmation: 'Noch anders!' };
  const confirm = async (more = {}) => (await ask('password-reset-confirm', { ...confirmed, ...more })).status;
  // The second answer is for anyone who never got the first.
  assert.deepEqual([await confirm(), await confirm(), await confirm(another)], [200, 200, 403]);
  assert.deepEqual(await statusesOf(moved.token), [401]);
  assert.equal((await ask('login', { email: newEmail, password: 'Wieder neu!' })).status, 200);
});
