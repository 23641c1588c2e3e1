import assert from 'node:assert/strict';
import { test } from 'node:test';
import { deviceLayouts, hiding, layoutOf, moved, withDeviceLayout } from './board-layouts.ts';
import type { LayerLayout } from './layer-contents.ts';

const DEFAULT = layoutOf(null);

test('the earlier default order becomes the new one, and all else stays', () => {
  const rest: Omit<LayerLayout, 'order'> = {
    hidden: ['chat'],
    focus: 'images',
    sizes: { posts: { span: 4, height: 300 } },
  };
  const earlier: LayerLayout = { ...rest, order: ['posts', 'reviews', 'images', 'videos', 'chat', 'presence'] };
  assert.deepEqual(layoutOf(earlier), { ...rest, order: DEFAULT.order });
  const own: LayerLayout = { ...rest, order: ['reviews', 'posts', 'images', 'videos', 'chat', 'presence'] };
  assert.equal(layoutOf(own), own);
});

test('a module moves into another one’s place, and hiding one leaves the focus', () => {
  assert.deepEqual(moved(DEFAULT, 'posts', 'videos')?.order, [
    'images',
    'videos',
    'posts',
    'reviews',
    'chat',
    'presence',
  ]);
  assert.deepEqual(moved(DEFAULT, 'videos', 'posts')?.order, [
    'videos',
    'posts',
    'images',
    'reviews',
    'chat',
    'presence',
  ]);
  assert.equal(moved(DEFAULT, 'posts', undefined), undefined);
  const hidden = hiding({ ...DEFAULT, focus: 'posts' }, 'posts');
  assert.deepEqual([hidden.hidden, hidden.focus], [['posts'], '']);
  assert.deepEqual(hiding(hidden, 'posts').hidden, ['posts']);
  assert.deepEqual(hiding(hidden, 'posts', false).hidden, []);
});

test('a device keeps the last hundred layouts by when they were first stored', () => {
  const id = (number: number) => number.toString(16).padStart(64, 'a');
  let text = 'not JSON';
  for (let number = 0; number < 100; number++) text = withDeviceLayout(text, id(number), DEFAULT);
  text = withDeviceLayout(text, id(0), hiding(DEFAULT, 'posts'));
  assert.equal(deviceLayouts(text).size, 100);
  text = withDeviceLayout(text, id(100), DEFAULT);
  assert.deepEqual(
    [deviceLayouts(text).size, deviceLayouts(text).has(id(0)), deviceLayouts(text).has(id(1))],
    [100, false, true],
  );
  assert.equal(deviceLayouts(withDeviceLayout(text, id(1), null)).has(id(1)), false);
});
