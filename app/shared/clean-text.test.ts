import assert from 'node:assert/strict';
import { test } from 'node:test';
import { cleanName } from './clean-text.ts';

test('a name keeps what can be seen, whole characters only, and turns nobody else’s text around', () => {
  for (const [given, kept] of [
    ['  Mira\u0000 \u0007K.\n', 'Mira K.'],
    ['\u202emira\u2066', 'mira'],
    ['Zoë 👩‍👩‍👧', 'Zoë 👩‍👩‍👧'],
    [`${'x'.repeat(23)}👋`, 'x'.repeat(23)],
    [`${'x'.repeat(22)}e\u0301\u0302`, 'x'.repeat(22)],
    [`e${'\u0301'.repeat(600)}`, ''],
    ['\u200b \u3164\u2800\ufe0f\u0301', ''],
    ['\u200f', ''],
    [{ toString: 1 }, ''],
  ] as const) {
    assert.equal(cleanName(given, 24), kept, JSON.stringify(given));
  }
});
