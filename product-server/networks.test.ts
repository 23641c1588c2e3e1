import assert from 'node:assert/strict';
import { test } from 'node:test';
import { systemClock } from '../platform/time/clock.ts';
import { temporary } from '../tests/temporary.ts';
import { openNetworks } from './networks.ts';
import { createRateLimit } from './rate-limits.ts';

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

test('one IPv6 line has four times what one of its 256 networks has, however many of them it takes', () => {
  const networkOf = openNetworks(temporary());
  const limit = createRateLimit(systemClock, 3, 60_000);
  const tries = (sender: string, typed = 'mira@example.org') => {
    const key = `${typed} ${networkOf({ sender })}`;
    let count = 0;
    for (; !limit.isReached(key); count++) limit.count(key);
    return count;
  };
  // What strangers type may look like the sign of a new member, who has a part for themselves.
  for (const typed of ['mira@example.org', `${'a'.repeat(32)}/new b`]) {
    const line = Array.from({ length: 256 }, (_, number) =>
      tries(`2001:db8:0:7${number.toString(16).padStart(2, '0')}::1`, typed),
    );
    assert.deepEqual(line, [3, 3, 3, 3, ...Array<number>(252).fill(0)]);
  }
  assert.deepEqual([tries('2001:db8:0:800::1'), tries('192.0.2.7'), tries('192.0.2.8')], [3, 3, 3]);
});
