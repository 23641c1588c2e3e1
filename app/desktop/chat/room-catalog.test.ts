import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type SanitizedTab, sanitizeTab, type TabInput } from '../../shared/addresses/url-privacy.ts';
import { roomFor } from '../../shared/addresses/urls.ts';
import { type CatalogInputs, chooseRoom, collectRooms, retitle, sameRooms } from './room-catalog.ts';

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

test('a page gives its room and that of its site, unless something speaks against it', () => {
  const shoes = { url: SHOES, title: '' };
  const shown = (...tabs: readonly SanitizedTab[]) => ({ browsers: [{ name: 'Brave', tabs }] });
  const byHand = { manualPages: [shoes] };
  const session = { sessionPages: [shoes] };
  // A private tab stands for its site's home.
  const secret = { url: 'https://shop.example/login?token=abc', title: '' };
  const cases: readonly (readonly [what: string, inputs: Partial<CatalogInputs>, rooms: number])[] = [
    ['a tab', shown(tab(SHOES)), 2],
    ['a tab that its user hid', shown(tab(SHOES, { visible: false })), 0],
    ['a private tab', shown(tab(`${SHOES}/konto`)), 0],
    ['a page added by hand', byHand, 2],
    ['one that was hidden since', { manualPages: [{ ...shoes, visible: false }] }, 0],
    ['a private one', { manualPages: [secret] }, 2],
    ['a private one that was hidden since', { manualPages: [{ ...secret, visible: false }] }, 0],
    // No server would take the room: the page that proves it is a bank's.
    ['a bank', { manualPages: [{ url: 'https://www.paypal.com/', title: '' }] }, 0],
    ['a page of this session', session, 2],
    ['one without its chat', { sessionPages: [{ ...shoes, chatEnabled: false }] }, 0],
    ['one that a browser hides', { ...session, pageAllowed: () => false }, 0],
    ['chats are off', { ...byHand, paused: true }, 0],
    ['the page is hidden', { ...byHand, isHidden: (url) => url === SHOES }, 0],
    ['another page is hidden', { ...byHand, isHidden: (url) => url === SOCKS }, 2],
    ['all such domains are excluded', { ...byHand, excluded: ['example'] }, 0],
    ['its domain is excluded', { ...byHand, excluded: ['www.shop.example'] }, 0],
    ['another domain is excluded', { ...byHand, excluded: ['kasse.shop.example'] }, 2],
    ['a private page of an excluded domain', { manualPages: [secret], excluded: ['shop.example'] }, 0],
  ];
  for (const [what, inputs, rooms] of cases) assert.equal(collect(inputs).size, rooms, what);
});

test('one room stands for http and https, and lists each address of its Second Layer once', () => {
  const tabs = [tab('http://shop.example/schuhe'), tab(SHOES), tab(`${SHOES}?farbe=rot`), tab(SHOES)];
  const [room] = collect({ browsers: [{ name: 'Brave', tabs }] }).values();
  assert.deepEqual([room?.url, room?.sources, room?.tabs], [SHOES, ['Brave'], 4]);
  const addresses = ['http://shop.example/schuhe', SHOES, `${SHOES}?farbe=rot`];
  assert.deepEqual(
    room?.layerPages,
    addresses.map((url) => ({ url, title: 'shop.example' })),
  );
});

test('the safe address stands for a site, whichever page was there first, and the server hears of it', () => {
  const [safe, unsafe] = ['https://shop.example:8080/a', 'http://shop.example:8080/b'];
  const roomsOf = (...urls: readonly string[]) => collect({ manualPages: urls.map((url) => ({ url, title: '' })) });
  for (const rooms of [roomsOf(safe, unsafe), roomsOf(unsafe, safe)]) {
    const site = [...rooms.values()].find(({ scope }) => scope === 'site');
    assert.equal(site?.url, 'https://shop.example:8080/');
    const before = new Map(rooms).set(site.id, { ...site, url: 'http://shop.example:8080/' });
    assert.deepEqual([sameRooms(rooms, before), sameRooms(rooms, new Map(rooms))], [false, true]);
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

const article = (id: number, title: string, more: Partial<SanitizedTab> = {}): SanitizedTab =>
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
  const tabs = Array.from({ length: 20 }, (_, id) => article(id, `Artikel ${id}`));
  const before = inputs(...tabs);
  const rooms = collectRooms(before);
  for (const [id, changed] of [
    [0, article(0, 'Neu')],
    [15, article(15, 'Neu')],
    [3, article(3, '')],
  ] as const) {
    const now = inputs(...tabs.with(id, changed));
    const next = retitle(rooms, before.browsers, now);
    assert.deepEqual([...(next ?? [])], [...collectRooms(now)]);
    assert.ok([...rooms].filter(([key, room]) => next?.get(key) !== room).length <= 1);
  }
  for (const others of [
    tabs.slice(1),
    tabs.with(0, article(0, 'Neu', { visible: false })),
    tabs.with(0, article(1, 'Neu')),
  ]) {
    assert.equal(retitle(rooms, before.browsers, inputs(...others)), undefined);
  }
  const lessOne = { ...before, browsers: before.browsers.slice(0, 1) };
  assert.equal(retitle(rooms, before.browsers, lessOne), undefined, 'a browser is gone');
});

test('a private page that its user keeps out brings them to no chat of its site either', () => {
  const excluded = ['intern.arbeit.example'];
  for (const [more, rooms] of [
    [{ publicHomeProjection: true }, 0],
    [{}, 2],
  ] as const) {
    const home = article(0, 'arbeit.example', { url: 'https://arbeit.example/', ...more });
    assert.equal(collectRooms({ ...inputs(home), manualPages: [], excluded }).size, rooms);
  }
});
