import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createChatTabs } from './chat-tabs.ts';
import { pageRules } from './page-rules.ts';

const SHOES = 'https://shop.example/schuhe';
const SOCKS = 'https://shop.example/socken';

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

test('whoever hid a page that counts as private by now stays hidden where its site is shown instead', () => {
  const rules = pageRules(['https://docs.google.com/document/d/1a2B3c4D5e6F7g8H9i0J/edit', SHOES]);
  assert.deepEqual(rules.list(), ['https://google.com/', SHOES]);
});
