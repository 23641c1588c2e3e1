import assert from 'node:assert/strict';
import { readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import { temporary } from '../../../tests/temporary.ts';
import { createCredentialVault } from './credential-vault.ts';

const login = { server: 'https://a.example/api.php', email: 'mira@post.example', password: 'Mira mag Tee' };

test('one password is kept, for the server that it belongs to', () => {
  const dataDir = temporary();
  const file = join(dataDir, 'login.json');
  const vault = createCredentialVault(file, fileSecrets(dataDir));
  vault.forget();
  vault.save(login);
  assert.doesNotMatch(readFileSync(file, 'utf8'), /Mira|post\.example/);
  assert.deepEqual(vault.read('https://A.example/api.php'), login);
  assert.deepEqual(vault.status(login.server), { ok: true, available: true, saved: true, email: login.email });
  assert.equal(vault.read('https://b.example/api.php'), undefined);
  vault.save({ ...login, password: 'x'.repeat(16_384) });
  for (const [wrong, problem] of [
    [{ password: 'x'.repeat(16_385) }, /^UserError: Ungültige Anmeldung/],
    [{ email: '' }, /Ungültige Anmeldung/],
    [{ server: 'http://a.example/' }, /sichere Serververbindung/],
    [{ password: '\u0001'.repeat(16_384) }, /zu groß/],
  ] as const) {
    assert.throws(() => vault.save({ ...login, ...wrong }), problem);
  }
  // A vault whose key lies beside it in a file is no safe place.
  const open = createCredentialVault(file, fileSecrets(dataDir, 'file'));
  assert.deepEqual(open.status(login.server), { ok: true, available: false, saved: false });
  assert.throws(() => open.save(login), /nicht verfügbar/);
  vault.forget();
  assert.deepEqual(vault.status(login.server), { ok: true, available: true, saved: false });
});

test('a link in its place is never followed', () => {
  const dataDir = temporary();
  const [file, elsewhere] = [join(dataDir, 'login.json'), join(dataDir, 'elsewhere.json')];
  const secrets = fileSecrets(dataDir);
  createCredentialVault(elsewhere, secrets).save(login);
  symlinkSync(elsewhere, file);
  const vault = createCredentialVault(file, secrets);
  assert.equal(vault.read(login.server), undefined);
  assert.throws(() => vault.save(login), /Unsicherer Passwortspeicher/);
  assert.throws(() => vault.forget(), /kein gewöhnlicher Datensatz/);
  writeFileSync(elsewhere, '{');
  assert.equal(createCredentialVault(elsewhere, secrets).read(login.server), undefined);
});
