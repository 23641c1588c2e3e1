import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { test } from 'node:test';
import { readText } from '../../../platform/system/windows/registry.ts';
import { windowsSystem } from '../../../platform/system/windows.ts';
import { sealValue } from '../settings/encrypted-value.ts';
import { pairingSecrets } from '../settings/pairing-secrets.ts';
import { frame, ids, NAME } from './native-host.ts';
import { register } from './native-registration.ts';

const TOKEN = '0123456789abcdef'.repeat(2);

test('browsers find the host in the registry, and it answers from any user’s folder', async () => {
  const user = mkdtempSync(join(tmpdir(), 'Jürgen & Söhne (x) '));
  const profile = join(user, 'Roaming', 'Tivora');
  // Beside this test, another one makes sure that no program of the app's name runs.
  const executable = join(user, 'Local', 'Tivora', 'program.exe');
  for (const folder of [profile, dirname(executable)]) mkdirSync(folder, { recursive: true });
  copyFileSync(process.execPath, executable);
  const { secrets, identities } = windowsSystem();
  const pairingToken = sealValue(pairingSecrets(profile, secrets), TOKEN);
  writeFileSync(join(profile, 'settings.json'), JSON.stringify({ pairingToken }));

  assert.equal(register({ executable, installed: true }, profile, identities).length, 4);
  const manifest = readText(`Software\\Google\\Chrome\\NativeMessagingHosts\\${NAME}`, null) ?? assert.fail();
  const { path, allowed_origins: origins } = JSON.parse(readFileSync(manifest, 'utf8'));
  assert.deepEqual(origins, [`chrome-extension://${ids()[0]}/`]);

  // Chromium starts the host with this command line.
  const line = `/d /c ""${path}" ${origins[0]} --parent-window=0"`;
  const host = spawn('cmd.exe', [line], { windowsVerbatimArguments: true, stdio: ['pipe', 'pipe', 'inherit'] });
  host.stdin.write(frame({ type: 'pair' }));
  const pieces: Buffer[] = [];
  for await (const piece of host.stdout) pieces.push(piece);
  assert.deepEqual(Buffer.concat(pieces), frame({ ok: true, token: TOKEN }));
});
