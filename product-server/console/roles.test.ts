import assert from 'node:assert/strict';
import { test } from 'node:test';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openLayers } from '../server-actions.ts';
import { openRoles } from './roles.ts';

test('a role from the start goes to who is there, and to nobody who takes the name afterwards', async (t) => {
  const said = t.mock.method(console, 'error', () => {});
  const server = openAlone(openLayers);
  t.after(server.connections.close);
  const mira = await layAccount(server, 'Mira');
  const roles = openRoles(server, ['mira=moderator', 'Chefin=owner']);
  assert.match(String(said.mock.calls[0]?.arguments[0]), /nobody is called chefin/);
  const stranger = await layAccount(server, 'Chefin');
  assert.deepEqual(
    [mira, stranger].map((account) => roles.rightsOf(account).role),
    ['moderator', 'user'],
  );
});
