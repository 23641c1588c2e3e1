import assert from 'node:assert/strict';
import { chmodSync, existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { browserExecutable, startBrowser } from '../../../platform/system/browsers.ts';
import { openApp, openServer } from '../../../tests/memory-app.ts';
import { temporary } from '../../../tests/temporary.ts';
import { until } from '../../../tests/waiting.ts';
import shipped from '../../shared/browsers/browser-stores.json' with { type: 'json' };
import { names, storeUrl } from '../../shared/browsers/stores.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { takeInstallerSelection } from '../settings/installer-selection.ts';
import { browserChoices, openBrowserStore } from './browser-setup.ts';
import type { BrowserSnapshot } from './browser-snapshot.ts';
import { createPluginVersions } from './plugin-versions.ts';
import { createSetupRequests } from './setup-requests.ts';

const CHROME = `https://chromewebstore.google.com/detail/${shipped.chromeExtensionId}`;
const FIREFOX = 'https://addons.mozilla.org/de/firefox/addon/tivora/';

test('each browser has the page of its own store, once the extension stands there', () => {
  const edge = { ...shipped, edgePublished: true, edgeExtensionId: 'b'.repeat(32) };
  for (const [id, change, page] of [
    ['chrome', {}, CHROME],
    ['brave', {}, CHROME],
    ['edge', {}, CHROME],
    ['edge', edge, `https://microsoftedge.microsoft.com/addons/detail/${'b'.repeat(32)}`],
    ['edge', { ...edge, edgeExtensionId: 'B'.repeat(32) }, CHROME],
    ['firefox', {}, undefined],
    ['firefox', { firefoxListingUrl: FIREFOX }, FIREFOX],
    ['firefox', { firefoxListingUrl: `${FIREFOX}?x` }, undefined],
    ['firefox', { firefoxListingUrl: FIREFOX.replace('https', 'http') }, undefined],
    ['chrome', { schema: 2 }, undefined],
    ['chrome', { chromePublished: false }, undefined],
    ['opera', {}, undefined],
  ] as const) {
    assert.equal(storeUrl(id, { ...shipped, ...change }), page, `${id} ${JSON.stringify(change)}`);
  }
});

test('browsers are found where they are installed', () => {
  const folders = { LOCALAPPDATA: 'Local', ProgramFiles: 'C:\\Program Files', 'ProgramFiles(x86)': 'C:\\x86' };
  const on = (platform: 'win32' | 'linux' | 'darwin', environment: NodeJS.ProcessEnv, ...there: readonly string[]) =>
    Object.keys(names).map((id) =>
      browserExecutable(id, { platform, environment, exists: (path) => there.includes(path) }),
    );
  const edge = 'C:\\x86\\Microsoft\\Edge\\Application\\msedge.exe';
  const relative = 'Local\\Google\\Chrome\\Application\\chrome.exe';
  assert.deepEqual(on('win32', folders, edge, relative), [undefined, undefined, edge, undefined]);
  const path = { PATH: 'bin:/usr/bin:/opt' };
  assert.deepEqual(on('linux', path, '/opt/firefox-esr', 'bin/brave'), [
    undefined,
    undefined,
    undefined,
    '/opt/firefox-esr',
  ]);
  const chrome = '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';
  const firefox = '/Users/mira/Applications/Firefox.app/Contents/MacOS/firefox';
  const home = { ...path, HOME: '/Users/mira' };
  assert.deepEqual(on('darwin', home, chrome, firefox), [chrome, undefined, undefined, firefox]);
});

test('a browser is told one address, and no shell reads it', async () => {
  const folder = temporary();
  const program = join(folder, 'browser');
  const told = join(folder, 'told');
  writeFileSync(program, `#!/bin/sh\nprintf '%s|' "$#" "$@" > '${told}.new' && mv '${told}.new' '${told}'\n`);
  chmodSync(program, 0o700);
  const address = `https://shop.example/?a=$(touch%20${folder}/x)&b=c`;
  await startBrowser(program, address);
  await until(() => existsSync(told));
  assert.equal(readFileSync(told, 'utf8'), `1|${address}|`);
  await assert.rejects(startBrowser(program, '--load-extension=x'));
  await assert.rejects(startBrowser(join(folder, 'none'), address));
});

test('the stores open where they can, and an installer’s choice counts once', async () => {
  const startedBrowsers: string[] = [];
  const system = {
    browserExecutable: (id: string) => (id === 'brave' ? undefined : id),
    async startBrowser(program: string, address: string) {
      if (program === 'edge') throw new Error('It doesn’t start');
      startedBrowsers.push(`${program} ${address}`);
    },
  };
  const config = { browserSetupSelected: ['chrome'], browserSetupRequest: '' } as unknown as AppSettings;
  const snapshots: Record<string, Partial<BrowserSnapshot>> = {
    new: { name: 'Chrome', updateControl: true },
    old: { name: 'Firefox', updateControl: false },
    opera: { name: 'Opera', updateControl: false },
  };
  const dataDir = temporary();
  const setup = createSetupRequests({
    config,
    dataDir,
    version: '1.2.3',
    pending: true,
    system,
    language: () => 'en',
    bridge: () => undefined,
    snapshot: (key) => snapshots[key] as BrowserSnapshot | undefined,
    save() {},
    push() {},
  });
  const { 'browser-setup': ask, 'start-browser-setup': start, 'update-extension': update } = setup.requests;
  const before = await ask.run(undefined, 'main');
  assert.deepEqual([before.pending, before.selected], [true, ['chrome']]);
  assert.deepEqual(
    before.choices.map(({ installed, storeVersion, storeWebApp }) => [installed, storeVersion, storeWebApp]),
    [
      [true, '0.38.13', true],
      [false, '0.38.13', true],
      [true, '0.38.13', true],
      [true, null, false],
    ],
  );
  const { selected, results } = await start.run(['firefox', 'edge', 'opera', 'brave', 'chrome'], 'main');
  assert.deepEqual(selected, Object.keys(names));
  assert.deepEqual(
    results.map(({ ok }) => ok),
    [true, false, false, false],
  );
  assert.deepEqual(startedBrowsers, [`chrome ${CHROME}`]);
  assert.deepEqual([setup.pending(), config.browserSetupSelected], [false, selected]);
  assert.match(config.browserSetupRequest, /^1\.2\.3-\d+$/);
  assert.match(readFileSync(join(dataDir, 'browser-selection.ini'), 'utf8'), /^\[Browsers\]\r\nchrome=1\r\n/);

  for (const [key, reply] of [
    ['gone', { ok: false, error: 'Dieser Browser ist nicht mehr verbunden.' }],
    ['new', { ok: false, error: 'Der Browser hat noch nicht geantwortet. Bitte erneut versuchen.' }],
    ['old', { ok: true, legacy: true }],
    [
      'opera',
      { ok: false, error: 'Bitte das Tivora-Plugin in {name} öffnen und dort auf Update installieren klicken.' },
    ],
  ] as const) {
    assert.deepEqual(await update.run(key, 'main'), reply);
  }
  assert.equal(startedBrowsers.at(-1), 'firefox https://tivora.example/downloads.en.html#browser-plugin');
  assert.deepEqual(await openBrowserStore('opera', system), { ok: false, error: 'Unbekannter Browser.' });
  assert.equal(browserChoices(system).length, 4);
});

test('the browsers that were ticked in the installer wait, once, and no others', () => {
  const [appData, dataDir] = [temporary(), temporary()];
  mkdirSync(join(appData, 'Tivora-Setup'));
  const install = (request: string, ticks: string) => {
    const text = `\ufeff[Browsers]\r\n${ticks}\r\n[Setup]\r\nrequest=${request}\r\n`;
    writeFileSync(join(appData, 'Tivora-Setup/browser-selection.ini'), text, 'utf16le');
  };
  const start = (browserSetupRequest: string) => {
    const config = { browserSetupSelected: ['brave'], browserSetupRequest } as unknown as AppSettings;
    return [takeInstallerSelection(config, appData, dataDir), config.browserSetupSelected.join()];
  };
  install('1.9.0-1', 'chrome=1\r\nbrave=0\r\nedge=0\r\nfirefox=1');
  assert.deepEqual(start(''), [true, 'chrome,firefox']);
  // The app ended before it had saved that.
  assert.deepEqual(start(''), [true, 'chrome,firefox']);
  assert.deepEqual(start('1.9.0-1'), [false, 'brave']);
  install('1.9.1-2', 'chrome=0\r\nbrave=0\r\nedge=0\r\nfirefox=0');
  assert.deepEqual(start('1.9.0-1'), [false, '']);
});

test('the app learns which versions the stores have, and keeps the last good ones', async (t) => {
  const app = await openApp(t, { server: await openServer(t) });
  const known = await app.until(({ pluginVersionCatalog: all }) => all !== null && all.checkedAt > 0 && all);
  assert.deepEqual(known.versions, { chromium: '0.38.13', firefox: null });

  let status = 200;
  let body: object = {
    officialPlugins: { schema: 1, chromium: { published: true, version: '0.39.0' }, firefox: { published: false } },
  };
  const { check, state } = createPluginVersions(
    async () => ({ status, headers: {}, body: Buffer.from(JSON.stringify(body)) }),
    () => 5,
  );
  assert.equal(state().checkedAt, 0);
  assert.equal(await check('x'), true);
  const good = { versions: { chromium: '0.39.0', firefox: null }, checkedAt: 5, source: 'official-store-catalog' };
  assert.deepEqual(state(), good);
  status = 500;
  assert.equal(await check('x'), false);
  status = 200;
  body = {};
  assert.equal(await check('x'), false);
  assert.deepEqual(state(), good);
});
