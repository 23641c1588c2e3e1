import assert from 'node:assert/strict';
import { test } from 'node:test';
import { until } from '../../tests/waiting.ts';
import { openOutlet } from './file-outlet.ts';

test('a file that fails is told from a reader who breaks off, and is no complete answer', async (t) => {
  for (const [who, fails] of [
    ['the file', new Error('The line broke')],
    ['the reader', undefined],
  ] as const) {
    let ended = false;
    async function* parts() {
      try {
        while (true) {
          yield Buffer.alloc(100_000);
          if (fails) throw fails;
        }
      } finally {
        ended = true;
      }
    }
    const outlet = await openOutlet({ name: 'B.txt', type: 'text/plain', parts: parts() }, Promise.resolve());
    t.after(outlet.close);
    assert.equal((await fetch(new URL('/', outlet.address))).status, 404);
    const answer = await fetch(outlet.address);
    if (fails) await assert.rejects(answer.bytes());
    else await answer.body?.cancel();
    await until(() => ended);
    assert.equal(outlet.failure, fails, who);
  }
});
