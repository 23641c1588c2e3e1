// Anyone who may take away what others have published sees it, and only as long as the server says so.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { boardServer, id, LAYER, picture, post } from '../../../../tests/board.ts';
import { openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';

type Asked = { readonly action: string } & Record<string, unknown>;

const state = (change: Partial<AppState> = {}) =>
  someState({
    account: { id: id(999), username: 'mira' } as AppState['account'],
    workspace: {
      ...someState().workspace,
      slots: ['layer', null],
      layerTarget: { type: 'page', page: { url: LAYER.url, title: LAYER.title } },
    },
    ...change,
  });

test('each role finds its buttons, takes away, and loses all of it with the first failure', async (t) => {
  const alone = await openPage();
  t.after(alone.close);
  const { page, push, answers } = alone;
  const server = boardServer();
  server.items.push(
    post(1),
    post(2, { type: 'review', rating: 4 }),
    post(3, { type: 'image', files: [picture(30)] }),
    post(4, { title: 'Nur Werbung' }),
  );
  const deleted: unknown[] = [];
  let role: string | undefined;
  let isDead = 1;
  const moderation: Record<string, (fields: Asked) => object> = {
    'moderation-status': () =>
      role ? { ok: true, allowed: role !== 'user', role, administration: false } : { ok: false },
    // The list comes by itself once the line is back.
    'moderation-list': () =>
      isDead-- > 0
        ? { ok: false, error: 'Keine Verbindung.', status: 504 }
        : {
            ok: true,
            more: false,
            items: [{ id: id(70), title: '4.0 ★', type: 'content', username: 'tomek' }],
          },
    'moderation-delete'({ action: _, ...what }) {
      deleted.push(what);
      server.items.splice(0, server.items.length, ...server.items.filter((item) => item.id !== what.id));
      // The server answers like this to somebody who presses again after a lost answer.
      return { ok: false, status: 404, error: 'Dieser Inhalt ist nicht mehr da.' };
    },
  };
  answers['layer-surface'] = ({ action, value }: { action: string; value: Asked }) =>
    action === 'layer-request' ? (moderation[value.action]?.(value) ?? server.answer(value as never)) : { ok: true };

  await push(state());
  const frame = await until(() => page.frames()[1]);
  await frame.locator('[data-module=posts] .card').nth(1).waitFor();
  const look = () => frame.evaluate(() => window.dispatchEvent(new Event('focus')));
  const buttons = () =>
    frame.locator('.board').evaluate((board) => {
      const count = (what: string) => board.querySelectorAll(what).length;
      return [
        count('[data-module=posts] .meta .tidy'),
        count('[data-module=reviews] .meta .tidy'),
        count('.piece > .tidy'),
        count('.card footer .tidy'),
      ].join(' ');
    });
  // Counted are the buttons at posts, at reviews, at pictures, and at the stars of posts.
  for (const [next, seen] of [
    ['user', '0 0 0 0'],
    ['moderator', '2 0 0 0'],
    ['admin', '2 1 1 3'],
  ] as const) {
    role = next;
    await until(async () => {
      // Anyone who looks while the server is being asked asks nothing.
      await look();
      return (await buttons()) === seen;
    });
  }
  await push(state({ rendererPrefs: { 'admin-inline-controls': 'false' } }));
  await until(async () => (await buttons()) === '0 0 0 0');
  await push(state());

  const dialog = (name: string) => frame.getByRole('dialog', { name });
  await frame.locator('.card', { hasText: 'Nur Werbung' }).locator('.meta .tidy').click();
  await dialog('Inhalt endgültig löschen?').getByRole('button', { name: 'Für alle löschen' }).click();
  await frame.getByText('Nur Werbung').waitFor({ state: 'detached' });
  assert.deepEqual(deleted, [{ kind: 'content', id: id(4) }]);

  await frame.locator('[data-module=posts] footer .tidy').click();
  const stars = dialog('Bewertungen · Beitrag 1');
  await stars.getByRole('button', { name: 'Löschen' }).click();
  await dialog('Inhalt endgültig löschen?').waitFor();
  role = undefined;
  await look();
  await stars.waitFor({ state: 'detached' });
  await dialog('Inhalt endgültig löschen?').waitFor({ state: 'detached' });
  await until(async () => (await buttons()) === '0 0 0 0');
});
