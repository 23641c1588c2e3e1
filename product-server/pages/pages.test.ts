import assert from 'node:assert/strict';
import { test } from 'node:test';
import { home } from '../../app/shared/addresses/home.ts';
import { layerFor } from '../../app/shared/layers/second-layer.ts';
import type { PagesActions } from '../../app/shared/pages/pages-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openLayers } from '../server-actions.ts';

async function openMember() {
  const server = openAlone<keyof PagesActions>(openLayers);
  const { id } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const ask = (action: keyof PagesActions, fields: object = {}) => server.ask(action, fields, token);
  return Object.assign(ask, { id, accounts: server.accounts, database: server.database });
}

test('a list is kept only by who knows the last one', async () => {
  const ask = await openMember();
  const empty = await ask('saved-pages');
  assert.deepEqual([empty.revision, (empty.document as { items: unknown }).items], ['', []]);
  const document = { items: [{ url: 'http://www.a.example/#x', manual: true }], folders: 'none' };
  const saved = await ask('saved-pages-save', { document, expectedRevision: '' });
  const item = { url: 'https://a.example/', title: 'a.example', folder: 'manual', manual: true };
  assert.deepEqual((saved.document as { items: unknown }).items, [item]);
  const again = await ask('saved-pages-save', { document, expectedRevision: '' });
  assert.equal(again.revision, saved.revision, 'its answer was lost');
  for (const expectedRevision of ['', 'other']) {
    const { status, error } = await ask('saved-pages-save', { document: {}, expectedRevision });
    assert.deepEqual([status, /auf einem anderen Gerät/.test(String(error))], [409, true]);
  }
  const { document: stored, revision } = await ask('saved-pages');
  assert.deepEqual({ stored, revision }, { stored: saved.document, revision: saved.revision });
  assert.equal((await ask('saved-pages-save', { document: [], expectedRevision: revision })).status, 400);
});

test('favourites are known by one form of their address, the newest first, and have an end', async () => {
  const ask = await openMember();
  const items = async () =>
    (await ask('favorites')).items as { kind: string; url: string; title: string; layer: string }[];
  const set = async (kind: string, url: string, value = true, title = 'Titel') =>
    (await ask('favorite-set', { kind, url, title, value })).status;
  const page = 'http://www.shop.example/schuhe?farbe=rot#unten';
  assert.deepEqual(
    [await set('site', page), await set('page', page), await set('layer', 'https://intern.local/')],
    [200, 200, 200],
  );
  assert.equal(await set('site', 'https://shop.example/anderes', true, 'Nochmal'), 200);
  assert.deepEqual(await items(), [
    { kind: 'layer', url: 'https://intern.local/', title: 'Titel', layer: '' },
    { kind: 'page', url: 'https://shop.example/schuhe?farbe=rot#unten', title: 'Titel', layer: layerFor(page)?.id },
    { kind: 'site', url: 'https://shop.example/', title: 'Titel', layer: layerFor('https://shop.example/')?.id },
  ]);
  for (const [kind, url] of [
    ['layer', 'ftp://shop.example/'],
    ['layer', 'schuhe'],
    ['book', home.url],
  ] as const) {
    assert.equal(await set(kind, url), 400, url);
  }
  assert.equal(await set('page', page, false), 200);
  for (let at = 2; at < 1000; at++) await set('page', `https://shop.example/${at}`);
  assert.deepEqual([await set('page', home.url), await set('site', home.url)], [400, 400]);
  assert.equal(await set('page', 'https://shop.example/2'), 200);
  assert.equal((await items()).length, 1000);

  const reader = await openMember();
  const setLong = (number: number) => {
    const url = `https://shop.example/${number}/${'schuhe/'.repeat(1100)}`;
    return reader('favorite-set', { kind: 'page', url, title: '', value: true });
  };
  const answers = await Promise.all(Array.from({ length: 150 }, (_, number) => setLong(number)));
  const refusals = new Set(answers.flatMap(({ error }) => error ?? []));
  assert.deepEqual(
    [answers.filter(({ status }) => status === 200).length, [...refusals].map((text) => /zu lang/.test(String(text)))],
    [129, [true]],
  );
  // Older favourites were kept without the id of their layer.
  const before = (await reader('favorites')).items;
  reader.database.exec('UPDATE favourites SET layer = NULL');
  assert.deepEqual((await reader('favorites')).items, before);

  await ask('saved-pages-save', { document: {}, expectedRevision: '' });
  ask.accounts.remove(ask.id);
  for (const table of ['favourites', 'saved_pages']) {
    assert.deepEqual(ask.database.prepare(`SELECT * FROM ${table}`).all(), [], table);
  }
});
