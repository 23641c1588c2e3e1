import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ActivityNotification } from '../../../shared/layers/layer-actions.ts';
import { isOfLayers } from '../../../shared/notices/notification-kinds.ts';
import { ownPages } from './notification-list.ts';

test('somebody who reads older notices misses none, although news are looked for at the same time', async () => {
  const all = Array.from({ length: 12 }, (_, id) => ({ id: String(id), kind: id % 3 ? 'replies' : 'friends' }));
  const load = ownPages(isOfLayers, (async (_: string, { offset = 0 }) => ({
    items: all.slice(offset, offset + 4) as ActivityNotification[],
    more: offset + 4 < all.length,
  })) as never);
  const ids = ({ items }: Awaited<ReturnType<typeof load>>) => items.map(({ id }) => id);
  const first = await load(0);
  const [news, older] = await Promise.all([load(0), load(first.items.length)]);
  assert.deepEqual(
    [ids(first), ids(news), ids(older)],
    [
      ['1', '2'],
      ['1', '2'],
      ['4', '5', '7'],
    ],
  );
  assert.deepEqual(ids(await load(5)), ['8', '10', '11']);
});
