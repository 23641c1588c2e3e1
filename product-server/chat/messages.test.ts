import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { ChatMessage } from '../../app/shared/chat/chat-protocol.ts';
import { openMessages } from './messages.ts';

test('a clock that is set back takes no message from a full room, and its time never runs backwards', async () => {
  const database = new DatabaseSync(':memory:');
  let now = 1_000_000;
  const messages = openMessages({
    database,
    clock: { now: () => now, steady: () => 0 },
    read: async (sql, ...values) => database.prepare(sql).all(...values),
  });
  const write = (text: string) => messages.add('room', { sender: 'mira', person: 'g:mira', name: 'Mira' }, text);
  for (let count = 0; count < 350; count++, now++) write(`${count}`);
  now -= 3_600_000;
  for (let count = 350; count < 400; count++) write(`${count}`);
  const kept = JSON.parse(await messages.latest('room')()) as ChatMessage[];
  assert.deepEqual(
    kept.map(({ text }) => Number(text)),
    Array.from({ length: 300 }, (_, index) => 100 + index),
  );
  assert.ok(kept.every(({ at }, index) => at >= (kept[index - 1]?.at ?? 0)));
  const rows = database.prepare('SELECT count(*) AS number FROM chat_messages').get();
  assert.ok(Number(rows?.number) < 320);
});
