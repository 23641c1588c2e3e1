import assert from 'node:assert/strict';
import { test } from 'node:test';
import { temporary } from '../tests/temporary.ts';
import { openNetworks } from './networks.ts';

test('a network is one, whichever of its addresses somebody takes, and others are others', () => {
  const folder = temporary();
  const [networkOf, afterTheNextStart] = [openNetworks(folder), openNetworks(folder)];
  const networks = [
    ['192.0.2.7', '::ffff:192.0.2.7'],
    ['192.0.2.8'],
    ['2001:db8:0:7::1', '2001:db8:0:7:ffff:1:2:3', '2001:db8:0:7::', '2001:db8::7:0:0:0:1'],
    ['2001:db8::1', '2001:db8:0:0:9::'],
    ['::1'],
    ['fe80::1%eth0'],
  ];
  const keys = networks.map(([first]) => networkOf({ sender: first }));
  assert.equal(new Set(keys).size, networks.length);
  for (const [index, addresses] of networks.entries()) {
    for (const sender of addresses) assert.equal(afterTheNextStart({ sender }), keys[index], sender);
  }
  assert.notEqual(openNetworks(temporary())({ sender: '192.0.2.7' }), keys[0]);
});
