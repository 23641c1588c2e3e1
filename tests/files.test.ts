// A picture's way through the whole app: from the disk to the server, into the page, and back to the disk.
import assert from 'node:assert/strict';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { layAccount } from './accounts.ts';
import { call, startApp, state } from './app.ts';
import { layLayer } from './layers.ts';
import { openServer } from './memory-app.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const ICON = 'app/desktop/icons/icon.png';

test('a picture for a draft shows to its owner alone, and comes back as it was', async (t) => {
  const server = await openServer(t);
  const { email, password } = await layAccount(server, 'Mira');
  const { dataDir, page, quit } = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(quit);
  await page.setViewportSize({ width: 1440, height: 900 });
  // The page goes with its reader, and maybe before the answer.
  await call(page, 'sign-in', { action: 'login', email, password }).catch(() => {});
  await until(async () => (await state(page).catch(() => undefined))?.account);
  await page.waitForSelector('#settings');
  const answerDialog = (path: string) => writeFileSync(join(dataDir, 'chosen-file'), path);

  answerDialog(ICON);
  const draft = { layer: layLayer(server, 'https://shop.example/schuhe'), draftId: 'a'.repeat(32), title: 'Icon' };
  const stored = (await call(page, 'upload', draft)) as { readonly file: string };
  assert.partialDeepStrictEqual(stored, { ok: true, mime: 'image/png', name: 'icon.png' });

  /** Looks at a file in two ways: as a picture that shows, and as a script reads it. */
  const look = (file: string) =>
    page.evaluate(async (id) => {
      const picture = new Image();
      const done = new Promise((go) => {
        picture.onload = picture.onerror = go;
      });
      picture.src = window.Tivora.mediaURL(id);
      await done;
      const read = await fetch(picture.src);
      return [picture.naturalWidth > 0, read.status, (await read.blob()).type];
    }, file);
  assert.deepEqual(await look(stored.file), [true, 200, 'image/png']);
  assert.deepEqual(await look('0'.repeat(32)), [false, 404, 'application/json']);

  const kept = join(dataDir, 'kept.png');
  answerDialog(kept);
  assert.deepEqual(await call(page, 'save-attachment', { id: stored.file, name: 'Icon' }), { ok: true });
  assert.deepEqual(readFileSync(kept), readFileSync(ICON));
  await call(page, 'sign-out').catch(() => {});
  await until(async () => (await state(page).catch(() => undefined))?.account === null);
  await page.waitForSelector('#settings');
  assert.equal((await look(stored.file))[1], 404);
});
