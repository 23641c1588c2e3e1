import assert from 'node:assert/strict';
import { test } from 'node:test';
import { chatsFor } from '../../app/shared/addresses/urls.ts';
import { layerFor } from '../../app/shared/layers/second-layer.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { layContent, layPresence } from '../../tests/layers.ts';
import { openSiteActivity } from './site-activity.ts';

const names = (url: string) => ({
  layer: layerFor(url)?.id,
  page: chatsFor(url)?.page.id,
  site: chatsFor(url)?.site.id,
  url,
});
const SHOES = names('https://shop.example/schuhe');
const SOCKS = names('https://shop.example/socken');
const [mine, yours] = ['a'.repeat(64), 'b'.repeat(64)];

test('a page has its browsers, its members, its chats and its Second Layer', async () => {
  const server = openAlone<'pulse' | 'look'>(openSiteActivity);
  const look = async (page = SHOES) => (await server.ask('look', { ...page, visitor: mine })).counts;
  const pulse = (visitor: string, ...pages: object[]) => server.ask('pulse', { visitor, pages });
  const there = async () => {
    const { browserOnline, otherBrowsers } = (await look()) as Record<string, number>;
    return [browserOnline, otherBrowsers];
  };
  const mira = await layAccount(server, 'Mira');
  const jonas = await layAccount(server, 'Jonas');
  const post = layContent(server, mira, SHOES.url);
  layContent(server, mira, SHOES.url, { type: 'image' });
  server.layers.comments.add({ content: post, parent: null, body: 'Ja', author: jonas.id, asModerator: false });
  layPresence(server, mira, SHOES.url);
  layPresence(server, jonas, SHOES.url, { layerVisible: false });
  const guest = server.connections.open(undefined);
  server.connections.join(guest, SHOES.site ?? '');
  await pulse(yours, SHOES, SOCKS);
  assert.deepEqual(await look(), {
    browserOnline: 2,
    websiteOnline: 2,
    posts: 1,
    photos: 1,
    videos: 0,
    reviews: 0,
    comments: 1,
    layerOnline: 1,
    pageOnline: 0,
    siteOnline: 1,
    otherBrowsers: 1,
  });

  await pulse(mine, SHOES);
  assert.deepEqual(await there(), [2, 1]);
  await pulse(yours, SOCKS);
  assert.deepEqual(await there(), [1, 0]);
  await pulse(yours, SHOES);
  server.pass(89_000);
  assert.deepEqual(await there(), [2, 1]);
  server.pass(1000);
  assert.deepEqual(await there(), [1, 0]);
});

test('only public pages count, under their own names, and nobody asks without end', async () => {
  const server = openAlone<'pulse' | 'look'>(openSiteActivity);
  const look = (page: object, visitor = mine) => server.ask('look', { ...page, visitor });
  const account = { ...SHOES, url: 'https://shop.example/konto' };
  for (const wrong of [account, { ...SHOES, site: SOCKS.page }, { ...SHOES, layer: 'x' }, { url: SHOES.url }]) {
    assert.equal((await look(wrong)).status, 400);
  }
  await server.ask('pulse', { visitor: yours, pages: [account, SOCKS] });
  assert.equal(((await look(SHOES)).counts as Record<string, number>).otherBrowsers, 0);
  assert.equal(((await look(SOCKS)).counts as Record<string, number>).otherBrowsers, 1);
  // Whoever makes up browsers is still one network.
  const fromSchool = server.askFrom('a school');
  const pulse = (number: number) => fromSchool('pulse', { visitor: number.toString(16).padStart(64, '0'), pages: [] });
  for (let count = 0; count < 10_000; count++) await pulse(count);
  assert.equal((await pulse(10_000)).status, 429);
  assert.equal((await look(SHOES)).status, 200);
  server.pass(60_000);
  assert.equal((await pulse(10_000)).status, 200);
});
