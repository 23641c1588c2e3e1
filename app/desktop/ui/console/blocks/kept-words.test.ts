import assert from 'node:assert/strict';
import { test } from 'node:test';
import { joined } from './kept-words.ts';
import { isSecret } from './outlasting.ts';

test('words that come back take away nothing that others have saved meanwhile, and stand there once', () => {
  for (const [given, typed, now, shown] of [
    ['', 'Meins', '', 'Meins'],
    ['Alt.', 'Alt, aber meins.', 'Alt.', 'Alt, aber meins.'],
    ['Alt.', 'Alt. Meins', 'Neu.', 'Neu.\nMeins'],
    ['Alt.', 'Meins', 'Neu.', 'Neu.\nMeins'],
    ['Alt.', 'Alt. Meins', '', 'Meins'],
    ['Alt.', 'Alt. Meins', 'Alt. Meins', 'Alt. Meins'],
    ['Alt.', '', 'Alt.', 'Alt.'],
  ] as const) {
    assert.equal(joined({ given, typed }, now), shown);
  }
});

test('no field for a key, a code or a password outlasts its window', () => {
  const secret = ['apiKey', 'recoveryCodes', 'control:API-Schlüssel:0', 'neues-Kennwort', 'password', 'botToken'];
  assert.deepEqual(secret.filter(isSecret), secret);
  assert.deepEqual(['reason', 'note', 'body-de', 'control:Interne Notiz:0'].filter(isSecret), []);
});
