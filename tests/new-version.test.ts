// A new version comes while somebody writes: it waits, installs when they want it, and their words are there again.
// The next one fails to install: the old app says so, and stays.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ensureMono } from '../tools/build-worker.ts';
import { connect, forgetBrowser, state } from './app.ts';
import { createInstallation } from './installation.ts';
import { openServer } from './memory-app.ts';
import { addPage } from './pictures.ts';
import { until } from './waiting.ts';

const skip = process.platform === 'win32' || (!ensureMono() && 'needs mono');

test('a new version installs in the middle of a sentence, and one that fails leaves the old app', {
  skip,
}, async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const app = await createInstallation(server.mapping);
  t.after(app.remove);
  server.publish(app.release(1));
  server.fail('/Tivora-Setup-1.9.1.exe', { kind: 'broken', after: 1_000_000 });
  const first = app.start();
  const open = async () => {
    const opened = await connect(app.dataDir);
    // The next browser tells where it is anew, maybe before we hear that this one has ended.
    forgetBrowser(app.dataDir);
    await opened.setViewportSize({ width: 1440, height: 900 });
    return opened;
  };
  let page = await open();
  await page.waitForSelector('#updates');
  const status = async (wanted: string) => until(async () => (await state(page)).update.status === wanted);
  const check = () => page.click('#updates-check');

  // A notification of the new version leads to the dialogue.
  await app.start('tivora://notify/?type=updates');
  await page.getByText('Der Hintergrunddownload wird bei der nächsten Prüfung erneut versucht.').waitFor();
  server.fail('/Tivora-Setup-1.9.1.exe');
  await check();
  await status('ready');
  await page.keyboard.press('Escape');
  await page.click('.restart-banner button:text("Später")');
  await status('deferred');
  await page.waitForSelector('.restart-banner', { state: 'hidden' });

  await addPage(page, 'https://mondlicht.example/finsternis');
  await page.click('#message');
  await page.keyboard.type('Der Mond geht um');
  const clicked = performance.now();
  // The app may have ended before the click has.
  await page.click('#updates').catch(() => {});
  await first;
  t.diagnostic(`From the click to the end of the app: ${Math.round(performance.now() - clicked)} ms`);
  page = await open();
  await until(async () => (await page.inputValue('#message')) === 'Der Mond geht um');
  assert.equal(app.installed(1), '/S --updated --force-run\n');
  await status('current');

  server.publish(app.release(2, 'fails'));
  await page.click('#updates');
  await status('ready');
  await page.click('#updates').catch(() => {});
  await until(() => app.installed(2));
  void app.start();
  page = await open();
  await page.locator('.restart-banner', { hasText: 'Das Update konnte nicht gestartet werden.' }).waitFor();
  assert.equal((await state(page)).update.canInstall, true);
});
