import assert from 'node:assert/strict';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { GLOBAL_ROOM } from '../app/shared/chat/global-room.ts';
import { createFetch, jsonOf } from '../platform/network/client.ts';
import { temporary } from '../tests/temporary.ts';
import { settled, until } from '../tests/waiting.ts';
import { startProductServer } from './server.ts';
import { openStorage } from './storage.ts';

/** A picture of one red point. */
const ONE_POINT = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==',
  'base64',
);

/** A disk that takes its time, and sometimes fails. */
function slowDisk() {
  const disk = { flushes: 0, isSlow: false, fails: false, goOn: () => {} };
  const sync = async () => {
    disk.flushes++;
    if (disk.isSlow) await new Promise<void>((done) => (disk.goOn = done));
    if (disk.fails) throw new Error('EIO');
  };
  return { disk, sync };
}

test('those that write meanwhile share the next flush, and one that failed is not made good by a second try', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { disk, sync } = slowDisk();
  const { database, flush, close } = openStorage(join(temporary(), 'server.sqlite'), sync);
  t.after(close);
  database.exec('CREATE TABLE notes (text)');
  const write = async () => {
    database.exec("INSERT INTO notes VALUES ('kept')");
    await flush();
  };
  disk.isSlow = true;
  const first = write();
  await settled();
  const others = [write(), write(), write()];
  disk.isSlow = false;
  disk.goOn();
  await Promise.all([first, ...others, flush()]);
  assert.equal(disk.flushes, 2);

  disk.fails = true;
  await assert.rejects(write(), { status: 503 });
  // The log begins anew: what the system says of the old one proves nothing any more.
  await flush();
  assert.equal(disk.flushes, 3);
});

test('a change is confirmed once it is on the disk, and who only reads waits for nothing', async (t) => {
  t.mock.method(console, 'error', () => {});
  const { disk, sync } = slowDisk();
  const server = await startProductServer({ dataDir: temporary(), sync });
  t.after(server.close);
  const fetch = createFetch(server.mapping);
  const ask = async (fields: object) => {
    const body = JSON.stringify(fields);
    const reply = await fetch({ url: OFFICIAL_CHAT, method: 'POST', body, timeout: 60_000, limit: 1e6 });
    return { status: reply.status, ...(jsonOf(reply) as { session: string; cursor: number }) };
  };
  const { session, cursor: since } = await ask({ action: 'hello' });
  const dispatch = (message: object) => ask({ action: 'dispatch', session, since, message });
  const say = (text: string) => dispatch({ type: 'chat', room: GLOBAL_ROOM, text });
  const { cursor } = await dispatch({ type: 'sync', rooms: [GLOBAL_ROOM], contexts: {} });
  const reader = await ask({ action: 'hello' });

  disk.isSlow = true;
  disk.flushes = 0;
  const order: string[] = [];
  const said = say('Hallo').then(() => order.push('said'));
  await until(() => disk.flushes === 1);
  // Authors who hear their own message take it for confirmed.
  const heard = ask({ action: 'poll', session, since: cursor }).then(() => order.push('heard'));
  await ask({ action: 'poll', session: reader.session, since: reader.cursor });
  assert.deepEqual(order, []);
  disk.isSlow = false;
  disk.goOn();
  await Promise.all([said, heard]);

  disk.fails = true;
  assert.equal((await say('Lost in a power cut')).status, 503);
});

test('a server that ends does what it was asked for before, and then closes its database', async (t) => {
  const errors = t.mock.method(console, 'error', () => {});
  const dataDir = temporary();
  const held: (() => void)[] = [];
  const disk = () => new Promise<undefined>((done) => held.push(() => done(undefined)));
  const server = await startProductServer({ dataDir, disk });
  const form = new FormData();
  const report = { category: 'chat', text: 'Die Liste springt.', email: '', version: '1', requestId: '' };
  for (const [name, value] of Object.entries({ ...report, receipt: '0', diagnostics: '', diagnosticsConsent: '0' })) {
    form.set(name, value);
  }
  form.set('file', new Blob([new Uint8Array(ONE_POINT)]), 'picture.png');
  const url = new URL('/feedback.php', OFFICIAL_CHAT).href;
  const sent = new Response(form);
  const asked = createFetch(server.mapping)({
    url,
    method: 'POST',
    headers: { 'Content-Type': sent.headers.get('content-type') ?? '' },
    body: Buffer.from(await sent.arrayBuffer()),
    timeout: 60_000,
    limit: 1e6,
  });
  await until(() => held.length > 0);
  const closed = server.close();
  await assert.rejects(asked);
  // Time in which a server that doesn't wait would close its database.
  await Promise.race([closed, sleep(200)]);
  for (const goOn of held) goOn();
  await closed;
  await settled();
  assert.deepEqual(errors.mock.calls, []);
  const database = new DatabaseSync(join(dataDir, 'server.sqlite'));
  t.after(() => database.close());
  assert.equal(database.prepare('SELECT text FROM feedback').get()?.text, report.text);
});
