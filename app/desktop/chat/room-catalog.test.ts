import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { SanitizedTab } from '../../shared/addresses/url-privacy.ts';
import { type CatalogInputs, collectRooms, retitle } from './room-catalog.ts';

const tab = (id: number, title: string, more: Partial<SanitizedTab> = {}): SanitizedTab =>
  ({
    id,
    url: `https://seite${id % 3}.example/artikel/${id % 5}`,
    title,
    active: false,
    visible: true,
    privacyRestricted: false,
    ...more,
  }) as SanitizedTab;

function inputs(...tabs: readonly SanitizedTab[]): CatalogInputs {
  const page = { url: 'https://seite0.example/artikel/3', title: 'Von Hand' };
  const browsers = [
    { name: 'Firefox', tabs: tabs.slice(0, 10) },
    { name: 'Chrome', tabs: tabs.slice(10) },
  ];
  const rules = { paused: false, excluded: [], isHidden: () => false, pageAllowed: () => true };
  return { ...rules, browsers, manualPages: [page], sessionPages: [] };
}

test('new titles give the rooms that all tabs together would give, and anything else makes them anew', () => {
  // Several tabs share each page.
  const tabs = Array.from({ length: 20 }, (_, id) => tab(id, `Artikel ${id}`));
  const before = inputs(...tabs);
  const rooms = collectRooms(before);
  for (const [id, changed] of [
    [0, tab(0, 'Neu')],
    [15, tab(15, 'Neu')],
    [3, tab(3, '')],
  ] as const) {
    const now = inputs(...tabs.with(id, changed));
    const next = retitle(rooms, before.browsers, now);
    assert.deepEqual([...(next ?? [])], [...collectRooms(now)]);
    assert.ok([...rooms].filter(([key, room]) => next?.get(key) !== room).length <= 1);
  }
  for (const others of [tabs.slice(1), tabs.with(0, tab(0, 'Neu', { visible: false })), tabs.with(0, tab(1, 'Neu'))]) {
    assert.equal(retitle(rooms, before.browsers, inputs(...others)), undefined);
  }
});

test('a private page that its user keeps out brings them to no chat of its site either', () => {
  const excluded = ['intern.arbeit.example'];
  for (const [more, rooms] of [
    [{ publicHomeProjection: true }, 0],
    [{}, 2],
  ] as const) {
    const home = tab(0, 'arbeit.example', { url: 'https://arbeit.example/', ...more });
    assert.equal(collectRooms({ ...inputs(home), manualPages: [], excluded }).size, rooms);
  }
});
