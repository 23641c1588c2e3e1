import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount } from '../../../tests/accounts.ts';
import { openAlone } from '../../../tests/endpoint.ts';
import { openLayers } from '../../server-actions.ts';

test('who changes the limit of requests that cost money doesn’t switch them on again that somebody has just switched off', async () => {
  const addresses = { suggest: async () => ({ suggestions: [] }), details: async () => ({ address: {} }) };
  const server = openAlone<keyof ServerActions>((ground) => openLayers({ ...ground, addresses }), ['Mira=owner']);
  const { token } = server.accounts.signIn((await layAccount(server, 'Mira')).id);
  const save = async (change: object) => {
    const fields = { enabled: true, key: 'a key', monthlyLimit: 1000, ...change };
    return (await server.ask('admin-address-save', fields, token)).status;
  };
  const seen = { enabled: true, monthlyLimit: 1000 };
  assert.equal(await save({}), 200);
  for (const _ of ['at first', 'after a lost answer']) assert.equal(await save({ enabled: false, seen }), 200);
  assert.equal(await save({ monthlyLimit: 500, seen }), 409);
  const { enabled, monthlyLimit } = await server.ask('admin-address', {}, token);
  assert.deepEqual([enabled, monthlyLimit], [false, 1000]);
});
