import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sanitizeTab, type TabInput } from '../../shared/addresses/url-privacy.ts';
import { roomFor } from '../../shared/addresses/urls.ts';
import { pageRules } from '../chat/page-rules.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { defaults, type PageRecord } from '../settings/profile-fields.ts';
import { tabRuleKey } from '../settings/settings-profiles.ts';
import { browserName } from './browser-identity.ts';
import type { BrowserSnapshot } from './browser-snapshot.ts';
import { createConnectedBrowsers, shownTabs } from './connected-browsers.ts';

const SHOES = 'https://shop.example/schuhe';
const SOCKS = 'https://shop.example/socken';
const PRIVATE = 'https://mail.google.com/mail/u/0/';

function connect(change: Partial<AppSettings> = {}) {
  const config = { ...defaults(), ...change } as AppSettings;
  const manual = new Map<string, PageRecord>();
  const hidden = pageRules(config.hiddenPages);
  const browsers = createConnectedBrowsers({ config, manualPages: () => manual, hidden: () => hidden });
  const report = (browser: string, tabs: readonly TabInput[], connection: object = browsers) => {
    const clean = tabs.map(sanitizeTab).filter((tab) => tab !== null);
    browsers.set(browser, { name: browser, controls: true, tabs: clean, connection } as unknown as BrowserSnapshot);
    browsers.refreshReported();
  };
  const shown = () =>
    browsers.groups.map(({ id, tabs }) => [id, tabs.map((tab) => (tab.visible ? '+' : '-') + tab.id).join()]);
  return { config, manual, browsers, report, shown };
}

test('groups stand in the user’s order, then as they came, then what was added by hand', () => {
  const { manual, report, shown, browsers } = connect({
    browserView: { order: ['gone', 'edge'], collapsed: { edge: true } },
    hiddenPages: [SOCKS],
    excluded: ['other.example'],
  });
  manual.set('page', { url: SHOES, title: '', visible: false });
  manual.set('mail', { url: 'https://paypal.com/', title: '', visible: false });
  report('brave', [{ url: SHOES }, { url: SOCKS }, { url: SHOES, visible: false }]);
  report('vivaldi', [{ id: 5, url: 'https://a.other.example/' }]);
  report('edge', [
    { id: 1, url: PRIVATE },
    { id: 2, url: 'http://localhost/' },
  ]);
  assert.deepEqual(shown(), [
    ['edge', '+1'],
    ['brave', '+legacy-0,-legacy-1,-legacy-2'],
    ['vivaldi', '+5'],
    ['manual', '-page,-mail'],
  ]);
  const [edge, , vivaldi] = browsers.groups;
  assert.deepEqual([edge?.collapsed, edge?.visibleCount, vivaldi?.count, vivaldi?.visibleCount], [true, 1, 1, 0]);
  assert.deepEqual([edge?.tabs[0]?.url, edge?.tabs[0]?.publicHomeProjection], ['https://www.google.com/', true]);
  assert.deepEqual([SHOES, SOCKS, 'https://nobody.example/'].map(browsers.allows), [true, false, true]);
  // No address gets out of a row that is hidden, excluded or gone.
  const addresses = browsers.groups.flatMap(({ id, tabs }) => tabs.map((tab) => browsers.shownAddress(id, tab.id)));
  assert.deepEqual(
    addresses.filter((address) => address !== undefined),
    ['https://www.google.com/', SHOES],
  );
  assert.equal(browsers.shownAddress('edge', 7), undefined);
});

test('an excluded domain is kept out however it is written, also where its site’s home would stand for it', () => {
  for (const [excluded, url, shown] of [
    ['arbeit.example', 'https://arbeit.example./plan', '-'],
    ['intern.arbeit.example', 'https://intern.arbeit.example/login', '-'],
    ['www.mail.google.com', PRIVATE, '-'],
    ['microsoftonline.com', 'https://login.microsoftonline.com/common', '-'],
    ['intern.arbeit.example', 'https://arbeit.example/', '+'],
    ['shop.example', PRIVATE, '+'],
  ] as const) {
    const { report, browsers } = connect({ excluded: [excluded] });
    report('brave', [{ id: 1, url }]);
    assert.equal(browsers.shownAddress('brave', 1) === undefined ? '-' : '+', shown, `${excluded} ${url}`);
  }
});

test('what the user hid in the app stays hidden until the browser agrees', () => {
  const { report, shown, browsers } = connect();
  const tabs = (visible: boolean) => [
    { id: 1, url: SHOES, visible },
    { id: 2, url: PRIVATE },
  ];
  report('brave', tabs(true));
  for (const id of [1, 2]) browsers.choose('brave', id, false);
  for (const visible of [true, false]) {
    report('brave', tabs(visible));
    assert.deepEqual(shown(), [['brave', '-1,-2']]);
  }
  // Once the browser has said the same, its own word counts again, but for the private tab, of which it knows nothing.
  report('brave', tabs(true));
  assert.deepEqual(shown(), [['brave', '+1,-2']]);
  assert.equal(shownTabs(browsers.groups[0])[0]?.pageId, roomFor(SHOES)?.id);
});

test('a tab that the app hid for good is back once its user shows it in the browser', () => {
  const rule = tabRuleKey('brave', SHOES);
  const { config, report, shown } = connect({ tabRules: { [rule]: false } });
  for (const [visible, expected] of [
    [true, '-1'],
    [false, '-1'],
    [true, '+1'],
  ] as const) {
    report('brave', [{ id: 1, url: SHOES, visible }]);
    assert.deepEqual(shown(), [['brave', expected]]);
  }
  assert.deepEqual(config.tabRules, {});
});

test('somebody who shows a tab in the app and hides it again at once is not taken at an earlier word', async () => {
  const rule = tabRuleKey('brave', SHOES);
  const { config, browsers, report, shown } = connect({ tabRules: { [rule]: false } });
  const says = (visible: boolean) => report('brave', [{ id: 1, url: SHOES, visible }]);
  says(false);
  browsers.choose('brave', 1, false);
  const answer = Promise.withResolvers<boolean>();
  const hiding = browsers.carryOut('brave', 1, () => answer.promise);
  // The browser comes to the first wish only now.
  for (const visible of [false, true]) {
    says(visible);
    assert.deepEqual(shown(), [['brave', '-1']]);
  }
  assert.deepEqual(config.tabRules, { [rule]: false });
  says(false);
  answer.resolve(true);
  await hiding;
  says(true);
  assert.deepEqual([shown(), config.tabRules], [[['brave', '+1']], {}]);
});

test('a tab’s new title is one new row', () => {
  const { report, browsers } = connect({ hiddenPages: [SOCKS] });
  const tabs = (title: string) => [
    { id: 1, url: SHOES, title },
    { id: 2, url: SOCKS },
    { id: 3, url: PRIVATE },
  ];
  report('brave', tabs('Schuhe'));
  const before = browsers.groups[0]?.tabs ?? [];
  report('brave', tabs('Schuhe kaufen'));
  assert.deepEqual(
    browsers.groups[0]?.tabs.map((row, place) => row === before[place]),
    [false, true, true],
  );
});

test('a browser that comes back is believed that a tab is hidden, whatever it was asked while it was away', () => {
  const { report, shown, browsers } = connect();
  const connects = () => report('brave', [{ id: 1, url: SHOES, visible: false }], {});
  connects();
  browsers.choose('brave', 1, true);
  browsers.refresh();
  assert.deepEqual(shown(), [['brave', '+1']]);
  connects();
  assert.deepEqual(shown(), [['brave', '-1']]);
});

test('the end of an old connection takes nothing from the new one', () => {
  const { report, shown, browsers } = connect();
  const [old, fresh] = [{}, {}];
  report('brave', [{ id: 1, url: SHOES }], old);
  report('brave', [{ id: 2, url: SHOES }], fresh);
  assert.equal(browsers.remove('brave', old), false);
  assert.deepEqual(shown(), [['brave', '+2']]);
  assert.equal(browsers.remove('brave', fresh), true);
});

test('browsers are known by their programs', () => {
  const programs = ['chrome.exe', ' Brave ', 'MSEDGE.EXE', 'firefox', 'node.exe'];
  assert.deepEqual(programs.map(browserName), ['Chrome', 'Brave', 'Edge', 'Firefox', undefined]);
});
