import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createPageChanges, type PageChanges } from '../app/desktop/ui/pages/page-changes.ts';
import type { SavedPages } from '../app/desktop/ui/pages/saved-pages.ts';
import { home } from '../app/shared/addresses/home.ts';
import { layAccount } from './accounts.ts';
import { type MemoryApp, openApp, openServer, through } from './memory-app.ts';
import { askFrom, type Cut, openPagesOf } from './saved-pages.ts';

const BREAD = 'https://backtag.example/brot';

interface Kept extends PageChanges {
  readonly pages: SavedPages;
  readonly cut: Cut;
  /** What was asked of the server and of the app besides the list itself. */
  readonly requests: string[];
  /** Folder and address of each page, the home page aside. */
  shown(): Promise<string[]>;
}

/** The line may be cut with a certain request. */
async function keptBy(app: MemoryApp, cutAt = ''): Promise<Kept> {
  const cut: Cut = { line: 'whole' };
  const pages = await openPagesOf(app, cut);
  await pages.load();
  const requests: string[] = [];
  const changes = createPageChanges({
    pages,
    async mark(favorite, value) {
      requests.push(`favorite ${value}`);
      await askFrom(app, cut)('favorite-set', { ...favorite, value });
      pages.favoriteChanged(favorite, value);
    },
    request(name, id) {
      requests.push(name);
      if (name === cutAt) cut.line = 'dead';
      return app.call(name, id);
    },
  });
  return {
    ...changes,
    pages,
    cut,
    requests,
    async shown() {
      pages.update(await app.state());
      return pages
        .snapshot()
        .items.filter(({ url }) => url !== home.url)
        .map(({ folder, url }) => `${folder} ${url}`);
    },
  };
}

test('a guest marks a page and clears it again: it goes back to where it was', async (t) => {
  const app = await openApp(t, { server: await openServer(t, 'backtag.example') });
  await app.call('add-page', BREAD);
  const { setFavorite, createFolder, move, remove, shown, pages, requests } = await keptBy(app);
  assert.deepEqual(await shown(), [`manual ${BREAD}`]);
  await setFavorite(BREAD, true);
  assert.deepEqual(await shown(), [`favorites ${BREAD}`]);
  await setFavorite(BREAD, false);
  assert.deepEqual(await shown(), [`manual ${BREAD}`]);

  await createFolder(' Rezepte ');
  await assert.rejects(createFolder('rezepte'), { message: /eindeutigen Ordnernamen/ });
  const own = pages.snapshot().folders.at(-1)?.id ?? '';
  assert.match(own, /^folder-[0-9a-f]{16}$/);
  await move(BREAD, own);
  await setFavorite(BREAD, false);
  assert.deepEqual(await shown(), [`${own} ${BREAD}`], 'a folder of one’s own is no favourite');
  assert.deepEqual(requests, []);

  await remove(BREAD);
  await remove(home.url);
  assert.deepEqual(requests, ['remove-page', 'remove-favourite']);
  assert.deepEqual(await shown(), []);
  assert.deepEqual((await app.state()).workspaceFavorites, []);
});

test('a member’s favourite lives in the account, and nothing is cleared that could not be saved', async (t) => {
  const server = await openServer(t, 'backtag.example');
  const { email, password } = await layAccount(server, 'Mira');
  const app = await openApp(t, { server });
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  const { setFavorite, shown, pages, requests, cut } = await keptBy(app);
  const favourite = { kind: 'layer', url: BREAD, title: 'Brot' } as const;
  await askFrom(app)('favorite-set', { ...favourite, value: true });
  pages.favoriteChanged(favourite, true);
  assert.deepEqual(await shown(), [`favorites ${BREAD}`]);

  // A second change waits for the first one.
  const order: string[] = [];
  const first = Promise.withResolvers<void>();
  const changes = [
    pages.change(({ during }) => during(first.promise)).then(() => order.push('first')),
    pages.change(async () => void order.push('second')),
  ];
  first.resolve();
  await Promise.all(changes);
  assert.deepEqual(order, ['first', 'second']);
  cut.line = 'dead';
  await assert.rejects(pages.load());
  await assert.rejects(setFavorite(BREAD, false), { message: /noch nicht bestätigt/ });
  assert.deepEqual(requests, [], 'refused before the first request');

  cut.line = 'whole';
  await pages.load();
  await setFavorite(BREAD, false);
  assert.deepEqual(requests, ['favorite false']);
  assert.deepEqual(await shown(), []);
  await setFavorite(BREAD, true);
  assert.deepEqual(await shown(), [], 'what is not in the list can’t be marked there');
});

test('a removal that the line cuts in two leaves the page, and its repetition removes it for good', async (t) => {
  const server = await openServer(t, 'backtag.example');
  const { email, password } = await layAccount(server, 'Mira');
  const app = await openApp(t, { server });
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  await app.call('add-page', BREAD);
  const { setFavorite, remove, shown, cut } = await keptBy(app, 'remove-page');
  await shown();
  await setFavorite(BREAD, true);
  await assert.rejects(remove(BREAD), { message: 'The line is cut' });
  assert.deepEqual(await shown(), [`favorites ${BREAD}`]);
  cut.line = 'whole';
  await remove(BREAD);
  assert.deepEqual(await shown(), []);
  assert.deepEqual(await (await keptBy(app)).shown(), []);
});
