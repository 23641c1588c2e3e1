// A record on its way from a window to the server's sums.
import assert from 'node:assert/strict';
import { Readable } from 'node:stream';
import { test } from 'node:test';
import { forwardUsage } from '../../app/desktop/usage/forward-usage.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { Refused } from '../endpoint.ts';
import { openUsage } from './actions.ts';

test('the server adds up, and keeps nothing else', async () => {
  const ground = openAlone(openUsage);
  const { answer } = openUsage(ground);
  const wire: object[] = [];
  const usage = (serverUrl: string) => async (record: object) => {
    const { run } = forwardUsage({ serverUrl }, async ({ url, headers = {}, method, body = '' }) => {
      wire.push({ url, headers, body });
      const request = {
        method: method ?? '',
        host: '',
        url: new URL(url),
        headers,
        body: Readable.from([Buffer.from(body)]),
      };
      const status = await Promise.resolve(answer(request)).then(
        () => 200,
        (error) => (error instanceof Refused ? error.status : 500),
      );
      return { status, headers: {}, body: new Uint8Array() };
    }).usage;
    return (await run(record, 'main')).ok;
  };
  const send = usage('https://chat.example/api.php');
  const age = { consent: 'usage-v1', dimension: 'age', bucket: '30-44', seconds: 0 };
  const minute = { consent: 'usage-v1', dimension: 'desktop', bucket: 'layer', seconds: 60 };
  for (const [record, taken] of [
    [age, true],
    [age, true],
    [minute, true],
    [{ ...minute, seconds: 5 }, true],
    [{ ...minute, seconds: 61 }, false],
    [{ ...age, seconds: 1 }, false],
    [{ ...age, bucket: 'layer' }, false],
    [{ ...age, consent: 'no' }, false],
  ] as const) {
    assert.equal(await send(record), taken, JSON.stringify(record));
  }
  const first = { url: 'https://chat.example/usage.php', headers: { 'Content-Type': 'application/json' } };
  assert.deepEqual(wire[0], { ...first, body: JSON.stringify(age) });
  const asked = wire.length;
  const padded = { ...age, more: '' };
  assert.equal(await send({ ...padded, more: 'x'.repeat(513 - JSON.stringify(padded).length) }), false);
  assert.equal(await usage('http://chat.example/api.php')(age), false);
  assert.equal(wire.length, asked);
  assert.deepEqual(
    ground.database
      .prepare('SELECT * FROM usage_sums')
      .all()
      .map((row) => ({ ...row })),
    [
      { month: '2026-05', dimension: 'age', bucket: '30-44', samples: 2, seconds: 0 },
      { month: '2026-05', dimension: 'desktop', bucket: 'layer', samples: 2, seconds: 65 },
    ],
  );
});
