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

test('an account that is shut out doesn’t go on as a guest of the same app, and may once it is let in again', async (t) => {
  const server = await startProductServer({ dataDir: temporary(), roles: ['Mira=owner'] });
  t.after(server.close);
  const [mira, emil, paula] = [
    await layAccount(server, 'Mira'),
    await layAccount(server, 'Emil'),
    await layAccount(server, 'Paula'),
  ];
  const enter = async ({ email, password }: typeof mira, chatMode: 'account' | 'guest' = 'account') => {
    const app = await openApp(t, { server });
    await app.call('workspace', { chatMode });
    await through(app, () => app.call('sign-in', { action: 'login', email, password }));
    return app;
  };
  const owner = await enter(mira);
  const restrict = (id: string, blocked: boolean) =>
    owner.call('layer-request', {
      action: 'admin-restrict',
      ...{ peer: `u:${id}`, blocked, reason: '', duration: 'week', network: false },
    });
  for (const { person, chatMode } of [
    { person: emil, chatMode: 'account' as const },
    // Their chat has never named their account.
    { person: paula, chatMode: 'guest' as const },
  ]) {
    const app = await enter(person, chatMode);
    await app.until(({ connected, chatIdentity }) => connected && chatIdentity === chatMode);
    assert.deepEqual(await through(app, () => restrict(person.id, true)), { ok: true });
    await app.call('toggle-pause', false);
    await app.until(({ error, connected }) => !connected && error.includes('Sperre & Einspruch'));
    assert.deepEqual(await restrict(person.id, false), { ok: true });
    await app.until(({ connected, account }) => connected && !account);
  }
});
