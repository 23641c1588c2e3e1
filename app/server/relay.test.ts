import assert from 'node:assert/strict';
import { once } from 'node:events';
import http from 'node:http';
import net from 'node:net';
import { after, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { type ClientOptions, WebSocket } from 'ws';
import { createRelay, type Relay, type RelayOptions } from './relay.ts';

type Message = Readonly<Record<string, unknown>> & { readonly type: string };

const relays: Relay[] = [];
after(() => Promise.all(relays.map((relay) => relay.close())));

/** Time stands still unless a test moves it. */
const clock = {
  time: 1_000_000,
  beat: () => {},
  now: () => clock.time,
  steady: () => clock.time,
  every(_: number, run: () => void) {
    clock.beat = run;
    return () => {};
  },
};
async function start(options: RelayOptions = {}, time = clock): Promise<Relay> {
  const relay = await createRelay({ port: 0, ...options }, time);
  relays.push(relay);
  return relay;
}

const room = (number: number) => number.toString(16).padStart(64, '0');
const [A, B] = [room(10), room(11)];

async function connect({ port }: Relay, options?: ClientOptions) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/`, options);
  const waiting: Message[] = [];
  let heard = () => {};
  socket.on('message', (data) => {
    waiting.push(JSON.parse(String(data)));
    heard();
  });
  const closed = once(socket, 'close').then(([code, reason]) => `${code} ${reason}`);
  await once(socket, 'open');
  return {
    socket,
    closed,
    send: (...messages: unknown[]) => {
      for (const message of messages) socket.send(JSON.stringify(message));
    },
    /** The next message of that type; what comes before it is dropped. */
    async next(type: string): Promise<Message> {
      for (;;) {
        for (let message = waiting.shift(); message; message = waiting.shift())
          if (message.type === type) return message;
        await new Promise<void>((resolve) => {
          heard = resolve;
        });
      }
    },
  };
}

test('what one writes reaches all who are in the room, and is there for those who come later', async () => {
  const relay = await start();
  const [anna, ben] = [await connect(relay), await connect(relay)];
  const { id } = await anna.next('welcome');
  anna.send(
    { type: 'profile', name: ` A\u0000nna ${'x'.repeat(40)}` },
    { type: 'sync', rooms: [A, B, A.toUpperCase()] },
  );
  assert.deepEqual(await anna.next('history'), { type: 'history', room: A, messages: [] });
  assert.deepEqual(await anna.next('presence'), { type: 'presence', room: A, count: 1 });
  ben.send({ type: 'sync', rooms: [A] });
  assert.equal((await anna.next('presence')).room, B);
  assert.deepEqual(await anna.next('presence'), { type: 'presence', room: A, count: 2 });

  anna.send({ type: 'chat', room: A, text: '  Grüße\n👋\u0007\n' }, { type: 'chat', room: A, text: ' \n ' });
  const { message } = await ben.next('message');
  const { id: messageId, ...fields } = message as Record<string, unknown>;
  assert.match(String(messageId), /^[0-9a-f-]{36}$/);
  assert.deepEqual(fields, { room: A, sender: id, name: `Anna ${'x'.repeat(19)}`, text: 'Grüße\n👋', at: clock.time });
  assert.deepEqual(await anna.next('message'), { type: 'message', message }, 'the author gets it too');

  ben.send({ type: 'participants', room: A, requestId: '0123456789abcdef01234567-and-more' });
  const { members, ...list } = await ben.next('participants');
  assert.deepEqual(list, {
    type: 'participants',
    requestId: '0123456789abcdef01234567',
    total: 2,
    guests: 2,
    unlisted: 0,
    checkedAt: 1000,
  });
  assert.deepEqual((members as unknown[])[1], { id: null, username: 'Gast', guest: true, fields: {} });

  // The clock is set back, and the room's time stands still.
  clock.time -= 5000;
  ben.send({ type: 'chat', room: A, text: 'Hallo' });
  const { message: later } = await ben.next('message');
  clock.time += 5000;
  assert.equal((later as Message).at, clock.time);

  // The room keeps what was said when everybody has left, and one who comes back gets it once.
  ben.send({ type: 'sync', rooms: [] });
  assert.deepEqual(await anna.next('presence'), { type: 'presence', room: A, count: 1 });
  anna.socket.close();
  await anna.closed;
  ben.send({ type: 'sync', rooms: [A] }, { type: 'history', room: A }, { type: 'history', room: B });
  assert.deepEqual(await ben.next('history'), { type: 'history', room: A, messages: [message, later] });
  assert.deepEqual(await ben.next('history'), { type: 'history', room: A, messages: [message, later], backlog: true });
  assert.equal((await ben.next('error')).message, 'Dieser Chat ist nicht geöffnet.');
  assert.deepEqual([...relay.rooms.keys()], [A], 'a room that nobody needs is gone');
});

test('pressed again after a lost answer, a message stands there once, also over another connection', async () => {
  const relay = await start();
  const requestId = 'a'.repeat(32);
  const message = { type: 'chat', room: A, text: 'Ja!', requestId };
  const before = await connect(relay);
  before.send({ type: 'sync', rooms: [A] }, message);
  await before.next('message');
  before.socket.close();
  const now = await connect(relay);
  now.send(
    { type: 'sync', rooms: [A] },
    message,
    { ...message, requestId: 'b'.repeat(32) },
    { type: 'history', room: A },
  );
  await now.next('message');
  const { messages } = await now.next('history');
  assert.deepEqual(
    (messages as Message[]).map((each) => each.requestId),
    [requestId, 'b'.repeat(32)],
  );
});

test('a connection is refused before it can say anything', async () => {
  const relay = await start({ token: 'schlüssel', maxClients: 32 });
  const ask = async (path: string, headers: http.OutgoingHttpHeaders, localAddress = '127.0.0.1') => {
    const upgrade = {
      Connection: 'Upgrade',
      Upgrade: 'websocket',
      'Sec-WebSocket-Version': 13,
      'Sec-WebSocket-Key': 'AAAAAAAAAAAAAAAAAAAAAA==',
    };
    const request = http.get({ port: relay.port, path, localAddress, headers: { ...upgrade, ...headers } });
    request.on('error', () => {});
    return await new Promise<number | undefined>((resolve) => {
      request.on('response', ({ statusCode }) => resolve(statusCode));
      request.on('upgrade', ({ statusCode }) => resolve(statusCode));
    });
  };
  const Authorization = 'Bearer schlüssel';
  const cases: [number, string, http.OutgoingHttpHeaders][] = [
    [403, '/', { Authorization, Origin: 'https://example.org' }],
    [403, '/', { Authorization, Origin: 'null' }],
    [404, '/chat', { Authorization }],
    [404, '/?', { Authorization }],
    [401, '/', {}],
    [401, '/', { Authorization: 'Bearer schluessel' }],
    [101, '/', { Authorization }],
  ];
  for (const [status, path, headers] of cases) assert.equal(await ask(path, headers), status, JSON.stringify(headers));
  for (let more = 1; more < 30; more++) assert.equal(await ask('/', { Authorization }), 101);
  assert.equal(await ask('/', { Authorization }), 429, 'the 31st from one address');
  assert.equal(await ask('/', { Authorization }, '127.0.0.2'), 101);
  assert.equal(await ask('/', { Authorization }, '127.0.0.2'), 101);
  assert.equal(await ask('/', { Authorization }, '127.0.0.3'), 429, 'one more than there may be in all');

  const get = async (path: string) => {
    const answer = await fetch(`http://127.0.0.1:${relay.port}${path}`);
    return [answer.status, answer.headers.get('cache-control'), await answer.text()];
  };
  assert.deepEqual(await get('/health'), [200, 'no-store', '{"service":"tivora","version":1,"ok":true}']);
  assert.deepEqual(await get('/health?'), [404, 'no-store', 'Not found']);
});

test('somebody who sends too much is told so, and then shown out', async () => {
  const relay = await start({ maxRooms: 401 });
  const chat = (text: string) => ({ type: 'chat', room: A, text });
  const writer = await connect(relay);
  writer.send({ type: 'sync', rooms: [A] }, chat(' '), chat('x'.repeat(2001)));
  assert.equal((await writer.next('error')).message, 'Maximal 2.000 Zeichen pro Nachricht.');
  writer.send(...Array.from({ length: 9 }, () => chat('x'.repeat(2000))));
  assert.equal((await writer.next('error')).message, 'Bitte kurz warten, bevor du weiterschreibst.');
  clock.time += 1000;
  writer.send(chat('geht wieder'));
  await writer.next('message');

  const reader = await connect(relay);
  reader.send({ type: 'sync', rooms: Array.from({ length: 450 }, (_, index) => room(1000 + index)) });
  reader.send(...Array.from({ length: 39 }, () => ({ type: 'unknown' })));
  await reader.next('presence');
  assert.equal(relay.rooms.size, 401);
  writer.send({ type: 'sync', rooms: [B, A, room(1000)] });
  assert.equal((await writer.next('error')).message, 'Der Server ist ausgelastet.');
  assert.equal((await writer.next('history')).room, room(1000), 'the other rooms are joined all the same');
  reader.send({ type: 'unknown' });
  assert.equal(await reader.closed, '1008 Rate limit');
});

test('rooms that everybody has left make way, the longest left first; where people are, nothing does', async () => {
  const relay = await start({ maxRooms: 3 });
  const guest = await connect(relay);
  const sayIn = async (...rooms: string[]) => {
    guest.send({ type: 'sync', rooms });
    for (const each of rooms) {
      guest.send({ type: 'chat', room: each, text: 'Hallo' });
      await guest.next('message');
    }
  };
  await sayIn(room(2));
  await sayIn(room(1));
  await sayIn(room(3));
  clock.time += 60_000;
  guest.send({ type: 'sync', rooms: [room(2), room(3), room(4), room(5)] });
  assert.equal((await guest.next('error')).message, 'Der Server ist ausgelastet.');
  assert.deepEqual([...relay.rooms.keys()].sort(), [room(2), room(3), room(4)]);
});

test('long histories reach a slow reader one after another', async () => {
  // Every look at this clock is a second later, so nobody has to wait.
  let time = 0;
  const relay = await start({}, { ...clock, steady: () => (time += 1000) });
  const rooms = Array.from({ length: 20 }, (_, index) => room(index));
  const writer = await connect(relay);
  writer.send({ type: 'sync', rooms });
  /** Writes in small portions: somebody who hears a megabyte of their own words at once is a slow reader, too. */
  async function write(to: string, messages: number): Promise<void> {
    for (let from = 0; from < messages; from += 100) {
      const texts = Array.from({ length: Math.min(100, messages - from) }, (_, index) => from + index);
      for (const number of texts) writer.send({ type: 'chat', room: to, text: `${number} ${'€'.repeat(1900)}` });
      for (const _ of texts) await writer.next('message');
    }
  }
  for (const each of rooms) await write(each, 301);
  const reader = await connect(relay);
  reader.socket.pause();
  reader.send({ type: 'sync', rooms }, { type: 'history', room: A });
  await sleep(100);
  // 35 MB wait for this reader, and a live message doesn't make it a slow one.
  writer.send({ type: 'chat', room: room(0), text: 'live' });
  await writer.next('message');
  reader.socket.resume();
  for (const each of rooms) {
    const history = await reader.next('history');
    const messages = history.messages as Message[];
    assert.deepEqual([history.room, messages.length, history.backlog], [each, 300, undefined]);
    assert.match(String(messages[0]?.text), /^[12] /, 'the oldest falls out');
  }
  assert.equal((await reader.next('history')).backlog, true);

  reader.socket.pause();
  // How much the system itself takes for a reader differs: 5 MB here, 40 MB there. Only what is above it waits in the relay.
  const members = [...(relay.rooms.get(A)?.members ?? [])];
  const keepUp = () => members.every(({ output }) => output.keepsUp());
  for (let portion = 0; portion < 500 && keepUp(); portion++) await write(A, 100);
  assert.ok(!keepUp(), 'the relay keeps more and more for a reader');
  reader.socket.resume();
  assert.equal(await reader.closed, '1013 Slow connection');
});

test('a client that no longer answers is let go', async () => {
  const relay = await start();
  const [silent, awake] = [await connect(relay, { autoPong: false }), await connect(relay)];
  silent.send({ type: 'sync', rooms: [A] });
  awake.send({ type: 'sync', rooms: [A] });
  while ((await awake.next('presence')).count !== 2);
  const answered = once(awake.socket, 'ping');
  clock.beat();
  await answered;
  awake.send({ type: 'history', room: A });
  while (!(await awake.next('history')).backlog);
  clock.beat();
  assert.equal(await silent.closed, '1006 ');
  assert.equal((await awake.next('presence')).count, 1);
});

test('nothing that comes in brings it down, and joins and leaves leave nothing behind', async () => {
  setFlagsFromString('--expose-gc');
  const collect: () => void = runInNewContext('gc');
  const relay = await start({}, { ...clock, steady: () => (clock.time += 1000) });

  const raw = (text: string) =>
    net
      .connect(relay.port, '127.0.0.1', function (this: net.Socket) {
        this.write(text);
      })
      .on('error', () => {});
  const upgrade =
    'GET / HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\n';
  const halfOpen = [
    raw('\0\xff\r\n\r\n'),
    raw('GET / HTTP/1.1\r\nHost'),
    raw(`${upgrade}\r\n`),
    raw(`${upgrade}Origin: x\r\n\r\n`),
    raw(`${upgrade}Sec-WebSocket-Key: AAAAAAAAAAAAAAAAAAAAAA==\r\n\r\n\x81\x05hello`),
  ];
  halfOpen.push(
    raw(upgrade).on('connect', function (this: net.Socket) {
      this.resetAndDestroy();
    }),
  );

  const bad = await connect(relay);
  const frames = [
    '',
    '{',
    'null',
    '[]',
    '7',
    '{"type":"__proto__"}',
    '{"type":"sync","rooms":[null,{},[]]}',
    '['.repeat(60_000),
  ];
  for (const frame of frames) bad.socket.send(frame);
  bad.send(
    { type: 'chat', room: '__proto__', text: {} },
    { type: 'profile', name: { length: 3 } },
    { type: 'participants' },
  );
  assert.equal((await bad.next('participants')).error, 'Dieser Chat ist nicht geöffnet.');
  bad.socket.send('x'.repeat(65_537));
  assert.match(await bad.closed, /^1009 /);

  const visit = async (visits: number) => {
    for (let count = 0; count < visits; count++) {
      const guest = await connect(relay);
      const rooms = Array.from({ length: 20 }, (_, index) => room(count * 20 + index));
      guest.send(
        { type: 'sync', rooms },
        { type: 'sync', rooms: rooms.slice(10) },
        { type: 'participants', room: rooms[10] },
      );
      await guest.next('participants');
      guest.socket.terminate();
      await guest.closed;
    }
    await sleep(50);
    collect();
    return process.memoryUsage().heapUsed;
  };
  const before = await visit(300);
  const growth = (await visit(600)) - before;
  // A single forgotten connection or room for each visit would be several megabytes.
  assert.ok(growth < 1_000_000, `${growth} bytes more after 600 visits`);
  assert.equal(relay.rooms.size, 0);
  for (const socket of halfOpen) socket.destroy();
});
