import assert from 'node:assert/strict';
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import { chromium } from 'playwright-core';
import { findBrowser } from '../../../platform/shell/find-browser.ts';
import { TEST_FLAGS } from '../../../tests/browser.ts';
import { sealValue } from '../settings/encrypted-value.ts';
import { pairingSecrets } from '../settings/pairing-secrets.ts';
import { SETTINGS_LIMIT } from '../settings/settings-store.ts';
import { authorized, decoder, FIREFOX, frame, ids, NAME, serve } from './native-host.ts';
import { launcher } from './native-registration.ts';

const TOKEN = '0123456789abcdef'.repeat(2);
const [id = ''] = ids();
const origin = `chrome-extension://${id}/`;
/** The key from which the browser makes the extension's id. */
const KEY =
  'MIIBIjANBgkqhkiG9w0BAQEFAAOCAQ8AMIIBCgKCAQEAl16VPWCrfli3+RwAToDn2YiE0clCL5Z58eisq+tNCGmaNLxDpq59gF9+9aWjs5dyd5XRKSdOfEAeQpSHh8AMcjYTWV2D7iGw1IJo+8r88RXgXEnrO1u33xDrpF8gdJhW5Ut6auSARgU3oMSssGh3uVW5b5ATQMpxGuPWAuOqjfgi/8rCJV/DSH+MhjMvKwb7LfPefBPF5mXKSMQLCQDFRhL9pufputJXhu97HgQ6gN2pwXEKybEarA8FlWnCLc91CJYzWqK5oCI/BGcJ/4KnsHkVbQsd6dPzywcV2D5OsI4jQAlzuB00YzugrRtV4TW4IUA3C/QFkbesmA8iFW914wIDAQAB';
const nothing = () => {
  throw new Error('There is no secret storage');
};
const noStorage = { kept: 'system', available: () => false, seal: nothing, unseal: nothing } as const;

function profileWith(pairingToken: string, more = ''): string {
  const profile = mkdtempSync(join(tmpdir(), 'host-'));
  writeFileSync(join(profile, 'settings.json'), JSON.stringify({ pairingToken, more }));
  return profile;
}
const sealed = (profile: string) => sealValue(pairingSecrets(profile, noStorage), TOKEN);

test('a browser fetches the token for our extension while the app is not running', async (t) => {
  const profile = profileWith('');
  // The settings may get as large as this.
  const pairingToken = sealed(profile);
  writeFileSync(
    join(profile, 'settings.json'),
    JSON.stringify({ pairingToken, more: 'x'.repeat(SETTINGS_LIMIT - 500) }),
  );
  const [browserData, extension] = ['browser', 'extension'].map((name) => join(profile, name)) as [string, string];
  const host = join(profile, 'host.sh');
  const entry = resolve('app/desktop/browsers/native-entry.ts');
  writeFileSync(host, `#!/bin/sh\nTIVORA_NATIVE_PROFILE='${profile}' exec '${process.execPath}' '${entry}' "$@"\n`);
  chmodSync(host, 0o700);
  mkdirSync(join(browserData, 'NativeMessagingHosts'), { recursive: true });
  const manifest = { name: NAME, description: 'x', path: host, type: 'stdio', allowed_origins: [origin] };
  writeFileSync(join(browserData, 'NativeMessagingHosts', `${NAME}.json`), JSON.stringify(manifest));
  mkdirSync(extension);
  const worker = { manifest_version: 3, name: 'x', version: '1', key: KEY, permissions: ['nativeMessaging'] };
  writeFileSync(
    join(extension, 'manifest.json'),
    JSON.stringify({ ...worker, background: { service_worker: 'x.js' } }),
  );
  writeFileSync(join(extension, 'x.js'), '');

  const browser = await chromium.launchPersistentContext(browserData, {
    executablePath: findBrowser(),
    args: [...TEST_FLAGS, `--disable-extensions-except=${extension}`, `--load-extension=${extension}`],
  });
  t.after(async () => {
    await browser.close();
    rmSync(profile, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  });
  const background = browser.serviceWorkers()[0] ?? (await browser.waitForEvent('serviceworker'));
  assert.equal(new URL(background.url()).host, id);
  const ask = (message: object) =>
    background.evaluate(
      ([name, what]) =>
        (
          globalThis as unknown as { chrome: { runtime: { sendNativeMessage(...all: unknown[]): Promise<unknown> } } }
        ).chrome.runtime.sendNativeMessage(name, what),
      [NAME, message] as const,
    );
  assert.deepEqual(await ask({ type: 'pair' }), { ok: true, token: TOKEN });
  assert.deepEqual(await ask({ type: 'pair', more: 1 }), { ok: false });
});

test('exactly one request, and nothing after it', () => {
  const pair = frame({ type: 'pair' });
  const header = (length: number) => Buffer.from(new Uint32Array([length]).buffer);
  for (const [pieces, expected] of [
    [[pair], [true]],
    [[...pair].map((byte) => Buffer.of(byte)), [true]],
    [[pair, pair], [true]],
    [[Buffer.concat([pair, Buffer.of(10)])], [false]],
    [[frame({ type: 'pair', x: 1 })], [false]],
    [[frame({ type: 'other' })], [false]],
    [[frame(['pair'])], [false]],
    [[header(1)], [false]],
    [[header(2049)], [false]],
    [[header(9), Buffer.from('not json!')], [false]],
    [[Buffer.alloc(2053)], [false]],
    [[pair.subarray(0, 9)], []],
  ] as const) {
    const decided: boolean[] = [];
    const take = decoder((valid) => decided.push(valid));
    for (const piece of pieces) take(piece);
    assert.deepEqual(decided, expected);
  }
});

test('strangers, silence and unreadable settings all get the same refusal', async () => {
  const run = (profile: string, { args = [origin], input = [frame({ type: 'pair' })] as readonly Uint8Array[] } = {}) =>
    serve({
      args,
      profile,
      input: (async function* () {
        yield* input;
      })(),
      system: {
        secrets: noStorage,
        folders: () => ({ appData: join(profile, 'none'), home: '', downloads: '', temporary: '' }),
      },
      inspect: () => ({ state: 'absent' }),
    });
  const good = profileWith('');
  writeFileSync(join(good, 'settings.json'), JSON.stringify({ pairingToken: sealed(good) }));
  const manifest = join(good, 'NativeMessaging', 'FireFox.json');
  assert.deepEqual(await run(good), { ok: true, token: TOKEN });
  assert.deepEqual(await run(good, { args: [manifest, FIREFOX] }), { ok: true, token: TOKEN });
  const refused = { ok: false };
  assert.deepEqual(await run(good, { args: [`chrome-extension://${'a'.repeat(32)}/`] }), refused);
  assert.deepEqual(await run(good, { args: [FIREFOX] }), refused);
  assert.deepEqual(await run(good, { input: [] }), refused);
  assert.deepEqual(await run(profileWith(TOKEN)), refused, 'in the clear');
  assert.deepEqual(await run(profileWith(sealed(good))), refused, 'sealed for another profile');
  assert.deepEqual(await run(join(good, 'missing')), refused);
  assert.equal(authorized([origin], good, { chromeExtensionId: 'short', edgeExtensionId: null }), false);
});

test('the launcher names everything from its own place, whatever the user is called', () => {
  const folder = 'C:\\Users\\Jürgen & Söhne\\AppData\\Roaming\\Tivora\\NativeMessaging';
  const program = 'C:\\Users\\Jürgen & Söhne\\AppData\\Local\\100%\\tivora.exe';
  const own = launcher(folder, program, 'D:\\entry.ts');
  assert.match(own, /^"%~dp0\.\.\\\.\.\\\.\.\\Local\\100%%\\tivora\.exe" "D:\\entry\.ts" %\*\r$/m);
  assert.doesNotMatch(own, /[^\r\n -~]|chcp/);
  assert.match(launcher(folder, 'D:\\Jürgen\\tivora.exe', program), /chcp\.com" 65001 >nul\r\n[\s\S]*"D:\\Jürgen/);
});
