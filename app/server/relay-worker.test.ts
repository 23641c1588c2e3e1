import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startRelayWorker } from './relay-worker.ts';

test('a relay in its own thread holds its port, tells who comes second, and lets go at the end', async () => {
  const first = await startRelayWorker({ port: 0 });
  const { port } = first;
  assert.equal((await fetch(`http://127.0.0.1:${port}/health`)).status, 200);
  await assert.rejects(startRelayWorker({ port }), { code: 'EADDRINUSE' });
  await first.close();
  const next = await startRelayWorker({ port });
  await next.close();
});
