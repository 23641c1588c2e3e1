import assert from 'node:assert/strict';
import { test } from 'node:test';
import { browser, PAIRED, tab } from '../../../tests/extension-worker.ts';
import type { MenuClick } from '../browser-api.ts';
import { quoteIn } from './quote.ts';

const PAGE = tab(1, 'https://shop.example/schuhe');
const click = (more: Partial<MenuClick>): MenuClick => ({ menuItemId: 'tivora-discuss-selection', ...more });

test('a quote is public text of a public page, and not too long', () => {
  for (const [more, found] of [
    [{ selectionText: ' Ein\n  Wort ' }, 'Ein Wort'],
    [{ selectionText: `${'🙂'.repeat(250)}a` }, `${'🙂'.repeat(250)}a`],
    [{ selectionText: 'a'.repeat(500) }, 'a'.repeat(500)],
    [{ selectionText: 'a'.repeat(501) }, 'quote-too-long'],
    [{ selectionText: ' '.repeat(9000) }, 'quote-too-long'],
    [{ selectionText: ' \n ' }, 'quote-open-failed'],
    [{ selectionText: 'a\u0000b' }, 'quote-open-failed'],
    [{ selectionText: 'a', editable: true }, 'quote-protected'],
    [{ selectionText: 'a', pageUrl: 'https://shop.example/socken' }, 'quote-protected'],
    [{ selectionText: 'a', frameId: 3 }, 'quote-protected'],
    [{ selectionText: 'a', frameId: 3, frameUrl: 'https://other.example/' }, 'quote-protected'],
    [{ selectionText: 'a', frameId: 3, frameUrl: `https://shop.example/${'a'.repeat(2048)}` }, 'quote-protected'],
  ] as const) {
    const result = quoteIn(click(more), PAGE, PAGE);
    assert.equal(typeof result === 'string' ? result : result.quote, found);
  }
  const framed = click({ selectionText: 'a', frameId: 3, frameUrl: 'https://shop.example/rahmen?utm_source=x' });
  assert.deepEqual(quoteIn(framed, PAGE, PAGE), { quote: 'a', source: 'https://shop.example/rahmen' });
  const account = tab(1, 'https://shop.example/konto');
  for (const now of [undefined, account, { ...PAGE, incognito: true }]) {
    assert.equal(quoteIn(click({ selectionText: 'a' }), PAGE, now), 'quote-protected');
  }
  assert.equal(quoteIn(click({ selectionText: 'a' }), account, account), 'quote-protected');
});

test('the entry is there while it is wanted, and opens a draft', async () => {
  const it = browser({ ...PAIRED, hiddenTabIds: [2] }, { tabs: [PAGE, tab(2, 'https://shop.example/socken')] });
  await it.start();
  const choose = async (of: typeof PAGE) => {
    it.events.menu.tell(click({ selectionText: 'Ein Wort' }), of);
    await it.settle();
    return it.opened.at(-1);
  };
  assert.equal(it.menu.length, 1);
  const source = encodeURIComponent(String(PAGE.url));
  assert.equal(await choose(PAGE), `https://tivora.example/app/index.html#quote=Ein+Wort&source=${source}`);
  assert.match(String(await choose(tab(2, 'https://shop.example/socken'))), /#quote-protected$/);
  const { length } = it.opened;
  Object.assign(it.stored, { quoteEnabled: false });
  it.events.changed.tell({ quoteEnabled: { newValue: false } }, 'local');
  await it.settle();
  assert.deepEqual(it.menu, []);
  await choose(PAGE);
  assert.equal(it.opened.length, length);
});
