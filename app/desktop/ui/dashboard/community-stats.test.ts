import assert from 'node:assert/strict';
import { test } from 'node:test';
import { settled } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { createCommunityStats } from './community-stats.ts';

function open() {
  const at = { now: 10_000, hidden: false };
  const timers: { due: number; run: () => void }[] = [];
  const requests: { readonly at: number; readonly pages: readonly string[]; answer: (value?: object) => void }[] = [];
  const shown: unknown[] = [];
  const community = createCommunityStats({
    ask(pages) {
      const { promise, resolve, reject } = Promise.withResolvers<object>();
      requests.push({ at: at.now, pages, answer: (value) => (value ? resolve(value) : reject(new Error('Away'))) });
      return promise;
    },
    show: ({ registered, latency }) => shown.push([registered, latency !== null]),
    failed: () => shown.push('failed'),
    isHidden: () => at.hidden,
    clock: {
      now: () => at.now,
      after(milliseconds, run) {
        const timer = { due: at.now + milliseconds, run };
        timers.push(timer);
        return () => void (timers.includes(timer) && timers.splice(timers.indexOf(timer), 1));
      },
    },
  });
  return {
    at,
    asked: requests,
    shown,
    community,
    update: (change: Partial<AppState> = {}) =>
      community.update({
        browsers: [],
        dashboardVisible: true,
        dashboardRevision: 1,
        ...change,
      } as unknown as AppState),
    async answer(value?: object) {
      requests.at(-1)?.answer(value);
      await settled();
    },
    async pass(milliseconds: number) {
      const end = at.now + milliseconds;
      for (;;) {
        const next = timers.filter(({ due }) => due <= end).sort((a, b) => a.due - b.due)[0];
        if (!next) break;
        timers.splice(timers.indexOf(next), 1);
        at.now = next.due;
        next.run();
        await settled();
      }
      at.now = end;
    },
    times: () => requests.map((each) => each.at - 10_000),
  };
}

test('figures are asked for every five seconds, sooner after a change, and never while nobody sees them', async () => {
  const { update, answer, pass, community, times, at } = open();
  update();
  await answer({ registered: 1 });
  await pass(5000);
  assert.deepEqual(times(), [0, 5000]);
  community.invalidate();
  await pass(400);
  await answer({ registered: 2 });
  await pass(800);
  assert.deepEqual(times(), [0, 5000, 6150], 'a change during a question is asked about after it');
  await answer({ registered: 2 });
  community.invalidate();
  community.invalidate();
  await pass(5000);
  assert.deepEqual(times().length, 4, 'many changes need one question');
  await answer({ registered: 2 });
  at.hidden = true;
  community.look();
  await pass(60_000);
  assert.equal(times().length, 4);
  at.hidden = false;
  community.look();
  assert.equal(times().length, 5);
});

test('a failure keeps what was there, and an answer from before the window was hidden is dropped', async () => {
  const { update, answer, pass, shown } = open();
  update();
  await answer();
  assert.deepEqual(shown, ['failed']);
  await pass(5000);
  await answer({ registered: 7 });
  await pass(5000);
  await answer();
  assert.deepEqual(shown.slice(1), [
    [7, true],
    [7, false],
  ]);
  await pass(5000);
  update({ dashboardVisible: false });
  update({ dashboardVisible: true });
  await answer({ registered: 8 });
  assert.equal(shown.length, 3);
  await pass(1000);
  await answer({ registered: 9 });
  assert.deepEqual(shown.at(-1), [9, true]);
});

test('of the open pages, the first 200 that others may see travel', () => {
  const { update, asked } = open();
  const tabs = Array.from({ length: 300 }, (_, id) => ({
    layerId: `l${id % 250}`,
    visible: id > 0,
    excluded: id === 1,
  }));
  update({ browsers: [{ tabs }] } as never);
  const pages = asked[0]?.pages ?? [];
  assert.deepEqual([pages.length, pages[0], new Set(pages).size], [200, 'l2', 200]);
});
