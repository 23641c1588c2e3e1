import assert from 'node:assert/strict';
import { chmodSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporary } from '../../tests/temporary.ts';
import { until } from '../../tests/waiting.ts';
import { createUsersBrowser, USERS_BROWSER } from './users-browser.ts';

test('the user’s browser asks for no keyring where there is none, and keeps to what it began with', {
  skip: process.platform === 'win32',
}, async (t) => {
  const folder = temporary();
  const seen = join(folder, 'seen');
  const program = join(folder, 'browser');
  writeFileSync(program, `#!/bin/sh\necho "$@" > '${seen}.new' && mv '${seen}.new' '${seen}'\n`);
  chmodSync(program, 0o755);
  t.mock.property(process, 'env', { ...process.env, TIVORA_BROWSER: program });
  const usesKeyring = async (dataDir: string, hasKeyring: boolean) => {
    const options = { mapping: undefined, languages: [], headless: false, debuggingPort: undefined };
    await createUsersBrowser({ ...options, dataDir, hasKeyring: () => hasKeyring }).open('https://tivora.example/');
    const flags = await until(() => {
      try {
        return readFileSync(seen, 'utf8');
      } catch {
        return undefined;
      }
    });
    rmSync(seen);
    return !flags.includes('--password-store=basic');
  };

  const [without, withOne, older] = [temporary(), temporary(), temporary()];
  mkdirSync(join(older, USERS_BROWSER));
  assert.deepEqual([await usesKeyring(without, false), await usesKeyring(without, true)], [false, false]);
  assert.equal(await usesKeyring(withOne, true), true);
  assert.equal(await usesKeyring(older, false), true);
});
