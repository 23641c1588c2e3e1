import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createBrowserFollow, type FollowedBrowser, followable } from './browser-follow.ts';

const SHOES = 'https://shop.example/schuhe';
const SOCKS = 'https://shop.example/socken';
const tabs = [
  { id: 1, url: SHOES, title: 'Schuhe', active: true },
  { id: 2, url: SOCKS, title: '', active: false },
  { id: 3, url: 'https://shop.example/konto', title: '', active: false, privacyRestricted: true },
];
const look = (id: number, revision: number, at?: number): FollowedBrowser => ({
  tabs,
  focus: { id, revision, ...(at ? { at } : {}) },
});

test('the app goes where the user looked last, in whichever browser', () => {
  let now = 4_000_000;
  const follow = createBrowserFollow(() => now);
  const step = (browser: string, seen: FollowedBrowser, allowed = true) => {
    const target = follow.observe(browser, seen, allowed);
    return target && `${target.key} ${target.browser} ${target.tab} ${target.title}`;
  };
  const first = '1 brave 1 Schuhe';
  assert.equal(step('brave', look(1, 1, 1000)), first);
  assert.equal(step('brave', look(1, 1, 1000)), first, 'nothing new');
  assert.equal(step('brave', look(3, 2, 1100)), first, 'a private tab');
  assert.equal(step('brave', { tabs, focus: null }), first, 'no public tab in front');
  assert.equal(step('edge', look(2, 1, 900)), first, 'an older look, told late');
  assert.equal(step('edge', look(2, 2, 1200)), '2 edge 2 shop.example');
  follow.clear(1);
  assert.equal(follow.pending()?.key, 2);
  assert.equal(step('brave', look(1, 3, 1300), false), '2 edge 2 shop.example', 'its user doesn’t want that');
  assert.equal(step('edge', look(1, 3, 1400), false), null);
  assert.equal(step('edge', look(1, 3, 1400)), '3 edge 1 Schuhe', 'allowed again');
  follow.remove('edge');
  assert.equal(follow.pending(), null);

  assert.equal(step('brave', look(1, 4, now)), '4 brave 1 Schuhe');
  now -= 3_600_000;
  assert.equal(step('brave', look(2, 5, now)), '5 brave 2 shop.example', 'the clock was an hour ahead');
});

test('an old extension only tells which tabs are active', () => {
  const follow = createBrowserFollow();
  const active = (...urls: string[]) => ({ tabs: urls.map((url, id) => ({ id, url, title: '', active: true })) });
  assert.equal(follow.observe('a', active(SHOES), true)?.url, SHOES);
  follow.clear();
  assert.equal(follow.observe('a', active(SHOES, SOCKS), true)?.url, SOCKS, 'in a second window');
  follow.clear();
  assert.equal(follow.observe('a', active(SHOES, SOCKS), true), null);
  const mail = { id: 7, url: 'https://mail.example/', title: '', active: true, publicHomeProjection: true };
  assert.equal(follow.observe('a', { tabs: [mail] }, true), null, 'the home that stands for a private tab');
});

test('our own web app is never followed into itself', () => {
  for (const [url, expected] of [
    ['https://tivora.example/app', false],
    ['https://www.tivora.example/app/x?y', false],
    ['https://www.ostrilo.example/app/', false],
    ['https://tivora.example/apparat', true],
    ['http://localhost/', false],
    ['no address', false],
  ] as const) {
    assert.equal(followable(url), expected, url);
  }
});
