import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import { test } from 'node:test';
import { layAccount } from '../tests/accounts.ts';
import { temporary } from '../tests/temporary.ts';
import { FolderInUse, lockFolder } from './folder-lock.ts';
import { startProductServer } from './server.ts';

test('a folder has one server: the next one waits for its end, touches nothing until then, and says why it gives up', async (t) => {
  const dataDir = temporary();
  const first = await startProductServer({ dataDir, roles: ['Mira=owner'] });
  const mira = await layAccount(first, 'Mira');
  const before = readdirSync(dataDir);
  await assert.rejects(lockFolder(dataDir, 0), FolderInUse);

  let isThere = false;
  const starting = startProductServer({ dataDir }).finally(() => (isThere = true));
  await assert.rejects(lockFolder(dataDir, 300), FolderInUse);
  assert.equal(isThere, false);
  assert.deepEqual(readdirSync(dataDir), before);
  // The second server was started without her role.
  assert.equal(first.operators.rightsOf(mira).role, 'owner');
  await first.close();
  const second = await starting;
  t.after(second.close);
  assert.equal(second.accounts.find(mira.id)?.username, 'Mira');
});
