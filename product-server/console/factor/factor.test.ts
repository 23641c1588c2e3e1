import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { PasskeyAnswer, PasskeyQuestion } from '../../../app/shared/account/passkey-actions.ts';
import { CONSOLE_ACTIONS } from '../../../app/shared/console/console-actions.ts';
import type { AuthenticatorSetup, TwoFactorStatus } from '../../../app/shared/console/factor-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { createDevice } from '../../../tests/passkey-device.ts';
import { giveFactor } from '../../../tests/second-factor.ts';
import { authenticatorCode } from '../../account/authenticator.ts';
import type { Request } from '../../endpoint.ts';
import { openLayers } from '../../server-actions.ts';

type Action = keyof ServerActions;
const EIGHT_HOURS = 8 * 3_600_000;

/** Mira runs the service since its start, Tomek got his role in the console. */
async function open() {
  const server = openAlone<Action>(openLayers, ['Mira=owner']);
  const [mira, tomek] = [await layAccount(server, 'Mira'), await layAccount(server, 'Tomek')];
  server.operators.roles.give(tomek.id, 'admin');
  const signIn = (account: { readonly id: string }) => {
    const { token } = server.accounts.signIn(account.id);
    const ask = (action: Action, fields: object = {}) => server.ask(action, fields, token);
    return {
      token,
      ask,
      status: async () => (await ask('admin-twofactor-status')).twoFactor as TwoFactorStatus,
      isLocked: async () => (await ask('admin-users', { offset: 0 })).status === 428,
      async passkey(
        action: Action,
        operation: string,
        answer: (question: PasskeyQuestion) => PasskeyAnswer,
        more = {},
      ) {
        const question = await ask(action, { passkeyOperation: `${operation}-options`, ...more });
        if (question.status !== 200) return question;
        const last = ['rename', 'remove'].includes(operation) ? operation : `${operation}-finish`;
        return ask(action, { passkeyOperation: last, ...more, ...answer(question as unknown as PasskeyQuestion) });
      },
    };
  };
  const log = () =>
    server.database
      .prepare('SELECT action, outcome FROM operator_log')
      .all()
      .map(({ action, outcome }) => `${action} ${outcome}`);
  return { ...server, mira, tomek, signIn, log };
}

test('while it is locked, and before there is anything to unlock it with, only what leads in does anything', async () => {
  const { signIn, tomek, mira, operators, ...server } = await open();
  const operations = {
    'admin-twofactor-enable': ['enroll-authorize-options', 'enroll-options', 'enroll-finish'],
    'admin-twofactor-verify': [
      'verify-options',
      'verify-finish',
      ...[
        'authenticator-on',
        'authenticator-off',
        'management-authenticator-on',
        'management-authenticator-off',
      ].flatMap((what) => [`${what}-options`, `${what}-finish`]),
    ],
    'admin-twofactor-recovery': [
      'recovery-options',
      'recovery-finish',
      'rename-options',
      'rename',
      'remove-options',
      'remove',
    ],
  } as Readonly<Record<string, readonly string[]>>;
  const passing = async (token: string) => {
    const all: string[] = [];
    for (const [action, row] of Object.entries(CONSOLE_ACTIONS)) {
      if (!('from' in row)) continue;
      for (const passkeyOperation of [undefined, ...(operations[action] ?? [])]) {
        const { status } = await server.ask(action as Action, { passkeyOperation }, token);
        if (status !== 428) all.push(passkeyOperation ?? action);
      }
    }
    return all;
  };
  const always = ['admin-control-access', 'admin-twofactor-status'];
  const unlocks = ['admin-twofactor-verify', 'verify-options', 'verify-finish'];
  const { token } = signIn(tomek);
  assert.deepEqual(await passing(token), [
    ...always,
    'admin-twofactor-begin',
    'admin-twofactor-cancel',
    'admin-twofactor-enable',
    ...unlocks,
  ]);
  giveFactor({ operators, clock: server.clock }, tomek.id);
  assert.deepEqual(await passing(token), [...always, ...unlocks]);
  const { twoFactor, role } = await server.ask('admin-status', {}, token);
  assert.deepEqual([twoFactor, role], [{ required: true, setupRequired: false }, 'admin']);
  assert.equal(await signIn(mira).isLocked(), false, 'from the server start');
});

test('an authenticator is set up within ten minutes, and from then on locks all other sign-ins', async () => {
  const { signIn, tomek, pass, clock, operators, accounts, log } = await open();
  const [here, there] = [signIn(tomek), signIn(tomek)];
  const begin = async () => (await here.ask('admin-twofactor-begin')).setup as AuthenticatorSetup;
  const enable = (secret: string, more = {}) =>
    here.ask('admin-twofactor-enable', { code: authenticatorCode(secret, clock.now()), codesSaved: true, ...more });
  const late = await begin();
  pass(600_001);
  assert.equal((await enable(late.secret)).status, 409);
  const setup = await begin();
  assert.match(setup.otpauth, /^otpauth:\/\/totp\/Tivora:Control%20Room%20Tomek\?/);
  assert.equal((await there.ask('admin-twofactor-enable', { code: '000000', codesSaved: true })).status, 409);
  assert.equal((await enable(setup.secret, { codesSaved: false })).status, 400);
  assert.equal((await enable(setup.secret, { code: '000000' })).status, 400);
  assert.equal((await enable(setup.secret)).status, 200);
  assert.equal((await enable(setup.secret)).status, 200, 'after a lost answer');
  assert.deepEqual([await here.isLocked(), await there.isLocked()], [false, true]);
  assert.equal(log().filter((row) => row.startsWith('admin-twofactor-enable')).length, 6);

  const code = authenticatorCode(setup.secret, clock.now() + 30_000);
  const both = await Promise.all([there, there].map(({ ask }) => ask('admin-twofactor-verify', { code })));
  assert.deepEqual(
    both.map(({ status }) => status),
    [200, 400],
  );
  assert.equal(await there.isLocked(), false);
  pass(EIGHT_HOURS);
  assert.deepEqual([await here.isLocked(), await there.isLocked()], [true, true]);

  for (const [at, lock] of [
    () => here.ask('admin-twofactor-lock'),
    async () => operators.roles.give(tomek.id, 'moderator'),
    async () => accounts.signInAnew(tomek.id, { password: 'x' }),
  ].entries()) {
    pass(60_000);
    await here.ask('admin-twofactor-verify', { code: authenticatorCode(setup.secret, clock.now()) });
    assert.equal(await here.isLocked(), false);
    await lock();
    assert.equal((await here.ask('admin-users', { offset: 0 })).status, at < 2 ? 428 : 401);
  }
});

test('a page that is loaded anew shows the enrolment that was begun; once it was used, there is another one', async () => {
  const { signIn, mira, clock } = await open();
  const { ask } = signIn(mira);
  const begin = async () => (await ask('admin-twofactor-begin')).setup as AuthenticatorSetup;
  const setup = await begin();
  assert.deepEqual(await begin(), setup);
  const code = (after = 0) => authenticatorCode(setup.secret, clock.now() + after);
  assert.equal((await ask('admin-twofactor-enable', { code: code(), codesSaved: true })).status, 200);
  assert.equal((await ask('admin-twofactor-disable', { code: code(30_000), confirmed: true })).status, 200);
  const next = await begin();
  assert.notEqual(next.secret, setup.secret);
  await ask('admin-twofactor-cancel');
  assert.notEqual((await begin()).secret, next.secret);
});

test('guessing ends for whoever stole a sign-in, and not for its owner', async () => {
  const { signIn, tomek, pass, log, ...server } = await open();
  const [own, stolen, second] = [signIn(tomek), signIn(tomek), signIn(tomek)];
  const factor = giveFactor(server, tomek.id, own.token);
  await own.ask('admin-twofactor-lock');
  const typed = ['code', 'recoveryCode'].flatMap((name) => Array.from({ length: 5 }, () => ({ [name]: '123456' })));
  for (const fields of typed) assert.equal((await stolen.ask('admin-twofactor-verify', fields)).status, 400);
  const unlock = (who: typeof own) => who.ask('admin-twofactor-verify', { code: factor.code() });
  assert.deepEqual([(await unlock(stolen)).status, (await unlock(second)).status], [429, 429]);
  pass(60_000);
  assert.equal((await unlock(own)).status, 200);
  pass(900_000);
  assert.equal((await unlock(second)).status, 200);
  assert.equal(log().filter((row) => row.startsWith('admin-twofactor-verify')).length, 14);
  const kept = JSON.stringify(server.database.prepare('SELECT * FROM operator_log').all());
  assert.equal(/123456/.test(kept), false);
});

test('passkeys unlock, are named and removed; the last one stays while nothing else unlocks', async () => {
  const { signIn, tomek, pass, ...server } = await open();
  const session = signIn(tomek);
  const factor = giveFactor(server, tomek.id, session.token);
  const code = () => {
    pass(30_000);
    return factor.code();
  };
  const [first, second] = [createDevice('P-256'), createDevice('ed25519')];
  const enrol = async (device: typeof first, proof: object) => {
    const question = await session.ask('admin-twofactor-enable', { passkeyOperation: 'enroll-options', ...proof });
    if (question.status !== 200) return question.status;
    const answer = device.create(question as unknown as PasskeyQuestion);
    return (
      await session.ask('admin-twofactor-enable', { passkeyOperation: 'enroll-finish', label: ' Büro ', ...answer })
    ).status;
  };
  assert.equal(await enrol(first, {}), 400);
  assert.equal(await enrol(first, { code: code() }), 200);
  const [passkey] = (await session.status()).passkeys;
  assert.equal(passkey?.label, 'Büro');

  // The answer comes by the other sign-in, from a device that lies, and twice.
  const otherSession = signIn(tomek);
  const asked = (await otherSession.ask('admin-twofactor-verify', { passkeyOperation: 'verify-options' })) as never;
  const finish = { passkeyOperation: 'verify-finish', ...first.get(asked) };
  assert.equal((await session.ask('admin-twofactor-verify', finish)).status, 400);
  assert.equal((await otherSession.ask('admin-twofactor-verify', finish)).status, 400);
  const lying = await otherSession.passkey('admin-twofactor-verify', 'verify', (question) =>
    first.get(question, { flags: 1 }),
  );
  assert.equal(lying.status, 400);
  assert.equal((await otherSession.passkey('admin-twofactor-verify', 'verify', first.get)).status, 200);
  assert.equal(await otherSession.isLocked(), false);

  // From now on, only passkeys unlock and manage.
  const turn = (what: string, more = {}) => session.passkey('admin-twofactor-verify', what, first.get, more);
  assert.equal((await turn('management-authenticator-off')).status, 400);
  assert.equal((await turn('management-authenticator-off', { code: code() })).status, 200);
  assert.equal((await turn('authenticator-off')).status, 200);
  const alone = await session.status();
  assert.deepEqual([alone.passkeyOnly, alone.passkeyManagementRequiresAuthenticator], [true, false]);
  for (const [action, fields] of [
    ['admin-twofactor-verify', { code: code() }],
    ['admin-twofactor-recovery', { code: code() }],
    ['admin-twofactor-disable', { code: code(), confirmed: true }],
  ] as const) {
    assert.notEqual((await session.ask(action, fields)).status, 200, action);
  }
  const remove = (device: typeof first, id = '') =>
    session.passkey('admin-twofactor-recovery', 'remove', device.get, { credentialId: id });
  assert.equal((await remove(first, passkey?.credentialId)).status, 409);
  const question = (await session.ask('admin-twofactor-enable', {
    passkeyOperation: 'enroll-authorize-options',
  })) as never;
  assert.equal(await enrol(second, first.get(question)), 200);
  assert.equal((await remove(second, passkey?.credentialId)).status, 200);
  assert.deepEqual([await session.isLocked(), await otherSession.isLocked()], [true, true]);
  assert.equal((await session.passkey('admin-twofactor-verify', 'verify', first.get)).status, 400);
  assert.equal((await session.passkey('admin-twofactor-verify', 'verify', second.get)).status, 200);
});

test('somebody who lost everything but a recovery code begins anew, and the server lets in who lost that, too', async () => {
  const { signIn, tomek, pass, operators, ...server } = await open();
  const session = signIn(tomek);
  const { recoveryCodes, code } = giveFactor({ operators, clock: server.clock }, tomek.id, session.token);
  const [first = '', second = ''] = recoveryCodes;
  const disable = (fields: object) => session.ask('admin-twofactor-disable', { confirmed: true, ...fields });
  assert.equal((await disable({ code: code() })).status, 409, 'compulsory');
  operators.factor.change(tomek.id, { unlocks: false, manages: false });
  for (const status of [200, 400]) {
    const recoveryCode = first.toUpperCase().replace('-', ' ');
    assert.equal((await session.ask('admin-twofactor-verify', { recoveryCode })).status, status);
  }
  const { canDisable, passkeyOnly, passkeyManagementRequiresAuthenticator, recoveryRemaining } = await session.status();
  assert.deepEqual(
    [canDisable, passkeyOnly, passkeyManagementRequiresAuthenticator, recoveryRemaining],
    [true, false, true, 9],
  );
  assert.equal((await disable({ recoveryCode: second })).status, 200);
  assert.deepEqual((await session.ask('admin-status')).twoFactor, { required: true, setupRequired: true });

  giveFactor({ operators, clock: server.clock }, tomek.id, session.token);
  server.accounts.change(tomek.id, { authenticator: 'on the same phone' });
  operators.resetFactor('tomek');
  assert.deepEqual((await session.ask('admin-status')).twoFactor, { required: true, setupRequired: true });
  assert.equal(server.accounts.find(tomek.id)?.authenticator, null);
  assert.throws(() => operators.resetFactor('Nobody'));

  // The server comes from a backup, without the key that sealed the secrets.
  giveFactor({ operators, clock: server.clock }, tomek.id, session.token);
  server.database.exec("UPDATE console_factors SET secret = x'00'");
  operators.unlocked.lock(session.token);
  for (const typed of [{ code: '123456' }, { recoveryCode: 'abcd-efgh' }])
    assert.match(String((await session.ask('admin-twofactor-verify', typed)).error), /--reset-factor/);
});

test('a ticket opens the protected console once, soon, and only as long as its sign-in', async () => {
  const { signIn, mira, pass, operators, accounts, ask } = await open();
  const session = signIn(mira);
  const issue = async () => String((await session.ask('admin-control-access')).ticket);
  const ticket = await issue();
  assert.deepEqual([operators.tickets.take(ticket), operators.tickets.take(ticket)], [session.token, undefined]);
  const late = await issue();
  pass(60_001);
  assert.equal(operators.tickets.take(late), undefined);
  const ended = await issue();
  accounts.signOut(session.token);
  assert.equal(operators.tickets.take(ended), undefined);
  assert.equal(
    (
      await ask(
        'admin-control-access',
        {},
        signIn({ id: (await layAccount({ accounts, levels: { keepQuiet() {} } as never }, 'Jonas')).id }).token,
      )
    ).status,
    403,
  );
});

test('what brings only a cookie is read by whoever has the right, and has unlocked the console', async () => {
  const { signIn, tomek, operators, ...server } = await open();
  const session = signIn(tomek);
  const jonas = signIn(await layAccount(server, 'Jonas'));
  const read = (token: string, right: Parameters<typeof operators.reader>[1] = 'admin-users') => {
    const request: Pick<Request, 'headers'> = { headers: { cookie: `__Host-tivora=${token}` } };
    try {
      return operators.reader(request, right).username;
    } catch (error) {
      return (error as { status?: number }).status;
    }
  };
  assert.deepEqual([read('0'.repeat(64)), read(jonas.token), read(session.token)], [401, 403, 428]);
  giveFactor({ operators, clock: server.clock }, tomek.id, session.token);
  assert.deepEqual([read(session.token), read(session.token, 'admin-user-update')], ['Tomek', 403]);
});
