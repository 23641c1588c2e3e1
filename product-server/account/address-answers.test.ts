import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openAlone } from '../../tests/endpoint.ts';
import { openAccount } from './actions.ts';
import { openAddressRequests } from './address-requests.ts';

test('nobody outside hears what is typed before its writer agreed, nor more often than the owner pays for', async () => {
  const heard: string[] = [];
  const addresses = {
    suggest: async ({ query }: { readonly query: string }, key: string) => {
      heard.push(`${query} ${key}`);
      return { suggestions: [{ id: '1', label: 'Uferweg 1, Pirna' }] };
    },
    details: async () => ({ address: { city: 'Pirna' } }),
  };
  const alone = openAlone((ground) => openAccount({ ...ground, addresses }));
  const { ask } = alone;
  const isOn = async () => (await ask('address-status' as never)).enabled;
  assert.equal(await isOn(), false, 'it begins off');
  const requests = openAddressRequests(alone);
  requests.change({ enabled: true, monthlyLimit: 2, key: 'secret' });
  assert.doesNotMatch(JSON.stringify(alone.database.prepare('SELECT * FROM settings').all()), /secret/);
  const wanted = { query: ' Ufer ', session: '00000000-0000-4000-8000-000000000000', language: 'de' };
  const statusOf = async (fields: object) => (await ask('address-suggest' as never, fields)).status;
  for (const consent of [undefined, false, 'true']) assert.equal(await statusOf({ ...wanted, consent }), 400);
  assert.deepEqual(heard, []);
  assert.equal(await statusOf({ ...wanted, consent: true }), 200);
  assert.deepEqual(heard, ['Ufer secret']);
  requests.change({ enabled: true, monthlyLimit: 2, key: '' });
  assert.deepEqual([await isOn(), await statusOf({ ...wanted, consent: true }), await isOn()], [true, 200, false]);
  assert.equal(await statusOf({ ...wanted, consent: true }), 503, 'the month is used up');
  alone.pass(31 * 86_400_000);
  assert.equal(await isOn(), true);
  requests.change({ enabled: true, monthlyLimit: 1000, key: '' });
  const greedy = alone.askFrom('a stranger');
  const flood = Array.from({ length: 101 }, () => greedy('address-suggest' as never, { ...wanted, consent: true }));
  assert.equal((await Promise.all(flood)).at(-1)?.status, 503);
  assert.equal(await statusOf({ ...wanted, consent: true }), 200, 'one network can’t use up what is there for all');
  const without = openAlone(openAccount);
  assert.equal((await without.ask('address-status' as never)).enabled, false);
  assert.equal((await without.ask('address-suggest' as never, { ...wanted, consent: true })).status, 503);
});
