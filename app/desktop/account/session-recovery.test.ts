import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { UserError } from '../../shared/user-error.ts';
import type { AccountSession } from '../settings/account-session.ts';
import { AccountOver } from './account-endpoint.ts';
import { createSessionRecovery } from './session-recovery.ts';

const ENDED = new UserError('Anmeldung abgelaufen. Bitte erneut anmelden.', { status: 401 });
const other401 = UserError.of('Anmeldung abgelaufen.', { status: 401 });
const session: AccountSession = { server: 'https://a.example/', token: 'one' };

function open(verify: () => unknown) {
  const now = { value: 0 };
  const state = { current: session as AccountSession | undefined, mayExpire: true, asked: 0 };
  const recovery = createSessionRecovery(
    {
      readSession: () => state.current,
      async verifySession() {
        state.asked++;
        return verify();
      },
      async expireSession() {
        if (state.mayExpire) state.current = undefined;
        return state.mayExpire;
      },
    },
    () => now.value,
  );
  return { recovery, state, now };
}
const fail = (error: unknown) => () => Promise.reject(error);

test('ten refused requests lead to one question, and each learns its own refusal', async () => {
  const { recovery, state, now } = open(() => ({ ok: true, user: { id: 'mira' } }));
  const refused = () => recovery.run(session, fail(other401));
  const all = await Promise.allSettled(Array.from({ length: 10 }, refused));
  assert.ok(all.every((each) => each.status === 'rejected' && each.reason === other401));
  assert.equal(state.asked, 1);
  now.value = 4999;
  assert.equal(await recovery.check(session), 'valid');
  now.value = 5000;
  await recovery.check(session);
  assert.equal(state.asked, 2);
});

test('whoever was shut out isn’t told that their time is over', async () => {
  const ends: SignInEnd[] = [];
  for (const error of [ENDED, new AccountOver('deleted', 401), new AccountOver('blocked', 401)]) {
    const recovery = createSessionRecovery({
      readSession: () => session,
      verifySession: fail(error),
      expireSession: async (_, end) => ends.push(end) > 0,
    });
    assert.equal(await recovery.check(session), 'expired');
  }
  assert.deepEqual(ends, ['expired', 'deleted', 'blocked']);
});

test('only one text of the server ends a sign-in; after anything else its token rests for 15 seconds', async () => {
  for (const [answer, expected] of [
    [fail(ENDED), 'expired'],
    [fail(other401), 'unavailable'],
    [fail(UserError.of(ENDED.message, { status: 403 })), 'unavailable'],
    [fail(new Error('unreachable')), 'unavailable'],
    [() => ({ ok: true, user: {} }), 'unavailable'],
  ] as const) {
    const { recovery, state, now } = open(answer);
    assert.equal(await recovery.check(session), expected);
    assert.equal(state.current === undefined, expected === 'expired');
    if (expected === 'expired') continue;
    await assert.rejects(
      recovery.run(session, async () => 'never'),
      /wird erneut geprüft/,
    );
    now.value = 15_000;
    assert.equal(await recovery.run(session, async () => 'goes'), 'goes');
  }
});

test('whoever signs out or comes in meanwhile is left alone', async () => {
  const { recovery, state } = open(() => {
    state.current = { ...session, token: 'two' };
    throw ENDED;
  });
  const checking = recovery.check(session);
  assert.equal(recovery.isBlocked(session), true);
  await assert.rejects(
    recovery.run(session, async () => 'never'),
    /hat sich geändert/,
  );
  assert.equal(await checking, 'stale');
  assert.equal(recovery.isBlocked({ ...session, token: 'two' }), false);

  const busy = open(fail(ENDED));
  busy.state.mayExpire = false;
  assert.equal(await busy.recovery.check(session), 'unavailable');
});
