import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sanitizeTab, type TabInput } from '../../shared/addresses/url-privacy.ts';
import { roomFor } from '../../shared/addresses/urls.ts';
import { createChatTabs } from './chat-tabs.ts';
import { pageRules } from './page-rules.ts';
import { type CatalogInputs, chooseRoom, collectRooms } from './room-catalog.ts';

const SHOES = 'https://shop.example/schuhe';
const SOCKS = 'https://shop.example/socken';
const idOf = (url: string) => roomFor(url)?.id ?? assert.fail(url);

const tab = (url: string, more: TabInput = {}) => sanitizeTab({ url, ...more }) ?? assert.fail(url);

const collect = (inputs: Partial<CatalogInputs>) =>
  collectRooms({
    paused: false,
    browsers: [],
    manualPages: [],
    sessionPages: [],
    excluded: [],
    isHidden: () => false,
    pageAllowed: () => true,
    ...inputs,
  });

test('every page gives its own room and one for its site; the first tab names it', () => {
  const rooms = collect({
    sessionPages: [{ url: SHOES, title: 'Later' }],
    manualPages: [{ url: SOCKS, title: '' }],
    browsers: [
      { name: 'Brave', tabs: [tab(`${SHOES}#rot`, { title: 'Schuhe', active: true })] },
      { name: 'Firefox', tabs: [tab(SHOES, { title: 'Schuhe kaufen' })] },
    ],
  });
  const shown = [...rooms.values()].map(({ scope, title, tabs, sources, manual, active }) => [
    scope,
    title,
    tabs,
    sources.join(),
    manual,
    active,
  ]);
  assert.deepEqual(shown, [
    ['page', 'Schuhe', 3, 'Brave,Firefox,Diese Sitzung', false, true],
    ['site', 'Gesamtchat · shop.example', 4, 'Brave,Firefox,Manuell,Diese Sitzung', true, true],
    ['page', 'shop.example', 1, 'Manuell', true, false],
  ]);
});

test('private, hidden and excluded pages give no room', () => {
  for (const inputs of [
    { paused: true },
    { browsers: [{ name: 'Brave', tabs: [tab(SHOES, { visible: false }), tab(`${SHOES}/konto`)] }], manualPages: [] },
    // No server would take it: the page that proves it is a bank's.
    { manualPages: [{ url: 'https://www.paypal.com/', title: '' }] },
    { excluded: ['example'] },
    { excluded: ['www.shop.example'] },
    { isHidden: (url: string) => url === SHOES },
    { manualPages: [], sessionPages: [{ url: SHOES, title: '' }], pageAllowed: () => false },
    { manualPages: [{ url: 'https://shop.example/login?token=abc', title: '' }], excluded: ['shop.example'] },
  ]) {
    assert.equal(collect({ manualPages: [{ url: SHOES, title: '' }], ...inputs }).size, 0, JSON.stringify(inputs));
  }
});

test('a room that is gone hands over to one that makes sense', () => {
  const rooms = collect({ manualPages: [SHOES, SOCKS, 'https://other.example/'].map((url) => ({ url, title: '' })) });
  const [shoes, socks, other] = [idOf(SHOES), idOf(SOCKS), idOf('https://other.example/')];
  const site = rooms.get(shoes)?.siteId ?? assert.fail();
  for (const [selected, page, expected] of [
    [socks, shoes, [socks, socks]],
    [site, socks, [site, socks]],
    [site, other, [site, shoes]],
    ['gone', other, [other, other]],
    [null, null, [shoes, shoes]],
  ] as const) {
    const choice = chooseRoom(rooms, selected, page);
    assert.deepEqual([choice.selected, choice.selectedPage], expected);
  }
});

test('a closed tab hands over to the next one, the last to the one before', () => {
  const tabs = createChatTabs();
  for (const id of ['a', 'b', 'c', 'b']) tabs.open(id, id);
  assert.deepEqual(
    tabs
      .all()
      .map(({ id }) => id)
      .join(),
    'a:a,b:b,c:c',
  );
  assert.equal(tabs.close('b:b')?.room, 'c');
  assert.equal(tabs.close('c:c')?.room, 'a');
  assert.equal(tabs.close('a:a'), undefined);
});

test('five hundred pages can be hidden, each whatever its tail', () => {
  const rules = pageRules(Array.from({ length: 500 }, (_, n) => `https://shop.example/${n}`));
  assert.ok(rules.has('https://www.shop.example/7?utm_source=mail#top'));
  assert.equal(rules.set(SHOES, true), false);
  assert.equal(rules.set('https://shop.example/7', false), true);
  assert.equal(rules.set(SHOES, true), true);
  assert.ok(rules.has(SHOES) && !rules.has(SOCKS));
});
