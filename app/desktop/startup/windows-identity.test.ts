import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Identities } from '../../../platform/system/system.ts';
import { details, install, registerIdentity } from './windows-identity.ts';

const written: unknown[] = [];
const system: Identities = {
  useAppId: (id) => void written.push(id),
  quote: (argument) => `"${argument}"`,
  writeRegistry: (...value) => void written.push(value),
  writeShortcut: (file) => void written.push(file),
};
const program = { executable: '/p/node', starter: '/p/tivora', folder: '/p/app', installed: true };

test('only an installation says who it is', () => {
  assert.equal(registerIdentity(program, '/appdata', undefined), false);
  assert.equal(registerIdentity({ ...program, installed: false }, '/appdata', system), false);
  assert.deepEqual(written, []);
  assert.equal(registerIdentity(program, '/appdata', system), true);
  assert.match(JSON.stringify(written), /AppUserModelId.*DisplayName.*IconUri.*Tivora\.lnk/);
});

test('a pinned window leads back to the program that opened it', () => {
  assert.equal(details(program, false, system.quote).relaunchCommand, '"/p/tivora"');
  const preview = install({ ...program, installed: false }, true, system);
  assert.deepEqual([preview?.relaunchDisplayName, preview?.relaunchCommand], ['Tivora Vorschau', '"/p/node" "/p"']);
  assert.equal(written.at(-1), 'de.tivora.preview');
});
