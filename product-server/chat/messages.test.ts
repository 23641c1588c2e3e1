import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { ChatMessage } from '../../app/shared/chat/chat-protocol.ts';
import { migrateAll } from '../all-migrations.ts';
import { openMessages } from './messages.ts';

const HOUR = 3_600_000;

function openRoom() {
  const database = new DatabaseSync(':memory:');
  migrateAll(database);
  const clock = { time: 1e12, now: () => clock.time, steady: () => 0 };
  const messages = openMessages({
    database,
    clock,
    read: async (sql, ...values) => database.prepare(sql).all(...values),
  });
  const write = (text: string, network?: string) => {
    const author = { sender: 'mira', person: 'g:mira', name: 'Mira', ...(network && { network }) };
    messages.add('room', author, text);
    messages.makeRoom('room', author);
  };
  const kept = async () => JSON.parse(await messages.latest('room')()) as ChatMessage[];
  return { database, clock, messages, write, kept };
}

test('a clock that jumps takes no message from a full room, and leaves it no time that is still to come', async () => {
  const { database, clock, write, kept } = openRoom();
  let count = 0;
  const writeMany = (until: number) => {
    for (; count < until; count++, clock.time++) write(`${count}`);
  };
  writeMany(350);
  for (const jump of [-HOUR, 9600 * HOUR, -9600 * HOUR, -10_000]) {
    clock.time += jump;
    for (const _ of ['before somebody writes', 'afterwards']) {
      const all = await kept();
      assert.deepEqual(
        all.map(({ text }) => Number(text)),
        Array.from({ length: 300 }, (_, index) => count - 300 + index),
      );
      assert.ok(all.every(({ at }, index) => at >= (all[index - 1]?.at ?? 0) && at <= clock.time));
      writeMany(count + 20);
    }
  }
  const rows = database.prepare('SELECT count(*) AS number FROM chat_messages').get();
  assert.ok(Number(rows?.number) < 320);
});

test('guests of one network leave two thirds of a full chat to others, one message at a time', async () => {
  const { write, kept } = openRoom();
  const counts = async () => {
    const texts = (await kept()).map(({ text }) => text);
    return ['crowd', 'school', 'member'].map((wanted) => texts.filter((text) => text === wanted).length);
  };
  const writeMany = (text: string, count: number, network?: string) => {
    for (let written = 0; written < count; written++) write(text, network);
  };
  writeMany('crowd', 320, 'one machine');
  assert.deepEqual(await counts(), [300, 0, 0]);
  writeMany('member', 1);
  assert.deepEqual(await counts(), [299, 0, 1]);
  writeMany('school', 25, 'a school');
  writeMany('member', 24);
  writeMany('crowd', 300, 'one machine');
  assert.deepEqual(await counts(), [250, 25, 25]);
  writeMany('member', 150);
  writeMany('crowd', 300, 'one machine');
  assert.deepEqual(await counts(), [100, 25, 175]);
});

test('whoever makes room in a full chat has written most in a line with more than a third of it', () => {
  const { messages } = openRoom();
  let seed = 4;
  const below = (end: number) => {
    seed = (seed * 16_807) % 2_147_483_647;
    return seed % end;
  };
  const lines = ['one', 'two', 'three'];
  const groups = lines.flatMap((line) => [line, `new ${line}`]);
  /** Where everybody is now: what members have written counts there, also when they have moved. */
  const groupOf = new Map<string, string>();
  let shown: readonly { readonly id: string; readonly person: string }[] = [];
  const writtenBy = (group = '') => shown.filter(({ person }) => groupOf.get(person) === group).length;
  let writing: readonly string[] = [];
  for (let step = 0; step < 4500; step++) {
    // Now one line writes most, now another, and there now its guests, now its new members.
    const loudest = lines[Math.floor(step / 1000) % 3] ?? '';
    if (step % 250 === 0) {
      writing = groups.flatMap((group) => Array(group.endsWith(loudest) ? 1 + below(10) ** 3 : below(20)).fill(group));
    }
    const group = writing[below(writing.length)] ?? '';
    const isNew = group.startsWith('new');
    const person = isNew ? `u:${(groups.indexOf(group) + 2 * Math.floor(step / 700)) % 6}` : `g:${group}`;
    const author = { sender: '', name: '', person, ...(isNew ? { sharesWith: group, isNew } : { network: group }) };
    groupOf.set(person, group);
    shown = [...shown, { id: JSON.parse(messages.add('room', author, 'Hallo')).id, person }];
    const dropped = messages.makeRoom('room', author);
    if (shown.length <= 300) continue;

    const gone = shown.find(({ id }) => id === (dropped[0] ?? shown[0]?.id));
    const crowds = lines
      .map((line) => [writtenBy(line), writtenBy(`new ${line}`)] as const)
      .filter(([guests, members]) => guests + members > 100);
    const isRight = crowds.some((sizes) => Math.max(...sizes) === writtenBy(groupOf.get(gone?.person ?? '')));
    assert.ok(crowds.length > 0 ? isRight && dropped.length < 2 : dropped.length === 0, `step ${step}`);
    shown = shown.filter((message) => message !== gone);
  }
});

test('a message that the disk takes only until its end is not confirmed', async () => {
  const { database, write, kept } = openRoom();
  // What fails here fails where a full disk does: after the row was given, when it is to be kept.
  database.exec(`CREATE TABLE never (id PRIMARY KEY);
    CREATE TABLE late (id REFERENCES never DEFERRABLE INITIALLY DEFERRED);
    CREATE TRIGGER fails AFTER INSERT ON chat_messages BEGIN INSERT INTO late VALUES (1); END;`);
  assert.throws(() => write('Hallo'));
  assert.deepEqual(await kept(), []);
});
