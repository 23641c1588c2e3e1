import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openAlone } from '../../tests/endpoint.ts';
import { openAccount } from './actions.ts';

test('nobody outside hears what is typed before its writer agreed', async () => {
  const heard: string[] = [];
  const addresses = {
    suggest: async ({ query }: { readonly query: string }) => {
      heard.push(query);
      return { suggestions: [{ id: '1', label: 'Uferweg 1, Pirna' }] };
    },
    details: async () => ({ address: { city: 'Pirna' } }),
  };
  const { ask } = openAlone((ground) => openAccount({ ...ground, addresses }));
  const wanted = { query: ' Ufer ', session: '00000000-0000-4000-8000-000000000000', language: 'de' };
  const statusOf = async (fields: object) => (await ask('address-suggest' as never, fields)).status;
  for (const consent of [undefined, false, 'true']) assert.equal(await statusOf({ ...wanted, consent }), 400);
  assert.deepEqual(heard, []);
  assert.equal(await statusOf({ ...wanted, consent: true }), 200);
  assert.deepEqual(heard, ['Ufer']);
  const without = openAlone(openAccount);
  assert.equal((await without.ask('address-status' as never)).enabled, false);
  assert.equal((await without.ask('address-suggest' as never, { ...wanted, consent: true })).status, 503);
});
