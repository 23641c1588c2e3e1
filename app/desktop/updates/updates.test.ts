import assert from 'node:assert/strict';
import { generateKeyPairSync, sign } from 'node:crypto';
import fs from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { type Fetch, HttpError } from '../../../platform/network/client.ts';
import type { Box } from '../../../platform/shell/box.ts';
import { MAKER_HOST } from '../../shared/build-settings.ts';
import { versionLabel } from '../../shared/updates/release-info.ts';
import { nativeTranslator } from '../startup/native-ui-language.ts';
import { createLifecycleLog } from './lifecycle-log.ts';
import { checkUpdate } from './release-feed.ts';
import { argumentsFor, recover } from './startup-recovery.ts';

const { privateKey, publicKey } = generateKeyPairSync('ed25519');
const item = {
  schema: 1,
  platform: 'win32',
  arch: 'x64',
  version: '1.9.1',
  build: 20,
  size: 1_000_000,
  sha256: 'ab'.repeat(32),
  url: `https://${MAKER_HOST}/Tivora-Setup-1.9.1.exe`,
};
function feed(change: object = {}, more: object = {}): Fetch {
  const payload = Buffer.from(JSON.stringify({ ...item, ...change }));
  const envelope = {
    payload: payload.toString('base64'),
    signature: sign(null, payload, privateKey).toString('base64'),
    ...more,
  };
  return async () => ({ status: 200, headers: {}, body: Buffer.from(JSON.stringify(envelope)) });
}

test('a release counts only when it is signed, newer and fit for this app', async () => {
  assert.deepEqual(await checkUpdate(feed(), publicKey, 19), item);
  assert.equal(await checkUpdate(feed(), publicKey, 20), undefined, 'this build is current');
  const unfit = /nicht für diese App geeignet/;
  const cases: [Fetch, RegExp][] = [
    [feed({}, { signature: 'AAAA' }), /Signatur/],
    [feed({}, { payload: 'A'.repeat(12_001) }), /Metadaten/],
    [feed({ size: 999_999 }), unfit],
    [feed({ size: 314_572_801 }), unfit],
    [feed({ version: '1.9.2' }), unfit],
    [feed({ url: `${item.url}?a` }), unfit],
    [feed({ url: item.url.replace('.example', '.example:8443') }), unfit],
    [async () => ({ status: 503, headers: {}, body: Buffer.alloc(0) }), /nicht erreichbar/],
    [() => Promise.reject(new HttpError('too-big')), /zu groß/],
  ];
  for (const [fetch, reason] of cases) await assert.rejects(checkUpdate(fetch, publicKey, 30), reason);
});

test('versions read by their platform and year', () => {
  assert.equal(versionLabel('1.9.0', 2026112954), 'WIN.1.26.9.0');
  assert.equal(versionLabel('1.9.0.3', 2026112954, 'chromium'), 'CHR.1.26.9.0.3');
  for (const [version, build] of [
    ['1.9', 2026112954],
    ['1.9.0', 1999],
  ] as const)
    assert.equal(versionLabel(version, build), version);
});

test('the diary keeps one older part, and never fails', () => {
  const folder = fs.mkdtempSync(join(tmpdir(), 'log-'));
  const file = join(folder, 'profile/update-lifecycle.jsonl');
  const log = createLifecycleLog(join(folder, 'profile'), '1.9.0');
  log('startup');
  assert.match(
    fs.readFileSync(file, 'utf8'),
    /^\{"at":"[^"]+Z","version":"1.9.0","elapsedMs":\d+,"event":"startup"\}\n$/,
  );
  fs.writeFileSync(file, 'x'.repeat(65_536));
  log('one');
  assert.ok(!fs.existsSync(`${file}.previous`));
  log('two');
  assert.match(fs.readFileSync(file, 'utf8'), /"event":"two"\}\n$/);
  assert.match(fs.readFileSync(`${file}.previous`, 'utf8'), /"one"/);
  createLifecycleLog(file, '1.9.0')('lost');
  fs.rmSync(folder, { recursive: true });
});

test('every way out of a failed start ends this run', async () => {
  const run = async (choice: number | undefined, restoreInterface?: () => boolean) => {
    const boxes: Box[] = [];
    const done: unknown[] = [];
    const outcome = await recover({
      showBox: async (box) => {
        boxes.push(box);
        return boxes.length === 1 ? choice : 0;
      },
      t: nativeTranslator(() => 'de'),
      args: ['--hidden', 'tivora:x', '--updated'],
      ...(restoreInterface ? { restoreInterface } : {}),
      relaunch: (args) => void done.push(args),
      exit: (code) => void done.push(code),
    });
    return [outcome.action, boxes.length, ...done];
  };
  assert.deepEqual(await run(0), ['retry', 1, ['tivora:x'], 0]);
  assert.deepEqual(await run(1, () => true), ['renderer-retry', 1, ['tivora:x'], 0]);
  assert.deepEqual(await run(1, () => assert.fail()), ['renderer-retry', 2, ['tivora:x'], 0]);
  assert.deepEqual(await run(2), ['profile-help', 1, ['tivora:x', '--repair-profile'], 0]);
  assert.deepEqual(await run(3), ['closed', 1, 1]);
  assert.deepEqual(await run(undefined), ['closed', 1, 1]);
  assert.deepEqual(argumentsFor(['--update-failed', '--repair-profile']), ['--update-failed']);
});
