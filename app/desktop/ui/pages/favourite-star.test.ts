// The stars of the main window and of the Second Layer in it, with the test in the place of the server.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { boardServer, LAYER } from '../../../../tests/board.ts';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { AccountFavorite } from '../../../shared/pages/account-favourites.ts';

const MIRA = { id: 'a'.repeat(32), username: 'mira' } as AppState['account'];
type Asked = AccountFavorite & { readonly action: string; readonly value: boolean };

/** A member, with the chat beside a Second Layer. */
const signedIn = someState({
  account: MIRA,
  workspace: {
    ...someState().workspace,
    slots: ['layer', 'websites'],
    layerTarget: { type: 'page', page: { url: LAYER.url, title: LAYER.title } },
  },
});

let alone: AlonePage;
let opened: { readonly ok: boolean };
let favourites: AccountFavorite[] = [];
const board = boardServer();

function answer(asked: Asked): unknown {
  const { action, kind, url, title, value } = asked;
  if (action === 'favorite-set') {
    favourites = favourites.filter((each) => each.url !== url || each.kind !== kind);
    if (value) favourites.unshift({ kind, url, title });
  }
  return { ok: true, items: action === 'favorites' ? favourites : [] };
}

before(async () => {
  alone = await openPage();
  alone.answers['layer-request'] = answer;
  alone.answers['layer-surface'] = ({ action, value }: { action: string; value: Asked }) => {
    if (action === 'open-page') return opened;
    if (action !== 'layer-request') return { ok: true };
    return value.action.startsWith('favorite') ? answer(value) : board.answer(value as never);
  };
});
after(() => alone.close());

test('a press on a star keeps the chat or the Second Layer, and the next press lets it go', async () => {
  const { page } = alone;
  const star = page.locator('#chat-favorite');
  await alone.push(someState());
  await star.click();
  await page.getByText('Melde dich an, um diese Funktion zu benutzen.').waitFor();
  await page.keyboard.press('Escape');

  await alone.push(signedIn);
  await star.click();
  await page.locator('#chat-favorite[aria-pressed=true]', { hasText: 'Gespeichert' }).waitFor();
  const frame = await until(() => page.frames()[1]);
  await frame.locator('.layer-head [aria-label=Favorit]').click();
  await frame.locator('.layer-head [aria-label=Gespeichert][aria-pressed=true]').waitFor();
  assert.deepEqual(
    favourites.map(({ kind, url }) => `${kind} ${url}`),
    [`layer ${LAYER.url}`, 'page https://shop.example/schuhe'],
  );

  // Favourites go in other places, too, such as the list of saved pages.
  const change = (value: boolean) =>
    page.evaluate((detail) => void window.dispatchEvent(new CustomEvent('tivora-favorites-changed', { detail })), {
      favorite: { kind: 'layer', url: LAYER.url, title: '' } as const,
      value,
    });
  await change(false);
  await frame.locator('.layer-head [aria-label=Favorit]').waitFor();
  await change(true);
  await frame.locator('.layer-head [aria-label=Gespeichert]').waitFor();

  // Another page's star is another one; this page's comes back as it was.
  await alone.push({ ...signedIn, selected: 'two', selectedPage: 'two' });
  await page.locator('#chat-favorite[aria-pressed=false]').waitFor();
  await alone.push(signedIn);
  await page.locator('#chat-favorite[aria-pressed=true]').click();
  await page.locator('#chat-favorite[aria-pressed=false]').waitFor();
  assert.deepEqual(
    favourites.map(({ kind }) => kind),
    ['layer'],
  );

  // Videos share a chat, and the star is that of the one that is open.
  const video = 'https://shop.example/watch?v=1';
  const rooms = signedIn.rooms.map((room) =>
    room.id === 'two' ? { ...room, url: 'https://shop.example/watch', layerPages: [{ url: video, title: '' }] } : room,
  );
  await alone.push({ ...signedIn, rooms, selected: 'two', selectedPage: 'two' });
  await page.locator('#page-url', { hasText: 'watch?v=1' }).waitFor();
  await page.locator('#chat-favorite[aria-pressed=false]').click();
  await page.locator('#chat-favorite[aria-pressed=true]').click();
  await page.locator('#chat-favorite[aria-pressed=false]').waitFor();
  assert.ok(alone.asked.some(([, value]) => JSON.stringify(value)?.includes(video)));

  // A star in a window of its own brings its page into the list, too.
  const url = 'https://tee.example/kanne';
  favourites.unshift({ kind: 'layer', url, title: 'Kanne' });
  await page.evaluate((favorite) => {
    new BroadcastChannel('favourites').postMessage({ favorite, value: true });
  }, favourites[0]);
  await page.locator(`.room[data-page="${url}"]`).waitFor();
});

test('a page without the list of saved pages has a list of favourites, where they open and go', async () => {
  const { page } = alone;
  favourites = [
    { kind: 'site', url: 'https://shop.example/', title: 'Der Laden' },
    { kind: 'layer', url: LAYER.url, title: LAYER.title },
  ];
  await alone.push(signedIn);
  const frame = await until(() => page.frames()[1]);
  await frame.locator('.layer-head').waitFor();
  await frame.evaluate(() => {
    delete (window.parent as unknown as { TivoraSavedPages?: unknown }).TivoraSavedPages;
    (globalThis as unknown as { TivoraProfiles: { favorites(): void } }).TivoraProfiles.favorites();
  });
  const dialog = frame.getByRole('dialog', { name: 'Meine Favoriten' });
  await dialog.getByText('Gesamtchat').waitFor();
  await dialog.getByRole('button', { name: 'Entfernen' }).last().click();
  await dialog.getByText(LAYER.title).waitFor({ state: 'detached' });
  assert.deepEqual(
    favourites.map(({ kind }) => kind),
    ['site'],
  );
  // The main process lets only the main window open a page.
  opened = { ok: false };
  await dialog.getByRole('button', { name: 'Öffnen' }).click();
  await dialog.getByText('Die Webseite konnte nicht geöffnet werden.').waitFor();
  opened = { ok: true };
  await dialog.getByRole('button', { name: 'Öffnen' }).click();
  await dialog.waitFor({ state: 'detached' });
});
