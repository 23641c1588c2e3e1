// Mira publishes a post with a picture while everything breaks that can: the real page, app and server.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Frame } from 'playwright-core';
import type { Discussion } from '../app/shared/layers/layer-contents.ts';
import { layAccount } from './accounts.ts';
import { layLayer } from './layers.ts';
import { openApp, openServer, through } from './memory-app.ts';
import { openPage, someState } from './page.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const MOON = 'https://mondlicht.example/finsternis';
const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
type Call = { readonly action: string; readonly value: { readonly action?: string; readonly draftId?: string } };

test('wherever the line is cut, and whoever presses again, there is one post with its picture', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const account = await layAccount(server, 'Mira');
  const layer = layLayer(server, MOON);
  const dataDir = temporary();
  let app = await openApp(t, { server, dataDir });
  await through(app, () => app.call('sign-in', { action: 'login', email: account.email, password: account.password }));
  const target = { type: 'page', page: { url: MOON, title: 'Mondfinsternis' } };
  const alone = await openPage();
  t.after(() => alone.close());
  await alone.page.emulateMedia({ reducedMotion: 'reduce' });

  let cut: 'nowhere' | 'before' | 'after' = 'nowhere';
  alone.answers['layer-surface'] = async (asked: Call) => {
    const { action, value } = asked;
    const lost = { ok: false, error: 'Keine Verbindung.' };
    const publishes = action === 'layer-request' && value.action === 'publish';
    if (publishes && cut === 'before') return lost;
    // An app without a screen has no file dialogue, so the file comes with the request.
    const dropFile = { name: 'mond.png', type: 'image/png', bytes: new Uint8Array(PIXEL) };
    const given = action === 'upload' ? { action, value: { ...value, dropFile } } : asked;
    const reply = await app.call('layer-surface', given);
    return publishes && cut === 'after' ? lost : reply;
  };

  const button = (frame: Frame, name: string) => frame.getByRole('button', { name, exact: true });
  async function openEditor(): Promise<Frame> {
    await app.call('open-layer', target.page);
    const state = await app.state();
    await alone.push(someState());
    await alone.push({ ...state, workspace: { ...state.workspace, slots: ['layer', null], layerTarget: target } });
    const frame = await until(() => alone.page.frames()[1]);
    await button(frame, 'Beitrag schreiben').click();
    await frame.waitForSelector('.post-editor');
    return frame;
  }
  async function restart(): Promise<void> {
    await app.quit();
    app = await openApp(t, { server, dataDir });
    await app.until(({ account: own }) => own);
  }

  for (const place of ['before', 'after'] as const) {
    for (const again of ['press', 'restart'] as const) {
      const title = `${place} ${again}`;
      let frame = await openEditor();
      await frame.getByLabel('Titel').fill(title);
      await button(frame, 'Datei zum Entwurf hinzufügen').click();
      await frame.getByText('Privater Anhang bereit.').waitFor();
      cut = place;
      await button(frame, 'Veröffentlichen').click();
      await frame.getByText('Keine Verbindung.', { exact: false }).waitFor();
      cut = 'nowhere';
      if (again === 'restart') {
        await restart();
        frame = await openEditor();
      }
      await button(frame, 'Veröffentlichung bestätigen').click();
      await button(frame, 'Beitragslink kopieren').click();
      await button(frame, 'Beitragslink kopiert').waitFor();

      const { items } = (await app.call('layer-request', {
        action: 'list',
        layer,
        type: 'post',
        offset: 0,
      })) as never as {
        items: Discussion[];
      };
      const own = items.filter((item) => item.title === title);
      assert.deepEqual(
        own.map(({ files }) => files.length),
        [1],
        title,
      );
    }
  }
});
