import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mentionsIn } from './mentions.ts';

test('whoever is named is called, and nobody by the end of a sentence or an address', () => {
  for (const [text, ...names] of [
    ['Danke @Tomek. Und @jonas.b, @TOMEK!', 'Tomek', 'jonas.b'],
    ['mira@post.example', 'post.example'],
    ['https://film.example/@mira/1 @ab', ''],
    [`@${'x'.repeat(25)}`, 'x'.repeat(24)],
  ] as const) {
    assert.deepEqual(mentionsIn(text), names.filter(Boolean), text);
  }
});
