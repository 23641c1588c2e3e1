import assert from 'node:assert/strict';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { loadGuards } from './guards.ts';
import { recover } from './recover.ts';

test('Windows’ own means let a repair through where everything lies in its place', async () => {
  const appData = fs.mkdtempSync(join(fs.realpathSync.native(tmpdir()), 'Jürgen '));
  fs.mkdirSync(join(appData, 'Brennquist'));
  fs.writeFileSync(join(appData, 'Brennquist/settings.json'), '{}');
  const guards = await loadGuards({ appData, ignorePids: [process.pid] });
  const { directory } = recover({ appData, choice: 'legacy', ...guards });
  assert.equal(fs.readFileSync(join(directory, 'settings.json'), 'utf8'), '{}');
  fs.rmSync(join(appData, 'Tivora'), { recursive: true });
  fs.writeFileSync(join(appData, 'Tivora'), '');
  assert.throws(() => guards.context(appData), /nicht sicher geprüft/);
  fs.rmSync(appData, { recursive: true });
});
