import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createFrameLayout } from './frame-layout.ts';

function open(stored: unknown, view = { width: 1440, height: 900 }) {
  const preferences = {
    text: typeof stored === 'string' ? stored : JSON.stringify(stored),
    writes: 0,
    getItem: () => preferences.text,
    async setItem(_: string, value: string) {
      preferences.text = value;
      preferences.writes++;
    },
  };
  return { layout: createFrameLayout(preferences, () => view), preferences, view };
}

test('sizes give way to the window and come back with it', () => {
  const { layout, preferences, view } = open({ sizes: { left: 600, top: 'x' }, kept: 1 }, { width: 1000, height: 800 });
  assert.equal(layout.size('left'), 380);
  assert.equal(layout.size('top'), 68);
  view.width = 1300;
  assert.equal(layout.size('left'), 460);
  view.width = 400;
  assert.equal(layout.size('left'), 180);
  assert.equal(preferences.writes, 0);
  layout.setShown('bottom', false);
  const { kept, sizes, hidden } = JSON.parse(preferences.text);
  assert.deepEqual([kept, sizes.left, hidden.bottom], [1, 600, true]);
});

test('the earlier default height of the dashboard is replaced once', () => {
  for (const [stored, size, writes] of [
    [{ sizes: { bottom: 180 } }, 157, 1],
    [{ sizes: { bottom: 180 }, communitySpacingRevision: 1 }, 180, 0],
    [{ sizes: { bottom: 181 } }, 181, 0],
    ['not JSON', 157, 0],
  ] as const) {
    const { layout, preferences } = open(stored);
    assert.deepEqual([layout.size('bottom'), preferences.writes], [size, writes]);
  }
});

test('in a narrow window one side at a time lies over the rest', () => {
  const { layout, view } = open({}, { width: 640, height: 900 });
  assert.equal(layout.isShown('left'), false);
  layout.setShown('left', true);
  layout.setShown('right', true);
  assert.deepEqual([layout.drawer, layout.isShown('left'), layout.isShown('right')], ['right', false, true]);
  view.width = 1000;
  assert.equal(layout.drawer, undefined);
  view.width = 640;
  assert.equal(layout.drawer, undefined);
});

test('a window of its own leaves alone what the main one has changed since', () => {
  const { layout, preferences } = open({ sizes: { right: 300 } });
  const own = createFrameLayout(preferences, () => ({ width: 1000, height: 760 }));
  layout.setShown('bottom', false);
  own.resize('right', 350);
  own.store();
  const { sizes, hidden } = JSON.parse(preferences.text);
  assert.deepEqual([sizes.right, hidden.bottom], [350, true]);
});

test('a preview is taken back, once, and never stored', () => {
  const { layout, preferences } = open({ hidden: { left: true } });
  const undo = layout.preview('left');
  assert.ok(layout.isShown('left'));
  undo();
  assert.ok(!layout.isShown('left'));
  layout.setShown('left', true);
  undo();
  assert.ok(layout.isShown('left'));
  assert.equal(preferences.writes, 1);
  layout.preview('unknown')();
});
