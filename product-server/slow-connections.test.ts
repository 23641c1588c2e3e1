import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { test } from 'node:test';
import tls from 'node:tls';
import { temporary } from '../tests/temporary.ts';
import { until } from '../tests/waiting.ts';
import { startProductServer } from './server.ts';
import { limitWaitingBytes } from './slow-connections.ts';

test('of one sender’s answers that nobody reads, those go that have waited longest', () => {
  const hold = limitWaitingBytes(100);
  const ended: string[] = [];
  function wait(name: string, sender: string, bytes: number) {
    const answer = Object.assign(new EventEmitter(), { destroyed: false, destroy: () => ended.push(name) });
    hold(sender, answer, bytes);
    return answer;
  }
  wait('first', 'a stranger', 50);
  const read = wait('read', 'a stranger', 40);
  wait('elsewhere', 'a home', 90);
  read.emit('close');
  wait('second', 'a stranger', 50);
  assert.deepEqual(ended, []);
  wait('third', 'a stranger', 60);
  assert.deepEqual(ended, ['first', 'second']);
});

test('whoever reads no answer loses the oldest connection, and the newest stays', async (t) => {
  const text = 'Schuhe '.repeat(1_200_000);
  let asked = 0;
  const answer = () => {
    asked++;
    return { body: text };
  };
  const server = await startProductServer({ dataDir: temporary(), sites: { 'shop.example': answer } });
  t.after(server.close);
  async function ask() {
    const place = { port: server.port, host: '127.0.0.1', rejectUnauthorized: false };
    const connection = tls.connect(place).on('error', () => {});
    await once(connection, 'secureConnect');
    const before = asked;
    connection.write('GET / HTTP/1.1\r\nHost: shop.example\r\n\r\n'.repeat(8));
    await until(() => asked === before + 8);
    return connection;
  }
  const [oldest, newest] = [await ask(), await ask()];
  await once(oldest.resume(), 'close');
  assert.match(String((await once(newest, 'data'))[0]), /^HTTP\/1.1 200/);
  newest.destroy();
});
