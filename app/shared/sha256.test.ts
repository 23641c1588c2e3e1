import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import { test } from 'node:test';
import { sha256 } from './sha256.ts';

test('gives the standard digest for every length around a block, and for more than ASCII', () => {
  const texts = ['', 'abc', 'Höhenweg 🥾', ...Array.from({ length: 140 }, (_, length) => 'x'.repeat(length))];
  for (const text of texts) assert.equal(sha256(text), createHash('sha256').update(text).digest('hex'), text);
});
