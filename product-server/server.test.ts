import assert from 'node:assert/strict';
import { hash } from 'node:crypto';
import { once } from 'node:events';
import { cpSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import https from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { after, before, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import tls from 'node:tls';
import { chatsFor } from '../app/shared/addresses/urls.ts';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import type { ChatReply } from '../app/shared/chat/chat-exchange.ts';
import type { ChatMessage, ServerMessage } from '../app/shared/chat/chat-protocol.ts';
import { GLOBAL_ROOM } from '../app/shared/chat/global-room.ts';
import { createFetch, type Fetch, HttpError, jsonOf } from '../platform/network/client.ts';
import { temporary } from '../tests/temporary.ts';
import { type ProductServer, startProductServer } from './server.ts';

const dataDir = mkdtempSync(join(tmpdir(), 'server-'));
let server: ProductServer;
let fetch: Fetch;
before(async () => {
  server = await startProductServer({ dataDir });
  fetch = createFetch(server.mapping);
});
after(async () => {
  await server.close();
  rmSync(dataDir, { recursive: true, force: true });
});

const url = 'https://example.org/a';
const page = chatsFor(url)?.page.id ?? '';

/** A client that speaks as the app does. */
async function client(name: string, key = name.charCodeAt(0).toString(16).padStart(64, '0')) {
  let session = '';
  let since = 0;
  const heard: ServerMessage[] = [];
  const call = async (action: string, message?: object, more: object = {}) => {
    const body = JSON.stringify({ action, plugins: [], ...more, session, since, message });
    const reply = await fetch({ url: OFFICIAL_CHAT, method: 'POST', body, timeout: 60_000, limit: 1e7 });
    const answer = jsonOf(reply) as ChatReply;
    if (answer.ok) {
      ({ session = '', cursor: since = 0 } = answer);
      heard.push(...(answer.events ?? []));
    }
    return { status: reply.status, answer };
  };
  await call('hello', undefined, { client: {}, guestKey: key });
  await call('dispatch', { type: 'profile', name });
  const say = (message: object) => call('dispatch', message);
  const sync = (rooms: string[], contexts: object = { [page]: { url } }) => say({ type: 'sync', rooms, contexts });
  const types = () => heard.splice(0).map((message) => message.type);
  return { call, say, sync, heard, types };
}

/** Sends until the server ends the connection. Gives the status of its answer, if that came through. */
async function sendWithoutEnd(port: number, host: string, path: string): Promise<number> {
  const socket = tls.connect({ port, rejectUnauthorized: false }).on('error', () => {});
  const closed = new Promise((done) => socket.once('close', done));
  let answer = '';
  socket.on('data', (part) => (answer += part));
  socket.write(`POST ${path} HTTP/1.1\r\nHost: ${host}\r\nContent-Length: 1000000000000\r\n\r\n`);
  const more = () => {
    while (!socket.destroyed && socket.write(Buffer.alloc(65_536, ' ')));
  };
  more();
  socket.on('drain', more);
  await closed;
  assert.ok(socket.bytesWritten < 20_000_000, `${socket.bytesWritten} bytes were taken`);
  return Number(answer.split(' ')[1]);
}

test('two people on one page hear each other, and a late one reads what was said', async () => {
  const mira = await client('Mira');
  const jonas = await client('Jonas');
  await mira.sync([page, GLOBAL_ROOM]);
  await jonas.sync([page]);
  mira.types();
  jonas.types();
  await mira.say({ type: 'chat', room: page, text: ' Hallo ' });
  await jonas.call('poll');
  const [message] = jonas.heard;
  assert.ok(message?.type === 'message');
  assert.deepEqual([message.message.name, message.message.text, message.message.room], ['Mira', ' Hallo ', page]);
  assert.match(message.message.id, /^[0-9a-f]{32}$/);

  const late = await client('Paula');
  await late.sync([page]);
  assert.deepEqual(late.types(), ['welcome', 'history', 'presence']);
  const { answer } = await late.say({ type: 'participants', room: page });
  assert.deepEqual(answer.ok && answer.participants?.members.map(({ username }) => username), [
    'Mira',
    'Jonas',
    'Paula',
  ]);
  await late.call('leave');
  assert.equal((await late.call('poll')).status, 410);

  // Only its author takes a message back.
  const { id } = message.message;
  const remove = { type: 'message-delete', id, room: page };
  assert.equal(((await jonas.say(remove)).answer as { deleted?: boolean }).deleted, false);
  assert.equal(((await mira.say(remove)).answer as { deleted?: boolean }).deleted, true);
  await jonas.call('poll');
  assert.equal(jonas.types().at(-1), 'message-deleted');
});

test('a message whose answer was lost stands there once, however often its author presses', async () => {
  const [mira, jonas] = [await client('Mira'), await client('Jonas')];
  for (const each of [mira, jonas]) await each.sync([page]);
  const requestId = 'c'.repeat(32);
  const message = { type: 'chat', room: page, text: 'Ja!', requestId };
  server.fail('/api.php', { kind: 'lost' });
  await assert.rejects(mira.say(message), HttpError);
  server.fail('/api.php');
  await mira.say(message);
  await mira.say({ ...message, requestId: 'd'.repeat(32) });
  await jonas.say(message);
  const said = jonas.heard.filter((event) => event.type === 'message' && event.message.text === 'Ja!');
  assert.equal(said.length, 3);

  // Their author's apps know their own words by the request, as they come and later in the history.
  await mira.call('poll');
  await mira.say({ type: 'history', room: page });
  const idsOf = (messages: readonly ChatMessage[]) =>
    messages.flatMap(({ text, requestId }) => (text === 'Ja!' ? [requestId?.[0]] : []));
  const asHeard = mira.heard.flatMap((event) => (event.type === 'message' ? event.message : []));
  const asKept = mira.heard.flatMap((event) => (event.type === 'history' && event.backlog ? event.messages : []));
  assert.deepEqual(
    [idsOf(asHeard), idsOf(asKept)],
    [
      ['c', 'd', undefined],
      ['c', 'd', undefined],
    ],
  );
});

test('what a lost answer carried comes again', async () => {
  const mira = await client('Mira');
  await mira.sync([page]);
  server.fail('/api.php', { kind: 'cut' });
  await assert.rejects(mira.call('poll'), HttpError);
  server.fail('/api.php');
  await mira.say({ type: 'chat', room: page, text: 'noch da' });
  assert.ok(mira.heard.some((event) => event.type === 'message' && event.message.text === 'noch da'));
});

test('rooms open only with a public address that names them, and refusals keep the connection', async () => {
  // Somebody who hasn't written yet.
  const mira = await client('Oskar');
  await mira.sync([page], { [page]: { url: 'https://example.org/b' } });
  const refused = await mira.say({ type: 'chat', room: page, text: 'x' });
  assert.deepEqual([refused.status, refused.answer], [403, { ok: false, error: 'Dieser Chat ist nicht geöffnet.' }]);
  await mira.sync([page]);
  const written = await Promise.all(
    Array.from({ length: 13 }, () => mira.say({ type: 'chat', room: page, text: 'x' })),
  );
  assert.equal(written.filter(({ status }) => status === 429).length, 1);
  assert.equal((await mira.call('poll')).status, 200);
});

test('what no app of ours sends is refused, and the server goes on', async (t) => {
  const log = t.mock.method(console, 'error', () => {});
  const ask = async (body: string, headers: Readonly<Record<string, string>> = {}) => {
    const reply = await fetch({ url: OFFICIAL_CHAT, method: 'POST', body, headers, timeout: 60_000, limit: 1e6 });
    return [reply.status, (jsonOf(reply) as { error?: string }).error];
  };
  const { session } = (await (await client('Mira')).call('poll')).answer as { session: string };
  const say = (message: unknown) => JSON.stringify({ action: 'dispatch', session, since: 0, message });
  const wrong = [400, 'Ungültige Anfrage.'];
  for (const body of [
    '',
    '{',
    'null',
    '[]',
    '{"action":"__proto__"}',
    '{"action":"poll","session":{"toString":1},"since":0}',
    '{"action":"hello","guestKey":7}',
    say(null),
    say({ type: 'profile', name: { toString: 1 } }),
    say({ type: 'sync', rooms: [page], contexts: null }),
    say({ type: 'guest-contact', operation: 'block', peer: 'x', value: true }),
  ]) {
    assert.deepEqual(await ask(body), wrong, body);
  }
  assert.deepEqual(await ask(say({ type: 'of a newer app' })), [200, undefined]);
  assert.deepEqual(await ask(say({ type: 'chat', room: page, text: ' ' })), [
    400,
    'Bitte 1 bis 2.000 Zeichen eingeben.',
  ]);
  const ended = { Authorization: `Bearer ${'0'.repeat(64)}` };
  assert.deepEqual(await ask('{"action":"hello"}', ended), [401, 'Anmeldung abgelaufen. Bitte erneut anmelden.']);

  // Every object has something by these names.
  for (const host of ['constructor', '__proto__']) {
    const told = { Host: host, 'X-Told': 'x', Accept: 'text/html' };
    const asked = https.get({ port: server.port, path: '/x', headers: told, rejectUnauthorized: false });
    const [{ statusCode, headers }] = await once(asked, 'response');
    asked.destroy();
    assert.deepEqual([statusCode, headers['x-told']], [404, undefined], host);
  }

  assert.equal(await sendWithoutEnd(server.port, new URL(OFFICIAL_CHAT).host, '/api.php'), 413);
  const { port } = server;
  const host = { Host: new URL(OFFICIAL_CHAT).host };
  const broken = https.request({ port, path: '/api.php', method: 'POST', headers: host, rejectUnauthorized: false });
  broken.on('error', () => {});
  broken.write('{"action"');
  await once(broken, 'socket').then(([socket]) => once(socket, 'secureConnect'));
  await sleep(50);
  broken.destroy();
  await ask('');
  assert.deepEqual(
    log.mock.calls.map(({ arguments: [error] }) => error),
    [],
  );
});

test('a reply may be longer than memory, and ends with whoever reads it', async (t) => {
  const log = t.mock.method(console, 'error', () => {});
  const film = new Readable({ read: () => void film.push(Buffer.alloc(65_536)) });
  const closed = new Promise((done) => film.once('close', done));
  const folder = mkdtempSync(join(tmpdir(), 'server-'));
  const sites = {
    'film.example': () => ({ body: film }),
    'clip.example': () => ({ body: Readable.from([Buffer.from('A clip')]) }),
    'known.example': () => ({ status: 304, body: '' }),
  };
  const other = await startProductServer({ dataDir: folder, sites });
  t.after(async () => {
    await other.close();
    rmSync(folder, { recursive: true, force: true });
  });
  const reading = createFetch(other.mapping)({ url: 'https://film.example/', timeout: 60_000, limit: 1_000_000 });
  await assert.rejects(reading, HttpError);
  await closed;
  for (const host of ['clip.example', 'known.example']) await sendWithoutEnd(other.port, host, '/');
  await sleep(10);
  assert.equal(log.mock.callCount(), 0);
});

test('a block lasts, and belongs to who made it', async () => {
  const peer = `g:${'ab'.repeat(16)}`;
  const block = { type: 'guest-contact', operation: 'block', peer, value: true };
  await (await client('Mira')).say(block);
  const list = async (name: string, known?: string) => {
    const { answer } = await (await client(name)).say({ type: 'guest-contact', operation: 'blocked', known });
    return answer.ok && answer.peerData;
  };
  assert.deepEqual(await list('Mira'), { items: [{ target: peer }] });
  assert.deepEqual(await list('Jonas'), { items: [] });
  assert.deepEqual(await list('Mira', hash('sha256', peer)), { notModified: true });
  assert.deepEqual(await list('Jonas', hash('sha256', peer)), { items: [] });
});

test('it is who it says it is, and only to those who know its authority', async () => {
  const health = { url: `${OFFICIAL_CHAT}?action=health`, timeout: 60_000, limit: 1000 };
  assert.deepEqual(jsonOf(await fetch(health)), { ready: true });
  assert.equal((await fetch({ ...health, url: `${new URL(OFFICIAL_CHAT).origin}//` })).status, 404);
  const { authority: _, ...hosts } = server.mapping;
  const stranger = createFetch({ ...hosts, authority: '' });
  await assert.rejects(stranger(health), HttpError);
  assert.equal(statSync(join(dataDir, 'certificates/authority.key')).mode & 0o777, 0o600);
  const next = temporary();
  cpSync(join(dataDir, 'certificates'), join(next, 'certificates'), { recursive: true });
  const again = await startProductServer({ dataDir: next, sites: { 'shop.example': () => ({ body: 'shop' }) } });
  assert.equal(again.mapping.authority, server.mapping.authority, 'the authority stays');
  assert.equal((await createFetch(again.mapping)({ ...health, url: 'https://shop.example/' })).status, 200);
  await again.close();
});
