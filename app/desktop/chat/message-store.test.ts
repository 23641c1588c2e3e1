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
  store.block(['g:mira']);
  assert.equal(store.total(), 0, 'what they wrote before they were blocked, either');
  store.block(['g:jonas']);
  store.receive(message(10, 'jonas'));
  assert.equal(store.total(), 0, 'nobody would see it');
  store.rememberSelf(idOf(99));
  store.receive({ ...message(11, 'my other computer'), accountId: idOf(99) });
  assert.equal(store.total(), 0, 'they know what they wrote');
});

test('what was deleted while the app was away is gone with the next history', () => {
  const store = new MessageStore();
  store.history(ROOM, range(0, 5));
  store.receive(message(5));
  store.history(ROOM, [message(1), message(6)]);
  assert.deepEqual([texts(store).join(), store.total()], ['1,6', 1]);
  // A full history begins somewhere in the middle.
  store.history(ROOM, range(10, 310));
  store.history(ROOM, range(12, 312));
  assert.deepEqual([texts(store).length, texts(store)[0]], [300, '12']);
  store.history(ROOM, []);
  assert.deepEqual(texts(store), []);
  // A relay that was started anew knows nothing of what was said, and deletes nothing.
  store.receive({ ...message(400), id: 'a-b' });
  store.history(ROOM, []);
  assert.deepEqual(texts(store), ['400']);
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

test('once the server’s clock is set back, new words stand below those that they answer, also in a full room', () => {
  const HOUR = 3_600_000;
  const [open, away] = [new MessageStore(), new MessageStore()];
  const before = range(0, 300).map((each) => ({ ...each, at: each.at + HOUR }));
  for (const store of [open, away]) store.history(ROOM, before);
  /** The server corrects the times of what was said before. */
  const now = range(10, 310).map((each) => ({ ...each, at: Math.max(300, each.at) }));
  for (const each of now.slice(-10)) open.receive(each);
  away.history(ROOM, now);
  for (const store of [open, away]) {
    assert.deepEqual(texts(store).join(), now.map(({ text }) => text).join());
    assert.deepEqual(
      store.messages.get(ROOM)?.map(({ at }) => at),
      now.map(({ at }) => at),
    );
    assert.equal(store.total(), 10);
  }
  // All of them have the same time now: what was deleted meanwhile goes all the same.
  away.history(ROOM, [message(9), ...now.filter(({ text }) => text !== '50')]);
  assert.ok(!texts(away).includes('50'));
});

test('an older message that comes up again, once another one is deleted from a full room, changes nobody else’s time', () => {
  const store = new MessageStore();
  const all = range(0, 301).map((each) => ({ ...each, at: each.at * 3_600_000 }));
  store.history(ROOM, all.slice(1));
  const left = all.filter(({ text }) => text !== '50');
  store.history(ROOM, left);
  assert.deepEqual(store.messages.get(ROOM), left);
});
