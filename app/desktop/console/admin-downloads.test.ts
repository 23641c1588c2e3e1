import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createRecordingShell, type RecordingShell } from '../../../platform/shell/recording.ts';
import { until } from '../../../tests/waiting.ts';
import { downloadURL, installAdminDownloads } from './admin-downloads.ts';
import { createConsoleLinks } from './links.ts';

const HOST = 'https://www.ostrilo.example';

test('only files of the console are saved', () => {
  for (const [path, expected] of [
    ['/review.php/control-room-program/1.26.9/installer', true],
    ['/control-room/releases/1.2.3/Tivora-Control-Room-win.x64.exe', true],
    ['/review.php/app-download/12345.0.1/zip', true],
    ['/anything/at-all.ZIP', true],
    [`/review.php/storage/download/${'0f'.repeat(32)}`, true],
    ['/review.php/app-download/1.26.9/zip?again', false],
    ['/at-all.zip#', false],
    ['/review.php/app-download/123456.0.1/zip', false],
    [`/review.php/storage/download/${'0F'.repeat(32)}`, false],
    ['/control-room/releases/1.2.3/Tivora-Control-Room-x/y.exe', false],
  ] as const) {
    assert.equal(downloadURL(HOST + path), expected, path);
  }
  for (const host of ['http://www.ostrilo.example', 'https://a@www.ostrilo.example', 'https://tivora.example'])
    assert.equal(downloadURL(`${host}/a.zip`), false, host);
});

const CHAT = `codex://threads/${'0a-'.repeat(12)}`;

async function openSite(shell: RecordingShell) {
  const places = { place: () => ({}), minSize: { width: 600, height: 480 } };
  await shell.openSite({ ...places, allows: () => true, policy: '' });
  return shell.sites[0] as (typeof shell.sites)[number];
}

test('pages of the console open beside it, its files are saved, and other addresses lead nowhere', async () => {
  const site = await openSite(createRecordingShell());
  const led: string[] = [];
  const openProfile = (id: string) => void led.push(id);
  const openExternal = (address: string) => void led.push(address);
  const elsewhere = createConsoleLinks({ openProfile, openExternal });
  installAdminDownloads(site, { elsewhere });
  const id = 'ab'.repeat(16);
  for (const address of [
    `${HOST}/a.zip`,
    'https://pay.example/',
    'https://tivora.example/control-room/#security',
    'https://tivora.example/konto.html',
    'https://tivora.example/other.html',
    'https://dashboard.stripe.com/test/payments',
    'https://dashboard.stripe.com/settings',
    CHAT,
    `${CHAT}?run`,
    'https://chromewebstore.google.com/detail/achmpligabpgdihblhdkfijelampioml',
    'https://chromewebstore.google.com/detail/another',
    'https://platform.openai.com/usage',
    `https://tivora.example/public-share.php?type=user&id=${id}`,
  ])
    site.opens(address);
  await until(() => site.saved.length);
  assert.deepEqual([site.saved, site.beside.length], [[`${HOST}/a.zip`], 0]);
  assert.deepEqual(led, [
    'https://tivora.example/control-room/#security',
    'https://tivora.example/konto.html',
    'https://dashboard.stripe.com/test/payments',
    CHAT,
    'https://chromewebstore.google.com/detail/achmpligabpgdihblhdkfijelampioml',
    'https://platform.openai.com/usage',
    id,
  ]);

  // A window that was there for a file alone goes with it.
  site.answers = (url) => (url.includes('zip') ? 'file' : 'page');
  for (const address of [`${HOST}/a.zip?now`, `${HOST}/control-room/#users`]) site.opens(address);
  await until(() => site.beside.every(({ loaded }) => loaded.length) && site.beside.length === 2);
  for (const beside of site.beside) beside.fire('saved');
  assert.deepEqual(
    site.beside.map(({ closed }) => closed),
    [true, false],
  );
});
