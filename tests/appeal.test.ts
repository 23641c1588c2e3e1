// A guest whom the operators shut out: the app says where to go, and what they say there arrives.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { openApp, temporary } from './memory-app.ts';

test('a guest who was shut out hears why, and appeals with the key of their app', async (t) => {
  const server = await startProductServer({ dataDir: temporary(), blocked: ['Emil=Werbung'] });
  t.after(server.close);
  const app = await openApp(t, { server, name: 'Emil' });
  await app.until(({ error, connected }) => !connected && error.includes('Sperre & Einspruch'));

  const appeal = { kind: 'guest', email: '', password: '', body: 'Das war ein Versehen.' } as const;
  const answer = await app.call('appeal', { ...appeal, operation: 'submit' });
  assert.ok(answer.ok, JSON.stringify(answer));
  assert.deepEqual([answer.restricted, answer.reason, answer.items[0]?.body], [true, 'Werbung', appeal.body]);

  const other = await openApp(t, { server, name: 'Paula' });
  const calm = await other.call('appeal', { ...appeal, operation: 'status' });
  assert.ok(calm.ok && !calm.restricted && calm.items.length === 0);
});
