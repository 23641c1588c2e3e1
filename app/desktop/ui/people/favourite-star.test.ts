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

let alone: AlonePage;
let kept: AccountFavorite[] = [];
const board = boardServer();

function answer(asked: Asked): unknown {
  const { action, kind, url, title, value } = asked;
  if (action === 'favorite-set') {
    kept = kept.filter((each) => each.url !== url || each.kind !== kind);
    if (value) kept.unshift({ kind, url, title });
  }
  return { ok: true, items: action === 'favorites' ? kept : [] };
}

before(async () => {
  alone = await openPage();
  alone.answers['layer-request'] = answer;
  alone.answers['layer-surface'] = ({ action, value }: { action: string; value: Asked }) =>
    action !== 'layer-request' || value.action.startsWith('favorite') ? answer(value) : board.answer(value as never);
});
after(() => alone.close());

test('a press on a star keeps the chat or the Second Layer, and the next press lets it go', async () => {
  const { page } = alone;
  const star = page.locator('#chat-favorite');
  await alone.push(someState());
  await star.click();
  await page.getByText('Melde dich an, um diese Funktion zu benutzen.').waitFor();
  await page.keyboard.press('Escape');

  const workspace = {
    ...someState().workspace,
    slots: ['layer', 'websites'] as const,
    layerTarget: { type: 'page', page: { url: LAYER.url, title: LAYER.title } },
  };
  const here = someState({ account: MIRA, workspace: workspace as never });
  await alone.push(here);
  await star.click();
  await page.locator('#chat-favorite[aria-pressed=true]', { hasText: 'Gespeichert' }).waitFor();
  const frame = await until(() => page.frames()[1]);
  await frame.locator('.layer-head [aria-label=Favorit]').click();
  await frame.locator('.layer-head [aria-label=Gespeichert][aria-pressed=true]').waitFor();
  assert.deepEqual(
    kept.map(({ kind, url }) => `${kind} ${url}`),
    [`layer ${LAYER.url}`, 'page https://shop.example/schuhe'],
  );

  // Another page's star is another one; this page's comes back as it was.
  await alone.push({ ...here, selected: 'two', selectedPage: 'two' });
  await page.locator('#chat-favorite[aria-pressed=false]').waitFor();
  await alone.push(here);
  await page.locator('#chat-favorite[aria-pressed=true]').click();
  await page.locator('#chat-favorite[aria-pressed=false]').waitFor();
  assert.deepEqual(
    kept.map(({ kind }) => kind),
    ['layer'],
  );
});
