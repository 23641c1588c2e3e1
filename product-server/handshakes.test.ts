import assert from 'node:assert/strict';
import { once } from 'node:events';
import net, { type Socket } from 'node:net';
import { Duplex, PassThrough } from 'node:stream';
import { after, before, test } from 'node:test';
import { setImmediate as turn } from 'node:timers/promises';
import tls from 'node:tls';
import { temporary } from '../tests/temporary.ts';
import { until } from '../tests/waiting.ts';
import { shakeHandsInTurn } from './handshakes.ts';
import { type ProductServer, startProductServer } from './server.ts';

let server: ProductServer;
before(async () => {
  server = await startProductServer({ dataDir: temporary(), sites: { 'shop.example': () => ({ body: 'Schuhe' }) } });
});
after(() => server.close());
const connect = () => net.connect({ port: server.port, host: '127.0.0.1', noDelay: true });

/** The first word in two records, as TLS allows. */
function inTwoRecords(word: Buffer): Buffer {
  const record = (part: Buffer) => Buffer.concat([Buffer.from([22, 3, 1, part.length >> 8, part.length & 255]), part]);
  return Buffer.concat([record(word.subarray(5, 7)), record(word.subarray(7))]);
}

/** A connection that sends its first word in these pieces. */
function connectIn(cut: (word: Buffer) => readonly Buffer[]): Duplex {
  const socket = connect();
  let isFirst = true;
  const line = new Duplex({
    read: () => socket.resume(),
    async write(piece: Buffer, _, done) {
      const pieces = isFirst ? cut(piece) : [piece];
      isFirst = false;
      for (const each of pieces) {
        await new Promise((sent) => socket.write(each, sent));
        // Pieces that come together would be one again.
        for (let count = 0; count < 20; count++) await turn();
      }
      done();
    },
    destroy: (error, done) => {
      socket.destroy();
      done(error);
    },
  });
  socket.on('data', (piece) => line.push(piece)).on('close', () => line.push(null));
  return line;
}

test('a handshake begins however its first word comes, and another one goes on from it', async () => {
  const at =
    (...places: readonly number[]) =>
    (word: Buffer) =>
      [0, ...places].map((from, index) => word.subarray(from, places[index]));
  const ways = [at(), at(1), at(5), at(7), at(1, 2, 3, 4, 100), (word: Buffer) => at(1, 6, 9, 50)(inTwoRecords(word))];
  let session: Buffer | undefined;
  for (const [index, cut] of ways.entries()) {
    const options = { socket: connectIn(cut), servername: 'shop.example', rejectUnauthorized: false };
    const secure = tls.connect({ ...options, ...(session && { session }) });
    secure.on('session', (given) => (session = given));
    await once(secure, 'secureConnect');
    assert.equal(secure.isSessionReused(), index > 0);
    secure.write('GET / HTTP/1.1\r\nHost: shop.example\r\n\r\n');
    assert.match(String((await once(secure, 'data'))[0]), /^HTTP\/1.1 200/);
    await until(() => session !== undefined);
    secure.destroy();
  }
});

test('whoever leaves before their first word is whole, or speaks something else, leaves nothing behind', async () => {
  for (const said of [
    '',
    '\x16\x03\x01',
    '\x16\x03\x01\x02\x00\x01',
    'GET / HTTP/1.1\r\n\r\n',
    '\x16'.repeat(20_000),
  ]) {
    const socket = connect().resume();
    socket.on('error', () => {});
    if (said.length < 10) socket.end(said, 'latin1');
    else socket.write(said, 'latin1');
    await once(socket, 'close');
  }
});

test('a network that wants many handshakes stands in line, and all others go first', async () => {
  const begun: string[] = [];
  const begin = (socket: Socket) => begun.push(String(socket.remoteAddress));
  const clock = { now: () => 0, steady: () => 0 };
  const come = shakeHandsInTurn(({ sender = '' }) => sender, begin, clock);
  const greet = (remoteAddress: string) => {
    const socket = Object.assign(new PassThrough(), { remoteAddress, setTimeout: () => socket });
    come(socket as unknown as Socket);
    socket.write('\x16\x03\x01\x00\x04\x01\x00\x00\x00', 'latin1');
    return socket;
  };
  const school = Array.from({ length: 200 }, () => greet('a school'));
  greet('a home');
  school.at(-1)?.destroy();
  await until(() => begun.length === 200);
  assert.equal(begun.indexOf('a home'), 100);
});
