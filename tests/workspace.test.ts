// Panes are arranged, leave the window, come back, and are found again; two people meet in the community chat.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startApp } from './app.ts';
import { type MemoryApp, openApp, openServer } from './memory-app.ts';
import { accessible, addPage, picture } from './pictures.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const shownPanes = (page: Page) =>
  page.$$eval('.dock-pane:not([hidden])', (panes) =>
    (panes as HTMLElement[])
      .map(({ dataset }) => `${dataset.slot} ${dataset.pane}`)
      .sort()
      .join(', '),
  );
const panesAre = (page: Page, wanted: string) => until(async () => (await shownPanes(page)) === wanted);

test('two pages, arranged, pulled out, docked back, and there again after a restart', async (t) => {
  const server = await openServer(t, 'backtag.example', 'mondlicht.example');
  const options = { dataDir: temporary(), mapping: server.mapping };
  let app = await startApp(options);
  t.after(() => app.quit());
  let { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  await panesAre(page, 'full layer');
  await addPage(page, 'mondlicht.example/finsternis');
  await addPage(page, 'backtag.example/kartoffelbrot');
  await page.click('#workspace-reset');
  await page.waitForSelector('.dock.same');
  await picture(page, 'standard-layout', ['narrow', 'medium', 'wide']);
  await accessible(page);

  await page.click('[title="Linke und rechte Ansicht tauschen"]');
  await panesAre(page, 'left websites, right layer');
  await page.focus('#chat-divider');
  for (let press = 0; press < 4; press++) await page.keyboard.press('ArrowRight');
  const share = () => page.getAttribute('#chat-divider', 'aria-valuenow');
  assert.equal(await share(), '60');

  await page.click('[data-pane=layer] [title="Second Layer minimieren"]');
  await panesAre(page, 'left websites');
  await page.click('#layer-tabs .layer-tab.active > button');
  await panesAre(page, 'left websites, right layer');

  await page.click('[data-pane=websites] [title="In einem eigenen Fenster öffnen"]');
  await panesAre(page, 'right layer');
  const own = await app.window('websites');
  await own.waitForSelector('#chat-title');
  await own.fill('#message', 'Aus dem eigenen Fenster');
  await own.press('#message', 'Enter');
  await own.waitForSelector('.msg.own');
  await picture(own, 'chat-in-its-own-window', ['medium']);
  await accessible(own);
  // The app ends at this very moment: no draft has been written yet.
  await own.fill('#message', 'Ach, und noch w');
  await app.quit();

  app = await startApp(options);
  ({ page } = app);
  await page.setViewportSize({ width: 1440, height: 900 });
  await panesAre(page, 'right layer');
  const again = await app.window('websites');
  await again.getByText('Aus dem eigenen Fenster').waitFor();
  await again.waitForFunction(
    () => document.querySelector<HTMLTextAreaElement>('#message')?.value === 'Ach, und noch w',
  );
  // The window may be gone before the click has ended.
  await again
    .getByText('In die App')
    .click()
    .catch(() => {});
  await panesAre(page, 'left websites, right layer');
  await until(async () => (await share()) === '60');
  await until(async () => (await page.locator('.website-chat-tab').count()) === 2);
});

test('two people meet in the community chat, and one has heard enough', async (t) => {
  const server = await openServer(t);
  const app = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(app.quit);
  const { page } = app;
  const [loud, calm] = [await openApp(t, { server, name: 'Uhrenfreund' }), await openApp(t, { server, name: 'Jonas' })];
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.click('.community-chat');
  await page.waitForSelector('#community-message:enabled');
  const say = async (who: MemoryApp, text: string) => {
    await who.until(({ connected }) => connected);
    assert.deepEqual(await who.call('send-community-message', text), { ok: true });
  };
  await say(loud, 'KAUFT MEINE UHREN!');
  await page.getByText('KAUFT MEINE UHREN!').waitFor();
  await picture(page, 'community-chat', ['narrow', 'medium', 'wide']);
  await accessible(page);
  await page.click('#community-messages .who-is');
  await page.getByText('Gast · kein öffentliches Kontoprofil').waitFor();
  await picture(page, 'contact-card');
  await page.getByText('Blockieren', { exact: true }).click();
  await picture(page, 'block');
  await accessible(page);
  await page.click('dialog:modal .bad');
  await page.getByText('KAUFT MEINE UHREN!').waitFor({ state: 'detached' });
  await say(loud, 'NUR HEUTE!');
  await say(calm, 'Endlich Ruhe.');
  await page.getByText('Endlich Ruhe.').waitFor();
  assert.equal(await page.getByText('NUR HEUTE!').count(), 0);
});
