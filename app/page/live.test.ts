import assert from 'node:assert/strict';
import { test } from 'node:test';
import { live } from './live.ts';

function setUp() {
  const loads: PromiseWithResolvers<string>[] = [];
  const seen: string[] = [];
  const ended = new AbortController();
  const view = { owner: 'mira' };
  const posts = live({
    load() {
      const load = Promise.withResolvers<string>();
      loads.push(load);
      return load.promise;
    },
    owner: () => view.owner,
    draw: (value) => seen.push(value),
    failed: (error) => seen.push(`failed: ${error}`),
    signal: ended.signal,
  });
  return { posts, loads, seen, view, ended };
}

test('somebody who asks during a request shares one more after it, and a failure does no harm', async () => {
  const { posts, loads, seen } = setUp();
  const first = posts.refresh();
  const others = [posts.refresh(), posts.refresh()];
  assert.equal(loads.length, 1);
  assert.ok(posts.busy);
  loads[0]?.reject('offline');
  assert.equal(await first, false);
  loads[1]?.resolve('new');
  assert.deepEqual(await Promise.all(others), [true, true]);
  assert.deepEqual(seen, ['failed: offline', 'new']);
  assert.equal(loads.length, 2);
  assert.ok(!posts.busy);
});

test('nothing is drawn for an earlier owner, or in a view that has ended', async () => {
  const { posts, loads, seen, view, ended } = setUp();
  const late = posts.refresh();
  view.owner = 'tomek';
  const next = posts.refresh();
  loads[1]?.resolve("Tomek's");
  loads[0]?.resolve("Mira's");
  assert.deepEqual(await Promise.all([late, next]), [false, true]);
  const last = posts.refresh();
  ended.abort();
  loads[2]?.reject('gone');
  assert.equal(await last, false);
  assert.equal(await posts.refresh(), false);
  assert.deepEqual(seen, ["Tomek's"]);
});
