import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import { MAKER_HOST } from '../../../../shared/build-settings.ts';
import type { AppVersionDownload, DownloadsReport } from '../../../../shared/console/downloads-actions.ts';
import type { StoreEntry, StoresReport } from '../../../../shared/console/stores-actions.ts';

const AT = 1_787_400_412;
const WEB = `https://${MAKER_HOST}`;
const SHA = '3d7f0b2a9c5e41868e1a4f6d0b93c72590b3f7e15a2c4d68b7f01e9c3a5d8246';

const version = (name: string, current = false): AppVersionDownload => ({
  version: name,
  current,
  publishedAt: AT - 70_000,
  files: {
    installer: {
      name: `Tivora-Setup-${name}.exe`,
      bytes: 101_083_000,
      sha256: SHA,
      url: `/review.php/app-download/${name}/installer`,
    },
    zip: {
      name: `Tivora-${name}.zip`,
      bytes: 101_083_130,
      sha256: SHA,
      url: `/review.php/app-download/${name}/zip`,
    },
  },
});

const downloads: DownloadsReport = {
  at: AT,
  controlRoom: { items: [] },
  currentPublicationConfirmed: true,
  items: [version('0.44.2', true), version('0.43.9'), version('0.43.2')],
  checksumSource: 'Die Prüfsummen errechnet der Server aus seinen Kopien.',
};

test('each published version has its files beside their checksums; one in the wrong place is left out', async (t) => {
  const console = await openConsole({
    page: 'downloads',
    origin: WEB,
    answers: { 'admin-downloads': { ...downloads } },
  });
  t.after(console.close);
  const { page, answers } = console;
  const links = page.locator('.package a');
  await until(async () => (await links.count()) === 6);
  await inspect(console, 'downloads');
  const link = links.nth(1);
  assert.deepEqual(await Promise.all(['href', 'download', 'target', 'rel'].map((name) => link.getAttribute(name))), [
    '/review.php/app-download/0.44.2/zip',
    'Tivora-0.44.2.zip',
    '_blank',
    'noopener',
  ]);
  const [newest] = downloads.items;
  const { installer, zip } = newest?.files ?? {};
  const crossed = { ...newest, files: { installer: zip, zip, other: installer } };
  const issues = ['Die Kopie dieser Version fehlt auf dem Server.'];
  answers['admin-downloads'] = {
    ...downloads,
    currentPublicationConfirmed: false,
    items: [crossed, { ...version('0.43.9'), files: {}, health: 'critical', issues }],
  };
  await page.getByRole('button', { name: 'Alles aktualisieren' }).click();
  await page.getByText('Der Abschlussnachweis der aktuellen Veröffentlichung fehlt noch.').waitFor();
  assert.deepEqual(await links.allInnerTexts(), ['ZIP herunterladen']);
  await inspect(console, 'downloads-missing');
});

test('in the app’s own window, one button for each kind leads to where files can be saved', async (t) => {
  const program = (kind: 'installer' | 'zip', name: string) => ({
    name,
    bytes: 92_400_000,
    sha256: SHA,
    url: `/review.php/control-room-program/0.2.4/${kind}`,
  });
  const item = {
    version: '0.2.4',
    state: 'prepared',
    controlVersion: 'CTRL.0.26.2.41',
    build: 118,
    installer: program('installer', 'Tivora-Control-Room-Setup-0.2.4.exe'),
    zip: program('zip', 'Tivora-Control-Room-0.2.4.zip'),
  };
  const answers = { 'admin-downloads': { ...downloads, controlRoom: { items: [item] } }, protected: {} };
  const console = await openConsole({ page: 'downloads', answers });
  t.after(console.close);
  const { page, asked } = console;
  const buttons = page.locator('.content .body .btn');
  await until(async () => (await buttons.count()) === 2);
  assert.deepEqual(await buttons.allInnerTexts(), [
    'Geschützten Control-Room-Download öffnen',
    'Geschützten Downloadbereich öffnen',
  ]);
  await buttons.last().click();
  assert.deepEqual(await until(() => asked.find(([name]) => name === 'protected')?.[1]), { page: 'downloads' });
  assert.equal(await page.getByText('Tivora 0.44.2').count(), 0);
});

const baseline = {
  known: true,
  version: '0.38.12',
  submittedOn: '2026-08-12',
  evidence: 'Dashboard, Einreichung vom Mittwoch',
  packageSha256: '',
};
const spoken = {
  locales: ['de', 'en', 'es', 'fr'],
  localeSelection: 'browser-or-popup',
  wireProtocol: 2,
  capabilityVersion: 1,
  capabilities: ['public-tabs-v2', 'visibility-v1', 'follow-focus-v1', 'web-bridge-v2', 'web-hub-v1'],
};
const packed = { bytes: 452_000, verified: true, sha256: SHA, url: `/review.php/extension-package/${SHA}/a.zip` };
const chromium: StoreEntry = {
  id: 'chromium',
  name: 'Chrome Web Store',
  platform: 'Chromium · Chrome, Edge, Brave',
  state: 'submitted',
  publishedStoreVersion: '0.38.9',
  downloadVersion: '0.38.16',
  preparedVersion: '0.38.16',
  checkedAt: 1_787_356_800,
  package: packed,
  interface: spoken,
  storeUrl: 'https://chromewebstore.google.com/detail/a',
  baselineRevision: 4,
  submissionBaseline: baseline,
  resubmission: {
    verified: true,
    metadata: { pluginVersion: '0.38.16', images: [{ file: 'icon.png', width: 256, height: 256, kind: 'Symbol' }] },
    selectedDelta: {
      baselineVersion: '0.38.12',
      notes: { de: ['Neue Berechtigungen: alarms'], en: ['New permissions: alarms'], es: [], fr: [] },
    },
    downloadUrl: `/review.php/extension-package/${SHA}/b.zip`,
    instructionsUrl: `/review.php/extension-package/${SHA}/anleitung.html`,
  },
};
const firefox: StoreEntry = {
  id: 'firefox',
  name: 'Firefox Add-ons',
  platform: 'Firefox',
  state: 'prepared',
  downloadVersion: '0.38.5',
  preparedVersion: '0.38.5',
  note: 'In diesem Store gibt es noch keinen Eintrag.',
  package: packed,
  interface: spoken,
  baselineRevision: 1,
  submissionBaseline: { known: false, version: '', submittedOn: '', evidence: '', packageSha256: '' },
};
const stores: StoresReport = {
  at: AT,
  automaticUpdates: 'Die Browser erneuern das Plugin selbst, sobald ihr Store eine Version freigibt.',
  stores: [chromium, firefox],
  baselineHistory: [{ at: AT - 900, store: 'chromium', known: true, version: '0.38.12' }],
};

test('what the owner confirms counts against the state in which they began, and can be taken back', async (t) => {
  const conflict = { ok: false, status: 409, error: 'Inzwischen hat jemand anderes hier etwas geändert.' };
  const console = await openConsole({
    page: 'stores',
    origin: WEB,
    answers: {
      'admin-stores': { ...stores },
      'admin-store-baseline-save': conflict,
      'admin-downloads': { ...downloads },
    },
  });
  t.after(console.close);
  const { page, asked, answers } = console;
  const form = page.locator('#store-baseline-form-chromium');
  const field = (name: string) => page.locator(`#store-baseline-${name}-chromium`);
  const save = form.getByRole('button', { name: 'Einreichungsbasis speichern' });
  const saved = (times: number) =>
    until(() => {
      const all = asked.filter(([name]) => name === 'admin-store-baseline-save');
      return all.length === times && all.at(-1)?.[1];
    });
  await page.locator('.store-panel, .panel h3').first().waitFor();
  await inspect(console, 'stores');
  for (const fold of await page.locator('.content details').all())
    await fold.evaluate((each) => each.setAttribute('open', ''));
  await inspect(console, 'stores-open');

  await field('version').fill(' 0.38.14 ');
  await field('known').uncheck();
  assert.equal(await field('version').isDisabled(), true);
  const theirs = { ...baseline, version: '0.38.15' };
  answers['admin-stores'] = {
    ...stores,
    stores: [{ ...chromium, baselineRevision: 5, submissionBaseline: theirs }, firefox],
  };
  // The words outlast a visit of another page.
  await page.evaluate(() => (location.hash = 'downloads'));
  await page.getByText('Tivora 0.44.2').first().waitFor();
  await page.evaluate(() => (location.hash = 'stores'));
  await page.getByText('0.38.15 · 12.08.2026').waitFor();
  await save.click();
  const { known, version: sent, revision, evidence } = (await saved(1)) as Record<string, unknown>;
  assert.deepEqual([known, sent, revision, evidence], [false, '0.38.14', 4, baseline.evidence]);
  await form.getByText('Inzwischen hat jemand anderes').waitFor();
  await form.getByRole('button', { name: 'Aktuellen Stand laden' }).click();
  await until(async () => (await field('version').inputValue()) === '0.38.15');

  answers['admin-store-baseline-save'] = {};
  await field('version').fill('0.38.16');
  await save.click();
  assert.equal(((await saved(2)) as Record<string, unknown>).revision, 5);
  await form.getByText('Einreichungsbasis gespeichert. Die externe Storefreigabe bleibt unverändert.').waitFor();
  assert.equal(await field('version').inputValue(), '0.38.15');

  const broken = { ...packed, verified: false };
  answers['admin-stores'] = { ...stores, stores: [{ ...chromium, package: broken }, firefox] };
  await page.getByRole('button', { name: 'Alles aktualisieren' }).click();
  await page.getByText('Prüfsumme nicht bestätigt').waitFor();
  assert.equal(await page.getByRole('link', { name: 'Vorbereitetes Paket herunterladen' }).count(), 1);
});
