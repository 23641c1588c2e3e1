import assert from 'node:assert/strict';
import { test } from 'node:test';
import { layerPageChoices } from './page-choice.ts';

test('each page is offered once, under the first of its addresses, and protected ones not at all', () => {
  const pages = [
    'http://www.shop.example/schuhe',
    'https://shop.example/schuhe',
    'https://shop.example/socken?farbe=rot',
    'https://shop.example:8443/schuhe',
    'https://mira:geheim@shop.example/',
    'https://shop.example/reset?token=abcdefgh',
    'ftp://shop.example/schuhe',
    'schuhe',
  ].map((url) => ({ url, title: '' }));
  const urls = (layerPages: typeof pages) =>
    layerPageChoices({ url: 'https://shop.example/', title: '', layerPages }).map(({ url }) => url);
  assert.deepEqual(urls(pages), [pages[0]?.url, pages[2]?.url, pages[3]?.url]);
  assert.deepEqual(urls([]), ['https://shop.example/']);
});
