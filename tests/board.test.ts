// Mira reads what others left on a page, arranges it, talks with Tomek about it, and watches a film.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { layAccount } from './accounts.ts';
import { call, startApp, state } from './app.ts';
import { layContent, layMedia } from './layers.ts';
import { openApp, openServer, through } from './memory-app.ts';
import { accessible, addPage, picture } from './pictures.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const MOON = 'https://mondlicht.example/finsternis';

/** Three seconds of a moon that moves, and a picture of it. */
async function filmed(page: Page): Promise<{ readonly film: Uint8Array; readonly still: Uint8Array }> {
  const made = await page.evaluate(async () => {
    const canvas = document.createElement('canvas');
    [canvas.width, canvas.height] = [320, 180];
    const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
    const pieces: Blob[] = [];
    const recorder = new MediaRecorder(canvas.captureStream(25), { mimeType: 'video/webm' });
    recorder.ondataavailable = ({ data }) => pieces.push(data);
    const done = new Promise((stop) => (recorder.onstop = stop));
    recorder.start();
    for (let step = 0; step < 60; step++) {
      pen.fillStyle = '#123';
      pen.fillRect(0, 0, 320, 180);
      pen.fillStyle = '#e96';
      pen.beginPath();
      pen.arc(40 + step * 4, 90, 30, 0, 7);
      pen.fill();
      await new Promise((next) => setTimeout(next, 50));
    }
    recorder.stop();
    await done;
    const bytes = async (blob: Blob) => [...new Uint8Array(await blob.arrayBuffer())];
    const still = await new Promise<Blob>((ready) => canvas.toBlob((blob) => ready(blob as Blob), 'image/png'));
    return { film: await bytes(new Blob(pieces)), still: await bytes(still) };
  });
  return { film: Uint8Array.from(made.film), still: Uint8Array.from(made.still) };
}

test('a page’s board is read, arranged, discussed and watched', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const [mira, tomek] = [await layAccount(server, 'Mira'), await layAccount(server, 'Tomek')];
  const options = { dataDir: temporary(), mapping: server.mapping };
  let app = await startApp(options);
  t.after(() => app.quit());
  const { film, still } = await filmed(app.page);
  const post = layContent(server, tomek, MOON, {
    title: 'Um 3:12 Uhr beginnt der Kernschatten',
    body: 'Wer nur einmal aufstehen will: 4:05 Uhr ist der schönste Moment.\n\n@Mira kommt auch.',
    quote: 'Die totale Phase dauert 62 Minuten.',
  });
  layContent(server, mira, MOON, { type: 'review', title: 'Klar und kurz', body: 'Genau das Richtige.', rating: 5 });
  for (const title of ['Rot wie ein Pfirsich', 'Alles bereit']) await layMedia(server, tomek, MOON, still, { title });
  await layMedia(server, tomek, MOON, film, { title: 'Die ganze Nacht in drei Sekunden' });

  await app.page.setViewportSize({ width: 1440, height: 900 });
  await call(app.page, 'sign-in', { action: 'login', email: mira.email, password: mira.password }).catch(() => {});
  await until(async () => (await state(app.page).catch(() => undefined))?.account?.username === 'Mira');
  await app.page.waitForSelector('#settings');
  await addPage(app.page, MOON);
  await app.page.click('#workspace-reset');
  const layer = () => app.page.frameLocator('.layer-frame');
  await layer().getByText('Um 3:12 Uhr beginnt der Kernschatten').waitFor();
  await layer().locator('.gallery img').nth(1).waitFor();

  // The film starts, and goes where one wants it.
  const player = layer().locator('video');
  await player.evaluate(async (video: HTMLVideoElement) => {
    video.muted = true;
    await video.play();
    video.pause();
    const there = new Promise((done) => video.addEventListener('seeked', done, { once: true }));
    video.currentTime = 1.5;
    await there;
  });
  assert.equal(await player.evaluate((video: HTMLVideoElement) => Math.round(video.currentTime * 10)), 15);

  const { profileKey: profile } = await state(app.page);
  for (const value of ['dark', 'light']) {
    await call(app.page, 'set-preference', { profile, key: 'color-theme', value });
    await picture(app.page, `board-${value}`, ['narrow', 'medium', 'wide']);
  }
  await accessible(app.page);

  // From here on, Mira uses the keyboard alone.
  await layer().getByRole('button', { name: 'Bewertungen ausblenden' }).press('Enter');
  await layer().getByText('1 ausgeblendetes Modul verwalten').waitFor();
  await layer().getByRole('button', { name: 'Um 3:12 Uhr beginnt der Kernschatten', exact: true }).press('Enter');
  await layer().getByRole('button', { name: 'Kommentar schreiben' }).press('Enter');
  await layer().locator('.answer textarea:focus').waitFor();
  await app.page.keyboard.type('Ich bringe Tee mit, @Tomek!');
  await app.page.keyboard.press('Tab');
  await app.page.keyboard.press('Enter');
  await layer().locator('.msg:focus').getByText('Ich bringe Tee mit').waitFor();

  const other = await openApp(t, { server });
  await through(other, () => other.call('sign-in', { action: 'login', email: tomek.email, password: tomek.password }));
  const ask = (value: object) => other.call('layer-request', value) as Promise<never>;
  const { content } = (await ask({ action: 'get', id: post })) as { content: { comments: { id: string }[] } };
  await ask({
    action: 'comment',
    content: post,
    parent: content.comments[0]?.id,
    body: 'Wunderbar, @Mira.',
    asModerator: false,
  });
  await layer().getByText('↳ Antwort auf Mira').waitFor();
  await picture(app.page, 'discussion', ['narrow', 'medium', 'wide']);
  await accessible(app.page);

  await app.quit();
  app = await startApp(options);
  await app.page.setViewportSize({ width: 1440, height: 900 });
  await layer().getByText('1 ausgeblendetes Modul verwalten').waitFor();
});
