import assert from 'node:assert/strict';
import { test } from 'node:test';
import { settled } from '../../../tests/waiting.ts';
import { coalesceRequests } from './coalesce-requests.ts';

test('what several windows ask at once is asked once, and anew after a moment, a change, or for somebody else', async () => {
  let asked = 0;
  let owner = 'mira';
  let pass = () => {};
  const clock = { after: (_: number, run: () => void) => (pass = run), every: () => () => {} };
  const call = coalesceRequests(
    async () => ++asked,
    () => owner,
    clock,
  );
  const faces = () => call('layer-request', { action: 'avatars', targets: [{ user: 'jonas' }] }, 'main');
  const both = async () => [await faces(), await faces()];
  assert.deepEqual(await both(), [1, 1]);
  await call('layer-request', { action: 'list' }, 'main');
  assert.deepEqual(await both(), [1, 1]);
  pass();
  assert.deepEqual(await both(), [3, 3]);
  const change = call('layer-request', { action: 'block', username: 'Jonas', value: true }, 'main');
  const meanwhile = faces();
  await change;
  await settled();
  assert.notEqual(await faces(), await meanwhile);
  owner = 'jonas';
  assert.deepEqual(await both(), [7, 7]);
});

test('a failure holds for who asked at the same time, and for nobody later', async () => {
  const replies = [{ ok: false }, { ok: true }];
  const call = coalesceRequests(
    async () => replies.shift(),
    () => 'mira',
  );
  const blocked = () => call('guest-contact', { operation: 'blocked' }, 'main');
  assert.deepEqual(await Promise.all([blocked(), blocked()]), [{ ok: false }, { ok: false }]);
  await settled();
  assert.deepEqual(await blocked(), { ok: true });
});
