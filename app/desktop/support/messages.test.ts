// The operators' messages, as far as the whole app has to do with them.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openApp, openServer } from '../../../tests/memory-app.ts';
import { temporary } from '../../../tests/temporary.ts';
import { createOperatorNotifications } from './operator-notifications.ts';

const id = (sign: string | number) => String(sign).padStart(32, '0');

test('the system tells of each important message once, and not while somebody looks', async () => {
  let [now, focused, takes] = [0, false, true];
  const raised: string[] = [];
  const notify = createOperatorNotifications({
    now: () => now,
    isFocused: () => focused,
    raise: async (id) => takes && raised.push(id),
  });
  const ask = async (sign: string | number) => {
    const { ok, ...reply } = await notify({ id: id(sign), severity: 'critical' });
    return ok && reply;
  };
  for (const wrong of [
    { id: id('A'), severity: 'critical' },
    { id: id(1), severity: 'attention' },
    { id: id(1), severity: 'critical', title: 'x' },
  ]) {
    assert.deepEqual(await notify(wrong), { ok: false, error: 'Ungültige Betriebsmeldung.' });
  }
  focused = true;
  assert.deepEqual(await ask(1), { queued: false });
  focused = false;
  takes = false;
  assert.deepEqual(await ask(1), { queued: false, unavailable: true });
  takes = true;
  assert.deepEqual(await Promise.all([ask(1), ask(1)]), [{ queued: true }, { queued: false }]);
  assert.deepEqual(await ask(2), { queued: false, rateLimited: true });
  now = 300_000;
  assert.deepEqual(await ask(1), { queued: false });
  assert.deepEqual(await ask(2), { queued: true });
  assert.deepEqual(raised, [id(1), id(2)]);
});

test('what a guest has confirmed is known at the next start, until it expires', async (t) => {
  const server = await openServer(t);
  const dataDir = temporary();
  const first = await openApp(t, { server, dataDir });
  const soon = Math.floor(Date.now() / 1000) + 600;
  const message = { id: id(1), expires: soon, error: { code: 'update-failed', until: soon } } as const;
  await first.call('message-confirmed', { id: id(2), expires: 1 });
  assert.deepEqual(await first.call('message-confirmed', message), { ok: true });
  assert.deepEqual((await first.state()).confirmedMessages, [message]);
  await first.quit();
  const next = await openApp(t, { server, dataDir });
  assert.deepEqual((await next.state()).confirmedMessages, [message]);
});
