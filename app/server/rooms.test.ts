import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Member } from './member.ts';
import { createRooms } from './rooms.ts';

const SILENT = { message() {}, presence() {}, flush() {} };
const member = () => ({ rooms: new Map(), histories: { joined() {}, left() {} } }) as unknown as Member;

test('a full memory takes from rooms that everybody has left, and refuses where people are', () => {
  const rooms = createRooms(100, SILENT);
  /** The relay's 64 MiB hold 67 of these texts. */
  const text = Buffer.alloc(1_000_000, 'x').toString();
  const fill = (id: string, by: Member) => {
    rooms.join(id, by);
    const room = rooms.all.get(id);
    assert.ok(room);
    rooms.say(room, { id: '', sender: '', name: '', at: 0, room: id, text });
    return room;
  };
  const visitor = member();
  const [first, ...others] = Array.from({ length: 70 }, (_, index) => {
    const room = fill(`left ${index}`, visitor);
    rooms.leave(room, visitor);
    return room;
  });
  assert.ok(first && !rooms.all.has(first.id) && rooms.all.has(others.at(-1)?.id ?? ''));
  const stays = Array.from({ length: 67 }, (_, index) => fill(`stays ${index}`, member()));
  assert.throws(() => fill('one more', member()), /voll/);
  assert.ok(stays.every(({ messages }) => messages.length === 1));
});

test('a room’s time never runs backwards, and isn’t ahead for longer than some minutes', () => {
  const rooms = createRooms(1, SILENT);
  rooms.join('room', member());
  const room = rooms.all.get('room') ?? assert.fail();
  const HOUR = 3_600_000;
  const timesAfter = (at: number) => {
    rooms.say(room, { id: '', sender: '', name: '', room: 'room', text: '', at, requestId: `${at}` });
    return room.messages.map((json) => JSON.parse(json).at);
  };
  assert.deepEqual(timesAfter(9 * HOUR), [9 * HOUR]);
  assert.deepEqual(timesAfter(9 * HOUR - 5000), [9 * HOUR, 9 * HOUR]);
  assert.deepEqual(timesAfter(HOUR), [HOUR, HOUR, HOUR]);
  assert.ok(rooms.has(room, `${9 * HOUR}`), 'and a request is known again');
});
