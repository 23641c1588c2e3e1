import assert from 'node:assert/strict';
import { test } from 'node:test';
import { throttle } from './throttle.ts';

test('the first report counts at once, all that follow share the next turn', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  // On a busy machine even this work takes a while, and the pause after it is longer.
  t.mock.method(performance, 'now', () => 0);
  let runs = 0;
  const report = throttle(
    () => void runs++,
    () => 250,
  );
  const pass = async (milliseconds: number) => {
    await Promise.resolve();
    t.mock.timers.tick(milliseconds);
  };
  report();
  assert.equal(runs, 1);
  for (let more = 0; more < 10; more++) report();
  await pass(249);
  assert.equal(runs, 1);
  await pass(1);
  assert.equal(runs, 2);
  await pass(250);
  assert.equal(runs, 2, 'nothing new');
  report();
  assert.equal(runs, 3);
});
