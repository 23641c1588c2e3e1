import assert from 'node:assert/strict';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { fileSecrets } from '../../../platform/system/key-secrets.ts';
import type { Secrets } from '../../../platform/system/system.ts';
import { temporary } from '../../../tests/temporary.ts';
import { UserError } from '../../shared/user-error.ts';
import { createSignOutQueue } from './sign-out-queue.ts';

const SERVER = 'https://a.example/api.php';
const GONE = 'https://gone.example/api.php';
const session = (number: number, server = SERVER) => ({ server, token: `${number}`.repeat(64) });

function open(dataDir = temporary(), secrets: Secrets = fileSecrets(dataDir)) {
  const file = join(dataDir, 'queue.json');
  const asked: string[] = [];
  const logged: string[] = [];
  const status: Record<string, number> = { [SERVER]: 200, [GONE]: 500 };
  const queue = createSignOutQueue({
    file,
    secrets,
    log: (event) => logged.push(event),
    async ask(server, action, _, token) {
      assert.equal(action, 'logout');
      asked.push(`${token?.[0]}`);
      if (status[server] !== 200) throw UserError.of('No', { status: status[server] ?? 0 });
      return {} as never;
    },
  });
  return { dataDir, file, queue, asked, logged, status };
}

test('a server hears of three sign-outs each time, and one that is gone holds up no other', async () => {
  const { queue, asked, status } = open();
  for (const number of [1, 2, 3, 4]) queue.add(session(number));
  queue.add(session(1));
  for (const number of [5, 6]) queue.add(session(number, GONE));
  await Promise.all([queue.flush(), queue.flush()]);
  assert.deepEqual(asked.toSorted(), ['1', '2', '3', '5']);
  // The server doesn't know the token any more.
  status[SERVER] = 401;
  await queue.flush();
  assert.deepEqual([queue.has(session(4)), queue.pending()], [false, true]);
  status[GONE] = 200;
  await queue.flush();
  assert.equal(queue.pending(), false);
});

test('an entry that nobody can read keeps nobody from signing out', async () => {
  const { dataDir, file, queue, logged } = open();
  queue.add(session(1));
  const stored = JSON.parse(readFileSync(file, 'utf8'));
  assert.doesNotMatch(JSON.stringify(stored), /1111/);
  for (const damaged of [
    JSON.stringify({ ...stored, items: ['encrypted:AAAA', ...stored.items] }),
    '{"schema":1,"items":[',
    ' '.repeat(2_000_000),
  ]) {
    writeFileSync(file, damaged);
    queue.add(session(2));
    assert.equal(queue.has(session(2)), true);
  }
  assert.equal(logged.length, 3);
  assert.equal(readdirSync(dataDir).filter((name) => name.includes('.unreadable-')).length, 3);
});

test('while the secret storage is away, nothing is taken for damaged', () => {
  const { dataDir, queue, file } = open();
  queue.add(session(1));
  const before = readFileSync(file, 'utf8');
  const locked = { ...fileSecrets(dataDir), available: () => false };
  const away = open(dataDir, locked);
  assert.throws(() => away.queue.add(session(2)), /momentan nicht verfügbar/);
  assert.equal(readFileSync(file, 'utf8'), before);

  // A start without a desktop has a key of its own, and leaves alone what the keyring has sealed.
  const headless = open(dataDir, { ...fileSecrets(temporary()), locked: true });
  headless.queue.add(session(2));
  assert.deepEqual([headless.queue.has(session(2)), headless.logged], [true, []]);
  assert.equal(JSON.parse(readFileSync(file, 'utf8')).items[0], JSON.parse(before).items[0]);
});
