import assert from 'node:assert/strict';
import { test } from 'node:test';
import { settled } from '../../../tests/waiting.ts';
import { createUnsentText } from './unsent-text.ts';

test('a text that comes back parts no word, and goes out again as it was', async () => {
  const drafts = new Map<string, string>();
  const sent: string[] = [];
  let answer = (_taken: boolean) => {};
  let now = 0;
  let standing = 0;
  const parts = {
    drafts: {
      text: (place: string) => drafts.get(place) ?? '',
      latest: async (place: string) => drafts.get(place) ?? '',
      write: (place: string, text: string) => void drafts.set(place, text),
    },
    send(text: string) {
      sent.push(text);
      return new Promise<boolean>((done) => (answer = done));
    },
    standing: () => standing,
    changed() {},
  };
  const words = createUnsentText(parts, () => now);
  const write = (text: string) => {
    for (const letter of text) words.typed(words.text + letter);
  };
  const reply = async (taken: boolean) => {
    answer(taken);
    await settled();
  };
  words.enter('room');

  write('Passen die?');
  words.submit();
  write('Ich ha');
  await reply(false);
  write('be 41');
  assert.equal(words.text, 'Passen die?\nIch habe 41');
  words.submit();
  await reply(false);
  now += 2000;
  write('½');
  words.submit();
  await reply(true);
  await reply(true);
  assert.deepEqual(sent, ['Passen die?', 'Passen die?', 'Passen die?', 'Ich habe 41½']);
  assert.deepEqual([words.text, drafts.get('room')], ['', '']);

  // Who hasn't begun to write yet begins a line of their own.
  write('Und in Blau?');
  words.submit();
  await reply(false);
  write('Hallo');
  assert.equal(words.text, 'Und in Blau?\nHallo');
  words.typed('Und in Rot?');
  words.submit();
  await reply(true);
  assert.equal(sent.at(-1), 'Und in Rot?');

  // It was there before, and is there once more after the connection is back.
  standing = 1;
  write('Ja!');
  words.submit();
  write('Und');
  await reply(false);
  words.heard();
  assert.equal(words.text, 'Ja!\nUnd');
  standing = 2;
  words.heard();
  assert.deepEqual([words.text, drafts.get('room')], ['Und', 'Und']);
});
