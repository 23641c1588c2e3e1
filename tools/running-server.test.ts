import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { FolderInUse, lockFolder } from '../product-server/folder-lock.ts';
import { type ProductServer, startProductServer } from '../product-server/server.ts';
import { temporary } from '../tests/temporary.ts';
import { until } from '../tests/waiting.ts';
import { findServer, runningPort, usualPort } from './running-server.ts';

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

test('a start uses the server that runs already, an app that starts itself anew waits for its end, and both take its place at its port', async () => {
  const dataDir = temporary();
  const file = join(dataDir, 'hosts.json');
  const servers: ProductServer[] = [];
  const find = (environment = {}) =>
    findServer(
      dataDir,
      file,
      async (lock, port) => {
        const server = await startProductServer({ dataDir, lock, port });
        writeFileSync(file, JSON.stringify(server.mapping));
        servers.push(server);
      },
      environment,
    );
  const started = (number: number) => until(() => servers[number]);
  await find();
  const first = await started(0);
  let isWaiting = true;
  const begun = performance.now();
  const anew = find({ TIVORA_STARTER: 'tools/start.ts' }).finally(() => (isWaiting = false));
  await assert.rejects(lockFolder(dataDir, 300), FolderInUse);
  await find();
  // It has ten seconds, which a very busy machine may need for the steps before this.
  const waitsLonger = isWaiting || performance.now() - begun > 9000;
  await first.close();
  const second = await started(1);
  await second.close();
  const third = await started(2);
  await third.close();
  await anew;
  assert.equal(waitsLonger, true);
  assert.deepEqual([second.port, third.port], [first.port, first.port]);
});
