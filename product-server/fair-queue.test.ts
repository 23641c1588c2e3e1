import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createFairQueue } from './fair-queue.ts';

test('a line that somebody fills holds up nobody in another', async () => {
  const enqueue = createFairQueue(2, 200);
  const done: string[] = [];
  const work = async (name: string) => {
    await enqueue(name, async () => void done.push(name));
  };
  // As many networks as one IPv6 line has.
  const line = Array.from({ length: 256 }, (_, network) => work(`${network}/line`));
  await Promise.all([work('owner'), work('neighbour')]);
  assert.ok(done.length < 10, `${done.length} came first`);
  await Promise.all(line);
  done.length = 0;
  const flood = Array.from({ length: 400 }, () =>
    work('stranger').then(
      () => 200,
      ({ status }) => status,
    ),
  );
  await Promise.all([work('owner'), work('neighbour')]);
  assert.ok(done.length < 10, `${done.length} came first`);
  const answers = await Promise.all(flood);
  assert.deepEqual([answers.filter((status) => status === 200).length, answers.at(-1)], [202, 503]);
  await work('stranger');
  assert.equal(done.length, 205);
  // One of 256 phones in one IPv6 line leaves room for the others, which wait for one piece of its work at most.
  const phones = ['a', 'a second', 'a third', 'a fourth', 'a fifth'];
  const flooding = phones.flatMap((phone) => Array.from({ length: 250 }, () => work(`${phone} phone/line`)));
  done.length = 0;
  await work('another phone/line');
  assert.ok(done.length < 15, `${done.length} came first`);
  await Promise.allSettled(flooding);
});
