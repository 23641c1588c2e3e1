import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { MAKER_HOST } from '../../../app/shared/build-settings.ts';
import type { DownloadsReport } from '../../../app/shared/console/downloads-actions.ts';
import type { StoreEntry, StoresReport } from '../../../app/shared/console/stores-actions.ts';
import { createFetch } from '../../../platform/network/client.ts';
import { askAs, layAccount } from '../../../tests/accounts.ts';
import { temporary } from '../../../tests/temporary.ts';
import { until } from '../../../tests/waiting.ts';
import { feedKey, releaseOf } from '../../../tools/feed.ts';
import { type ProductServer, startProductServer } from '../../server.ts';
import { unzip } from '../../zip.ts';

const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex');

async function operatorOf(server: ProductServer, name: string) {
  const { id } = server.accounts.named(name) ?? (await layAccount(server, name));
  const fetch = createFetch(server.mapping);
  const headers = { Cookie: `__Host-tivora=${server.accounts.signIn(id).token}` };
  return {
    ask: askAs(server, id),
    file: (path: string) => fetch({ url: `https://${MAKER_HOST}${path}`, headers, timeout: 60_000, limit: 10_000_000 }),
  };
}

async function start(t: TestContext, options: { readonly dataDir?: string; readonly extensions?: string } = {}) {
  const roles = ['Mira=owner', 'Jonas=moderator'];
  const server = await startProductServer({ dataDir: temporary(), roles, ...options });
  let closing: Promise<void> | undefined;
  const close = () => (closing ??= server.close());
  t.after(close);
  return { server, close, owner: await operatorOf(server, 'Mira'), moderator: await operatorOf(server, 'Jonas') };
}

function build(folder: string, version: string, permissions: readonly string[]): void {
  const manifest = { version, permissions, minimum_chrome_version: '120', icons: { 128: 'icon.png' } };
  const messages = (text: string) =>
    JSON.stringify({ extensionName: { message: 'Tivora' }, extensionDescription: { message: text } });
  const icon = Buffer.from(`89504e470d0a1a0a0000000d49484452${'00000080'.repeat(2)}00`, 'hex');
  mkdirSync(join(folder, 'chromium'), { recursive: true });
  for (const language of ['de', 'en', 'es', 'fr']) {
    mkdirSync(join(folder, 'chromium/_locales', language), { recursive: true });
    const text = language === 'de' ? `Stand ${version}` : 'Tabs';
    writeFileSync(join(folder, 'chromium/_locales', language, 'messages.json'), messages(text));
  }
  writeFileSync(join(folder, 'chromium/icon.png'), icon);
  writeFileSync(join(folder, 'chromium/manifest.json'), JSON.stringify(manifest));
}

test('the owner hands in a package, and sees what the next one changes', async (t) => {
  const [dataDir, extensions] = [temporary(), temporary()];
  build(extensions, '0.90.1', ['tabs']);
  const { owner, moderator } = await start(t, { dataDir, extensions });
  const report = (): Promise<StoresReport> => owner.ask('admin-stores');
  const chromium = async () => (await report()).stores[0] as StoreEntry;

  const firstReport = await chromium();
  assert.deepEqual(
    [firstReport.state, firstReport.preparedVersion, firstReport.package?.verified],
    ['prepared', '0.90.1', true],
  );
  assert.equal(firstReport.resubmission?.deltaState, 'baseline-unknown');
  const digest = firstReport.package?.sha256 ?? '';
  const url = firstReport.package?.url ?? '';
  const { status, body, headers } = await owner.file(url);
  assert.deepEqual([status, sha256(body)], [200, digest]);
  assert.match(headers['content-disposition'] ?? '', /tivora-chromium-0\.90\.1\.zip/);
  assert.equal((await moderator.file(url)).status, 403);
  const packet = unzip(Buffer.from((await owner.file(firstReport.resubmission?.downloadUrl ?? '')).body));
  assert.equal(sha256(packet.get('tivora-chromium-0.90.1.zip') ?? Buffer.of()), digest);
  assert.equal(String(packet.get('texte/de.txt')), 'Tivora\n\nStand 0.90.1\n');
  assert.match(String((await owner.file(firstReport.resubmission?.instructionsUrl ?? '')).body), /Stand 0\.90\.1/);

  const baseline = {
    store: 'chromium',
    known: true,
    version: '0.90.1',
    submittedOn: '2026-08-12',
    evidence: 'Fall 7',
    packageSha256: digest.toUpperCase(),
    revision: firstReport.baselineRevision,
  };
  for (const wrong of [{ version: 'neu' }, { submittedOn: '2026-02-31' }, { packageSha256: '12' }, { revision: 7 }]) {
    const { status } = await owner.ask('admin-store-baseline-save', { ...baseline, ...wrong });
    assert.equal(status, 'revision' in wrong ? 409 : 400);
  }
  // The first answer was lost.
  for (const _ of [1, 2]) assert.equal((await owner.ask('admin-store-baseline-save', baseline)).status, 200);
  const { baselineHistory } = await report();
  assert.deepEqual(
    baselineHistory.map(({ store, version }) => [store, version]),
    [['chromium', '0.90.1']],
  );
  const handedIn = await chromium();
  assert.deepEqual([handedIn.state, handedIn.resubmission], ['submitted', undefined]);

  build(extensions, '0.90.2', ['tabs', 'alarms']);
  const nextReport = await chromium();
  assert.equal(nextReport.preparedVersion, '0.90.2');
  assert.deepEqual(nextReport.resubmission?.selectedDelta?.notes.de, [
    'Neue Berechtigungen: alarms',
    'Neue Beschreibung: Stand 0.90.2',
  ]);
  assert.deepEqual(nextReport.resubmission?.selectedDelta?.notes.fr, ['Nouvelles autorisations : alarms']);

  const kept = join(dataDir, 'extension-packages');
  const changed = readdirSync(kept).find((name) => name.includes(nextReport.package?.sha256 ?? '')) ?? '';
  writeFileSync(join(kept, changed), 'something else');
  assert.equal((await chromium()).package?.verified, false);
  assert.equal((await owner.file(nextReport.package?.url ?? '')).status, 404);
  rmSync(join(kept, changed));
  await until(async () => (await chromium()).package?.verified);
});

test('the last three published apps stay, each as long as it is what it was', async (t) => {
  const [dataDir, releases] = [temporary(), temporary()];
  const key = feedKey(releases);
  const reportOf = (owner: Awaited<ReturnType<typeof operatorOf>>): Promise<DownloadsReport> =>
    owner.ask('admin-downloads');
  const firstRun = await start(t, { dataDir });
  assert.equal((await reportOf(firstRun.owner)).currentPublicationConfirmed, undefined);
  const publish = (server: ProductServer, build: number) => {
    const file = join(releases, `${build}.exe`);
    writeFileSync(file, Buffer.alloc(200_000, `build ${build} `));
    server.publish(releaseOf(file, key, { version: `1.9.${build}`, build }));
  };
  for (const build of [1, 2, 3, 4]) publish(firstRun.server, build);
  await until(async () => (await reportOf(firstRun.owner)).currentPublicationConfirmed);
  await firstRun.close();

  const { server, owner, moderator } = await start(t, { dataDir });
  const { items } = await reportOf(owner);
  assert.deepEqual(
    items.map(({ version, current }) => [version, current]),
    [
      ['1.9.4', true],
      ['1.9.3', false],
      ['1.9.2', false],
    ],
  );
  for (const { url, bytes, sha256: digest } of items.flatMap(({ files }) => Object.values(files))) {
    const { status, body } = await owner.file(url);
    assert.deepEqual([status, body.length, sha256(body)], [200, bytes, digest]);
    assert.equal((await moderator.file(url)).status, 403);
  }
  // Publishing the same app once more is no new publication.
  publish(server, 4);
  await until(async () => (await reportOf(owner)).currentPublicationConfirmed);
  assert.deepEqual((await reportOf(owner)).items, items);

  const kept = join(dataDir, 'published-apps');
  writeFileSync(join(kept, '1.9.3-3.exe'), Buffer.alloc(200_000, 'something else'));
  t.mock.method(console, 'error', () => {});
  await assert.rejects(owner.file('/review.php/app-download/1.9.3/installer'));
  writeFileSync(join(kept, '1.9.2-2.exe'), 'shorter');
  const [newest, ...damaged] = (await reportOf(owner)).items;
  assert.equal(newest?.health, undefined);
  for (const { health, files } of damaged) assert.deepEqual([health, files], ['critical', {}]);
});
