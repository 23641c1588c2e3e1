import assert from 'node:assert/strict';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Fetch } from '../../../platform/network/client.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { configure, validate } from './preview-mode.ts';

const hex = 'ab'.repeat(32);
const base = `https://${MAKER_HOST}/review.php/c/kandidat-7/`;
const access = {
  schema: 1,
  serverUrl: `${base}api.php`,
  candidate: 'kandidat-7',
  grant: hex,
  accountToken: hex,
  account: { id: '1', username: 'x' },
  expires: 2000,
};

test('only a valid and fresh access opens the preview', () => {
  assert.equal(validate(access, 1_999_999), access);
  const wrong = /Ungültiger Vorschau-Zugang/;
  const stale = /abgelaufen/;
  const cases: [object, RegExp][] = [
    [{ schema: 2 }, wrong],
    [{ serverUrl: `${base}api.php?a` }, wrong],
    [{ serverUrl: access.serverUrl.replace(MAKER_HOST, 'evil.example') }, wrong],
    [{ candidate: 'kandidat' }, wrong],
    [{ grant: hex.toUpperCase() }, stale],
    [{ expires: 1999 }, stale],
  ];
  for (const [change, reason] of cases) assert.throws(() => validate({ ...access, ...change }, 1_999_999), reason);
});

test('the mode is off, on, or ends the start, and its grant goes to the candidate alone', async () => {
  const folder = fs.mkdtempSync(join(tmpdir(), 'preview-'));
  const start = (environment = {}) =>
    configure({ appData: '/appdata', executable: join(folder, 'app'), environment, now: 0 });
  fs.writeFileSync(join(folder, 'preview-access.json'), JSON.stringify(access));
  assert.equal(start(), undefined);
  fs.writeFileSync(join(folder, 'tivora-preview.json'), '');
  assert.throws(() => start({ TIVORA_PREVIEW_ACCESS: join(folder, 'nothing') }), /Ungültiger Vorschau-Zugang/);
  const preview = start();
  assert.equal(preview?.dataDir, join('/appdata', 'Tivora-Vorschau'));
  const config = { autoStart: true, serverToken: 'x' } as AppSettings;
  preview?.apply(config);
  assert.deepEqual(
    [config.autoStart, config.serverToken, config.serverUrl, config.name],
    [false, '', access.serverUrl, 'Vorschau-Inhaber'],
  );

  const seen: unknown[] = [];
  const fetch: Fetch = async ({ headers }) => {
    seen.push(headers?.['X-Tivora-Preview']);
    return { status: 302, headers: {}, body: Buffer.alloc(0) };
  };
  const request = { timeout: 1, limit: 1 };
  await assert.rejects(async () => preview?.withGrant(fetch)({ ...request, url: `${base}layers.php` }));
  await preview?.withGrant(fetch)({ ...request, url: `https://${MAKER_HOST}/api.php` });
  assert.deepEqual(seen, [hex, undefined]);
  fs.rmSync(folder, { recursive: true });
});
