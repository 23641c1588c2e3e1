import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AccountActions } from '../../app/shared/account/account-actions.ts';
import type { PasskeyQuestion } from '../../app/shared/account/passkey-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { createDevice } from '../../tests/passkey-device.ts';
import { openAccount } from './actions.ts';

test('a passkey signs in its owner, authenticator app or not; a device that lies lets nobody in', async () => {
  const endpoint = openAlone<keyof AccountActions>(openAccount);
  const { ask, pass, accounts } = endpoint;
  const { id, password } = await layAccount(endpoint, 'Mira', { authenticator: true });
  const { token } = accounts.signIn(id);
  const question = async (action: 'passkey-login-options' | 'passkey-register-options', fields = {}) =>
    (await ask(action, fields, action === 'passkey-login-options' ? undefined : token)) as unknown as PasskeyQuestion;
  const adding = () => question('passkey-register-options', { currentPassword: password });
  assert.equal((await ask('passkey-register-options', { currentPassword: 'x' }, token)).status, 403);

  for (const curve of ['P-256', 'ed25519'] as const) {
    const device = createDevice(curve);
    for (const lie of [{ origin: 'https://evil.example' }, { host: 'evil.example' }, { flags: 0x41 }]) {
      assert.equal((await ask('passkey-register-verify', device.create(await adding(), lie), token)).status, 403);
    }
    assert.equal((await ask('passkey-register-verify', device.create(await adding()), token)).status, 200);

    const first = await question('passkey-login-options');
    const answer = device.get(first);
    const { user, status } = await ask('passkey-login-verify', answer);
    assert.deepEqual([status, (user as { username: string }).username], [200, 'Mira']);
    assert.equal((await ask('passkey-login-verify', answer)).status, 403, 'once');
    for (const lie of [
      { origin: 'https://www.tivora.example' },
      { host: 'evil.example' },
      { type: 'webauthn.create' },
      { flags: 0x01 },
      { challenge: 'x' },
      { counter: 1 },
    ]) {
      const asked = await question('passkey-login-options');
      assert.equal((await ask('passkey-login-verify', device.get(asked, lie))).status, 403, JSON.stringify(lie));
    }
    const late = await question('passkey-login-options');
    pass(300_001);
    assert.equal((await ask('passkey-login-verify', device.get(late))).status, 403);
  }
  const { passkeys } = await ask('passkey-list', {}, token);
  const [{ credentialId } = { credentialId: '' }] = passkeys as { credentialId: string }[];
  assert.equal((passkeys as object[]).length, 2);
  await ask('passkey-remove', { credentialId, currentPassword: password }, token);
  assert.equal(((await ask('passkey-list', {}, token)).passkeys as object[]).length, 1);
});
