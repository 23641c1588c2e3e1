// Somebody whom the operators shut out falls silent at once. The app says where to go, and what they say there arrives.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { layAccount } from './accounts.ts';
import { openApp, through } from './memory-app.ts';
import { temporary } from './temporary.ts';

test('a guest who is shut out hears why, and appeals with the key of their app', async (t) => {
  const server = await startProductServer({ dataDir: temporary(), roles: ['Mira=owner'] });
  t.after(server.close);
  const { email, password } = await layAccount(server, 'Mira');
  const owner = await openApp(t, { server });
  await through(owner, () => owner.call('sign-in', { action: 'login', email, password }));
  const app = await openApp(t, { server, name: 'Emil' });
  await app.until(({ connected }) => connected);

  const ask = (value: object) => owner.call('layer-request', value) as Promise<never>;
  const { items } = (await ask({ action: 'admin-guests', search: 'emil', offset: 0 })) as { items: { id: string }[] };
  const block = { peer: items[0]?.id, blocked: true, reason: 'Werbung', duration: 'week', network: false };
  assert.deepEqual(await ask({ action: 'admin-restrict', ...block }), { ok: true });
  await app.until(({ error, connected }) => !connected && error.includes('Sperre & Einspruch'));

  const appeal = { kind: 'guest', email: '', password: '', body: 'Das war ein Versehen.' } as const;
  const answer = await app.call('appeal', { ...appeal, operation: 'submit' });
  assert.ok(answer.ok, JSON.stringify(answer));
  assert.deepEqual([answer.restricted, answer.reason, answer.items[0]?.body], [true, 'Werbung', appeal.body]);

  const other = await openApp(t, { server, name: 'Paula' });
  const calm = await other.call('appeal', { ...appeal, operation: 'status' });
  assert.ok(calm.ok && !calm.restricted && calm.items.length === 0);
});

test('an account that is shut out doesn’t go on as a guest of the same app', async (t) => {
  const server = await startProductServer({ dataDir: temporary(), roles: ['Mira=owner'] });
  t.after(server.close);
  const [mira, emil] = [await layAccount(server, 'Mira'), await layAccount(server, 'Emil')];
  const [owner, app] = [await openApp(t, { server }), await openApp(t, { server })];
  const enter = (into: typeof app, { email, password }: typeof mira) =>
    through(into, () => into.call('sign-in', { action: 'login', email, password }));
  await enter(owner, mira);
  await enter(app, emil);
  await app.until(({ connected }) => connected);
  const block = { peer: `u:${emil.id}`, blocked: true, reason: '', duration: 'week', network: false };
  const reply = await through(app, () => owner.call('layer-request', { action: 'admin-restrict', ...block }));
  assert.deepEqual(reply, { ok: true });
  await app.until(({ error, connected }) => !connected && error.includes('Sperre & Einspruch'));
});
