// Backups of the running server, as operators ask for them.
import assert from 'node:assert/strict';
import { exec } from 'node:child_process';
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, statSync, truncateSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { type TestContext, test } from 'node:test';
import { promisify } from 'node:util';
import { MAKER_HOST } from '../../app/shared/build-settings.ts';
import type { StorageActions, SystemBackupJob } from '../../app/shared/console/storage-actions.ts';
import { createFetch } from '../../platform/network/client.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { askAs, layAccount } from '../../tests/accounts.ts';
import { layMedia } from '../../tests/layers.ts';
import { layPages } from '../../tests/page-states.ts';
import { temporary } from '../../tests/temporary.ts';
import { until } from '../../tests/waiting.ts';
import { startProductServer } from '../server.ts';
import { unzip } from '../zip.ts';
import { chunkAt } from './chunks.ts';
import { DATABASE, manifestsIn, readManifest } from './manifests.ts';
import { restore } from './restore.ts';

type Report = StorageActions['admin-storage']['out'] & { readonly status: number };
type Preparation = StorageActions['admin-storage-recovery']['out'];

async function open(t: TestContext, options: Partial<Parameters<typeof startProductServer>[0]> = {}) {
  const dataDir = join(temporary(), "Mira's server");
  const server = await startProductServer({ dataDir, roles: ['Mira=owner'], ...options });
  t.after(server.close);
  const mira = await layAccount(server, 'Mira');
  const ask = askAs(server, mira.id);
  const read = (): Promise<Report> => ask('admin-storage');
  const start = () => ask('admin-system-backup-start', { confirmed: true });
  const newest = async (state: SystemBackupJob['state']) =>
    (await read()).systemBackup?.jobs.find((job, at) => at === 0 && job.state === state);
  return { dataDir, server, mira, ask, read, start, newest };
}

/** A picture of four by four pixels, as far as anybody looks. */
function picture(text: string): Buffer {
  const png = Buffer.alloc(3000, text);
  Buffer.from('89504e470d0a1a0a0000000d494844520000000400000004', 'hex').copy(png);
  return png;
}

test('a backup that is made while a hundred people write, upload and delete has every file that it names', async (t) => {
  const { dataDir, server, ask, start, newest, read } = await open(t);
  const page = 'https://shop.example/schuhe';
  let isOver = false;
  async function live(name: string): Promise<void> {
    const person = await layAccount(server, name);
    for (let count = 0; !isOver; count++) {
      const { content } = await layMedia(server, person, page, picture(`${name} ${count}`));
      if (count % 3 === 0) continue;
      server.layers.contents.remove(content);
      await server.layers.files.cleanUp();
    }
  }
  const people = Array.from({ length: 100 }, (_, at) => live(`Person ${at}`));
  assert.equal((await start()).status, 200);
  // Somebody who presses twice begins one backup.
  assert.equal((await start()).status, 200);
  const { id } = await until(() => newest('completed'));
  isOver = true;
  await Promise.all(people);

  const { verification, steps, downloadPath }: Preparation = await ask('admin-storage-recovery', { id });
  assert.deepEqual([verification.state, downloadPath], ['verified', undefined]);
  // The command is run as it is printed.
  const [command = ''] = steps.join('\n').match(/npx .*/) ?? [];
  await promisify(exec)(command);
  const target = `${dataDir}-restored`;
  // The backup holds no key, no certificate, and none of the mails, which have codes.
  assert.deepEqual(readdirSync(target).toSorted(), ['files', 'restored.json', 'server.sqlite', 'signed-out']);
  const copy = new DatabaseSync(join(target, 'server.sqlite'));
  t.after(() => copy.close());
  assert.deepEqual({ ...copy.prepare('PRAGMA integrity_check').get() }, { integrity_check: 'ok' });
  const files = copy.prepare('SELECT id, size FROM layer_files').all();
  const lost = files.filter(({ id, size }) => {
    const file = statSync(join(target, 'files', String(id)), { throwIfNoEntry: false });
    return file?.size !== size;
  });
  assert.deepEqual([files.length > 0, lost], [true, []]);

  const { backups, systemBackup } = await read();
  assert.deepEqual([systemBackup?.jobs.length, backups.database.map((entry) => entry.id)], [1, [id]]);
});

test('old pictures of a backup lose what cameras noted in them, and deleted ones can still be restored', async (t) => {
  const dataDir = temporary();
  const startAt = (dataDir: string) => startProductServer({ dataDir, roles: ['Mira=owner'] });
  async function backUp({ backups }: Awaited<ReturnType<typeof startAt>>): Promise<string> {
    const id = await backups.start();
    await until(() => backups.jobs().some((job) => job.id === id && job.state === 'completed'));
    return id;
  }
  const hasNotes = (dataDir: string, file: string) => readFileSync(join(dataDir, 'files', file)).includes('Dresden');

  const first = await startAt(dataDir);
  const mira = await layAccount(first, 'Mira');
  const note = Buffer.from('\0\0\0\x07tEXtDresden\0\0\0\0', 'latin1');
  const photo = Buffer.concat([picture('').subarray(0, 33), note]);
  const lay = () => layMedia(first, mira, 'https://shop.example/schuhe', photo);
  const [shown, deleted] = [await lay(), await lay()];
  await backUp(first);
  await first.close();
  const database = new DatabaseSync(join(dataDir, DATABASE));
  database.exec('INSERT INTO layer_files_with_notes SELECT id FROM layer_files');
  database.close();

  const second = await startAt(dataDir);
  t.after(second.close);
  await until(() => ![shown, deleted].some(({ file }) => hasNotes(dataDir, file)));
  const restorable = (ask: ReturnType<typeof askAs>) =>
    until(async () => {
      const { items } = await ask('admin-archive', { kind: 'all', status: 'all', limit: 25 });
      const { item } = await ask('admin-archive-detail', { id: items[0].id });
      return item.canRestore && item;
    });
  const ask = askAs(second, mira.id);
  await ask('moderation-delete', { kind: 'content', id: deleted.content });
  await restorable(ask);
  // This backup takes the pictures from the one before: none reads them twice.
  const target = join(temporary(), 'restored');
  restore(join(dataDir, 'backups'), await backUp(second), target);

  const third = await startAt(target);
  t.after(third.close);
  const askThird = askAs(third, mira.id);
  const { id, version, currentStateSHA: expectedStateSHA } = await restorable(askThird);
  const order = { id, version, expectedStateSHA, requestId: '1'.repeat(32) };
  assert.equal((await askThird('admin-archive-restore', order)).restored, true);
  await until(() => !hasNotes(target, shown.file));
});

test('backups rest outside their hours, go on in them, and begin by themselves when they are due', async (t) => {
  let now = Date.parse('2026-05-04T12:00:00Z');
  const clock: Clock = { now: () => now, steady: () => performance.now() };
  const { server, mira, ask, start, newest, read } = await open(t, { clock });
  async function set(changes: object): Promise<void> {
    const { groups, settings } = await ask('admin-feature-center');
    const values = Object.fromEntries(Object.keys(groups.backup.fields).map((key) => [key, settings[key]]));
    const fields = { group: 'backup', revision: settings.revision, values: { ...values, ...changes } };
    assert.equal((await ask('admin-feature-save', { ...fields, password: mira.password })).status, 200);
  }
  const hours = (start: number, end: number) => ({
    systemBackupWindowStartMinute: start * 60,
    systemBackupWindowEndMinute: end * 60,
  });
  await set(hours(1, 5));
  await start();
  const resting = await until(() => newest('paused_window'));
  const { systemBackup } = await read();
  assert.deepEqual(
    [systemBackup?.executionStatus, systemBackup?.ageWarning],
    [{ state: 'paused', pauseReason: 'NIGHT_WINDOW_CLOSED' }, true],
  );
  // If somebody asks for the backup again, it begins at once.
  now = Date.parse('2026-05-05T00:00:00Z');
  server.backups.look();
  const { id, executionState, newBytes, bytes } = await until(() => newest('completed'));
  assert.deepEqual([id, executionState], [resting.id, undefined]);
  // There was no backup before it.
  assert.ok(newBytes > bytes / 2);

  await set({ systemBackupAutomaticEnabled: true, systemBackupIntervalHours: 24 });
  server.backups.look();
  const next = (await read()).systemBackup?.schedule.nextAt;
  assert.equal(next, Date.parse('2026-05-05T23:00:00Z') / 1000);
  now = Number(next) * 1000;
  const begun = performance.now();
  server.backups.look();
  const { id: second } = await until(async () => {
    const job = await newest('completed');
    return job?.id !== id && job;
  });
  const [latest] = (await read()).backups.database;
  const end = now + performance.now() - begun;
  // The backup's time is right, however long the server has been running.
  assert.deepEqual([latest?.id, Number(latest?.at) * 1000 <= end], [second, true]);

  // A backup that is stopped while it rests is no longer said to rest.
  await set(hours(5, 6));
  await start();
  const { id: third } = await until(() => newest('paused_window'));
  await ask('admin-system-backup-cancel', { id: third, confirmed: true });
  const stopped = await until(() => newest('cancelled'));
  assert.deepEqual(
    [stopped.executionState, (await read()).systemBackup?.executionStatus],
    [undefined, { state: 'idle' }],
  );
});

test('a backup that can’t be restored any more isn’t said to be complete, and operators read which it is', async (t) => {
  const { dataDir, server, start, newest, read } = await open(t);
  const place = join(dataDir, 'backups');
  await start();
  const first = await until(() => newest('completed'));
  const [manifest = assert.fail()] = manifestsIn(place);
  const database = readManifest(manifest).files.find(({ path }) => path === DATABASE);
  truncateSync(chunkAt(place, database?.blocks[0] ?? ''), 100);
  // The first page of the database changes with every other one.
  await layAccount(server, 'Jonas');
  await start();
  const { id } = await until(async () => {
    const job = await newest('completed');
    return job?.id !== first.id && job;
  });
  const { systemBackup } = await read();
  const states = systemBackup?.jobs.map((job) => [job.id, job.state]);
  assert.deepEqual(states, [
    [id, 'completed'],
    [first.id, 'failed'],
  ]);
  assert.ok(systemBackup?.damage?.includes(manifest.name));
  assert.deepEqual(restore(place, id, join(temporary(), 'restored')), []);
});

test('a backup that was made while the clock was a year ahead holds no other one back, and counts for none', async (t) => {
  const today = Date.parse('2026-05-04T12:00:00Z');
  let now = today + 31_536_000_000;
  const { server, ask, mira, start, newest, read } = await open(t, {
    clock: { now: () => now, steady: () => performance.now() },
  });
  await start();
  const { id } = await until(() => newest('completed'));
  assert.equal((await read()).systemBackup?.ageWarning, false);
  now = today;
  assert.equal((await read()).systemBackup?.ageWarning, true);
  const { groups, settings } = await ask('admin-feature-center');
  const before = Object.fromEntries(Object.keys(groups.backup.fields).map((key) => [key, settings[key]]));
  const values = { ...before, systemBackupAutomaticEnabled: true };
  const fields = { group: 'backup', revision: settings.revision, values, password: mira.password };
  assert.equal((await ask('admin-feature-save', fields)).status, 200);
  server.backups.look();
  await until(async () => {
    const job = await newest('completed');
    return job && job.id !== id;
  });
  assert.equal((await read()).systemBackup?.ageWarning, false);
});

test('a backup stops when somebody says so, and before the disk is full', async (t) => {
  const room = { free: 4e9, total: 1e11, percent: 4 };
  const { ask, start, newest } = await open(t, { disk: async () => room });
  await start();
  const { error = '' } = await until(() => newest('failed'));
  assert.match(error, /^Angehalten: .* 5 % frei/);
  const cancel = (id: string) => ask('admin-system-backup-cancel', { id, confirmed: true });
  assert.equal((await cancel('0'.repeat(32))).status, 404);

  // Whoever comes too late with it has stopped nothing, and the log doesn't say that they have.
  const { id = '' } = (await newest('failed')) ?? {};
  assert.equal((await cancel(id)).status, 200);
  const [latest] = (await ask('admin-activity')).items;
  assert.deepEqual([latest.action, latest.outcome], ['admin-system-backup-cancel', 'denied']);
});

test('published pages may be fetched by who may see the backups, as they were', async (t) => {
  const site = layPages({ 'index.html': '<h1>Tivora</h1>', 'assets/font-1.woff2': 'a font' });
  const { server, ask, read, mira } = await open(t, { pages: site.pages });
  const { id, current } = await until(async () => (await read()).backups.project[0]);
  const prepared: Preparation = await ask('admin-storage-recovery', { id });
  assert.deepEqual([current, prepared.verification.state], [true, 'verified']);
  const fetch = createFetch(server.mapping);
  const url = `https://${MAKER_HOST}${prepared.downloadPath}`;
  const download = (account: string) => {
    const headers = { Cookie: `__Host-tivora=${server.accounts.signIn(account).token}` };
    return fetch({ url, headers, timeout: 60_000, limit: 1e6 });
  };
  const { body } = await download(mira.id);
  const checksum = createHash('sha256').update(Buffer.from(body)).digest('hex');
  assert.equal(prepared.verification.sha256, checksum, 'the one that is told is that of the file');
  assert.deepEqual([...unzip(Buffer.from(body))].map(([name, bytes]) => [name, String(bytes)]).toSorted(), [
    ['assets/font-1.woff2', 'a font'],
    ['index.html', '<h1>Tivora</h1>'],
  ]);
  assert.equal((await download((await layAccount(server, 'Jonas')).id)).status, 403);
});
