import assert from 'node:assert/strict';
import type { Readable } from 'node:stream';
import { buffer } from 'node:stream/consumers';
import { test } from 'node:test';
import { gunzipSync } from 'node:zlib';
import { compress } from './compression.ts';

test('how long an answer is tells nobody whether they guessed its secret', async () => {
  const secret = { csrf: 'a3f95b0c'.repeat(8) };
  const lengths = [];
  for (const text of [secret.csrf, 'b7c2d18e'.repeat(8)]) {
    const { body } = compress({ headers: { 'accept-encoding': 'gzip, br' } }, secret, { ok: true, text });
    const bytes = await buffer(body as Readable);
    assert.deepEqual(JSON.parse(String(gunzipSync(bytes))), { ...secret, ok: true, text });
    lengths.push(bytes.length);
  }
  assert.equal(lengths[0], lengths[1]);
});
