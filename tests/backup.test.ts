// A server is killed in the middle of a backup, and another one starts from it: all accounts and photos are there.
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import type { FeatureCenter } from '../app/shared/console/operating-actions.ts';
import type { StorageReport, SystemBackupJob } from '../app/shared/console/storage-actions.ts';
import { pageAddress } from '../app/shared/site-pages.ts';
import { createFetch } from '../platform/network/client.ts';
import type { HostMapping } from '../platform/network/host-mapping.ts';
import { newId } from '../product-server/new-id.ts';
import { startProductServer } from '../product-server/server.ts';
import { askAs, askWith, layAccount } from './accounts.ts';
import { call, isReadBy, startApp } from './app.ts';
import { webPages } from './built-pages.ts';
import { GIF, layLayer, layMedia } from './layers.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const SHOP = 'https://shop.example/schuhe';
const ROLES = ['Mira=owner'];
const ADDRESS = new URL('layers.php', OFFICIAL_CHAT).href;

function gif(text: string): Buffer {
  const bytes = Buffer.alloc(50_000, text);
  GIF.copy(bytes);
  return bytes;
}

/** Starts a server in a process of its own, which can be killed. */
async function startServerProcess(t: TestContext, dataDir: string) {
  const args = ['product-server/main.ts', '--data', dataDir, ...ROLES.flatMap((role) => ['--role', role])];
  const server = spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] });
  t.after(() => server.kill('SIGKILL'));
  await once(server.stdout, 'data');
  const mapping: HostMapping = JSON.parse(readFileSync(join(dataDir, 'hosts.json'), 'utf8'));
  return {
    mapping,
    async kill() {
      server.kill('SIGKILL');
      await once(server, 'exit');
    },
  };
}

async function post(mapping: HostMapping, token: string, layer: string, picture: Buffer): Promise<string> {
  const photo = new FormData();
  for (const [name, value] of Object.entries({ layer, title: 'Gipfel', requestId: newId() })) photo.set(name, value);
  photo.set('file', new Blob([new Uint8Array(picture)]), 'gipfel.gif');
  const form = new Response(photo);
  const { body } = await createFetch(mapping)({
    url: ADDRESS,
    method: 'POST',
    headers: { Authorization: `Bearer ${token}`, 'Content-Type': form.headers.get('content-type') ?? '' },
    body: Buffer.from(await form.arrayBuffer()),
    timeout: 60_000,
    limit: 100_000,
  });
  return JSON.parse(String(body)).file;
}

test('a killed backup goes on, and a server that starts from the next one has every account and photo', async (t) => {
  const dataDir = temporary();
  const firstServer = await startProductServer({ dataDir, roles: ROLES });
  const [mira, jonas] = [await layAccount(firstServer, 'Mira'), await layAccount(firstServer, 'Jonas')];
  const layer = layLayer(firstServer, SHOP);
  for (let count = 0; count < 500; count++) await layMedia(firstServer, jonas, SHOP, gif(`Bild ${count}`));
  const [owner, member] = [mira, jonas].map(({ id }) => firstServer.accounts.signIn(id).token) as [string, string];
  await firstServer.close();

  const newest = async (mapping: HostMapping): Promise<SystemBackupJob | undefined> => {
    const { systemBackup }: StorageReport = await askWith(mapping, owner)('admin-storage');
    return systemBackup?.jobs[0];
  };
  const start = (mapping: HostMapping) => askWith(mapping, owner)('admin-system-backup-start', { confirmed: true });
  const killed = await startServerProcess(t, dataDir);
  assert.equal((await start(killed.mapping)).status, 200);
  const photo = await post(killed.mapping, member, layer, gif('Gipfel'));
  const broken = await newest(killed.mapping);
  await killed.kill();

  const { mapping, kill } = await startServerProcess(t, dataDir);
  const completedJob = (id?: string) =>
    until(async () => {
      const job = await newest(mapping);
      return job?.state === 'completed' && job.id !== id && job;
    });
  const first = await completedJob();
  assert.equal(first.id, broken?.id);
  await start(mapping);
  const second = await completedJob(first.id);
  assert.ok(second.reusedBytes > 0.9 * second.bytes, `${second.newBytes} of ${second.bytes} were written anew`);

  const restored = join(temporary(), 'restored');
  const order = ['product-server/main.ts', '--data', dataDir, '--restore', `${second.id}=${restored}`];
  const [code] = await once(spawn(process.execPath, order, { stdio: 'inherit' }), 'exit');
  assert.equal(code, 0);
  await kill();

  const server = await startProductServer({ dataDir: restored, roles: ROLES, pages: await webPages() });
  t.after(server.close);
  const fetch = createFetch(server.mapping);
  const { body } = await fetch({ url: `${ADDRESS}?file=${photo}`, timeout: 60_000, limit: 1e6 });
  assert.deepEqual(Buffer.from(body), gif('Gipfel'));

  const ask = askAs(server, mira.id);
  const { settings }: FeatureCenter = await ask('admin-feature-center');
  const { sessionDevices, cookieDays, revision } = settings;
  const sessions = { group: 'sessions', revision, values: { sessionDays: 30, sessionDevices, cookieDays } };
  assert.equal((await ask('admin-feature-save', sessions)).status, 200);
  const app = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(app.quit);
  await app.page.setViewportSize({ width: 1440, height: 900 });
  // The page goes with its reader, and maybe before the answer.
  await call(app.page, 'sign-in', { action: 'login', email: jonas.email, password: jonas.password }).catch(() => {});
  await isReadBy(app.page, 'Jonas');
  await app.page.locator('#account-open', { hasText: 'Jonas' }).click();
  await app.page.getByText('Der Betreiber begrenzt Anmeldungen auf 30 Tage.').waitFor();

  const { settings: texts } = await ask('admin-site-discovery');
  const fr = { ...texts.languages.fr, title: 'Parler de chaque page' };
  const seo = { section: 'seo', revision: texts.revision, languages: { ...texts.languages, fr } };
  assert.equal((await ask('admin-site-discovery-save', seo)).status, 200);
  const home = await fetch({ url: pageAddress('index', 'fr'), timeout: 60_000, limit: 1e6 });
  assert.match(String(Buffer.from(home.body)), /<title>Parler de chaque page<\/title>/);
});
