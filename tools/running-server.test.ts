import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { temporary } from '../tests/temporary.ts';
import { runningPort, usualPort } from './running-server.ts';

test('another start’s server is used once it answers, and not while its file is missing, half written or an earlier one’s', async () => {
  const dataDir = temporary();
  const file = join(dataDir, 'hosts.json');
  assert.equal(await runningPort(file), undefined);
  const server = await startProductServer({ dataDir });
  const mapping = JSON.stringify(server.mapping);
  writeFileSync(file, mapping.slice(0, 100));
  assert.equal(await runningPort(file), undefined);
  writeFileSync(file, mapping);
  assert.equal(await runningPort(file), server.port);
  assert.equal(await usualPort(file), 0);
  await server.close();
  assert.equal(await runningPort(file), undefined);
  assert.equal(await usualPort(file), server.port, 'the next server is found where people know it');
});
