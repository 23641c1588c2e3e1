import assert from 'node:assert/strict';
import { test } from 'node:test';
import { redacted } from './redaction.ts';

const nested = (levels: number): unknown => (levels === 0 ? 'unten' : { in: nested(levels - 1) });
const list = (length: number) => Array.from({ length }, (_, at) => at);

test('no secret and nothing endless is shown of what the log holds', () => {
  for (const [given, shown] of [
    [{ userToken: 'x', API_KEY: 'x', apiKey: ['x'], privateFilePath: 'x', pathPrivate: 'y' }, undefined],
    [nested(8), nested(8)],
    ['ä'.repeat(5000), 'ä'.repeat(4000)],
    [list(101), list(100)],
    [
      Object.fromEntries(list(101).map((at) => [`k${at}`, at])),
      Object.fromEntries(list(100).map((at) => [`k${at}`, at])),
    ],
    [
      [null, true, 1.5],
      [null, true, 1.5],
    ],
  ] as const) {
    const hidden = 'Geschützt';
    const secrets = { userToken: hidden, API_KEY: hidden, apiKey: hidden, privateFilePath: hidden, pathPrivate: 'y' };
    assert.deepEqual(redacted(given), shown ?? secrets);
  }
  assert.match(JSON.stringify(redacted(nested(9))), /"Begrenzt"/);
});
