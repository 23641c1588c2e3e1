import assert from 'node:assert/strict';
import { test } from 'node:test';
import { MessageStore } from './message-store.ts';

const ROOM = 'a'.repeat(64);
const idOf = (n: number) => n.toString(16).padStart(32, '0');
const message = (n: number, sender = 'mira') => ({
  id: idOf(n),
  room: ROOM,
  sender,
  name: 'Mira',
  text: `${n}`,
  at: n,
});
const range = (from: number, to: number) => Array.from({ length: to - from }, (_, n) => message(from + n));
const texts = (store: MessageStore) => store.messages.get(ROOM)?.map(({ text }) => text) ?? [];

test('only what somebody else wrote while nobody looked is unread', () => {
  const store = new MessageStore();
  store.rememberSelf('me, before the reconnect');
  store.rememberSelf('me');
  store.history(ROOM, range(0, 3));
  assert.equal(store.total(), 0, 'the first history is the baseline');
  store.history(ROOM, range(3, 5), false, true);
  assert.equal(store.total(), 0, 'an asked-for history is old');
  store.history(ROOM, range(0, 7));
  assert.equal(store.total(), 2, 'what was missed while away');
  store.receive(message(7));
  store.receive(message(7));
  store.receive(message(8), true);
  store.receive(message(9, 'me, before the reconnect'));
  assert.equal(store.total(), 3);
  store.read(ROOM);
  store.block(['g:jonas']);
  store.receive(message(10, 'jonas'));
  assert.equal(store.total(), 0, 'nobody would see it');
  store.rememberSelf(idOf(99));
  store.receive({ ...message(11, 'my other computer'), accountId: idOf(99) });
  assert.equal(store.total(), 0, 'they know what they wrote');
});

test('300 messages are kept, 4,096 are recognised', () => {
  const store = new MessageStore();
  for (const each of range(0, 4097)) store.receive(each, true);
  assert.equal(texts(store).length, 300);
  assert.equal(store.receive(message(1), true), false);
  assert.equal(store.receive(message(0), true), true);
  assert.equal(texts(store).length, 300);
});

test('messages stand in the order of their time, and a deleted one never comes back', () => {
  const store = new MessageStore();
  store.history(ROOM, []);
  for (const n of [1, 3, 2]) store.receive(message(n));
  assert.deepEqual(texts(store), ['1', '2', '3']);
  assert.equal(store.deleteMessage(ROOM, idOf(2)), true);
  store.receive(message(2));
  assert.deepEqual([texts(store).join(), store.total()], ['1,3', 2]);
  assert.equal(store.deleteMessage(ROOM, 'not an id'), false);
});
