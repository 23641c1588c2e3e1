// Panes are arranged, leave the window, come back, and are found again; two people meet in the community chat.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startProductServer } from '../product-server/server.ts';
import { newProfile, removeProfile, startApp } from './app.ts';
import { accessible, addPage, picture } from './pictures.ts';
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
  const answer = () => ({ body: 'A page', headers: { 'Content-Type': 'text/html' } });
  const server = await startProductServer({
    dataDir: newProfile(),
    sites: { 'backtag.example': answer, 'mondlicht.example': answer },
  });
  const dataDir = newProfile();
  const options = { dataDir, mapping: server.mapping };
  let app = await startApp(options);
  t.after(async () => {
    await app.quit();
    await server.close();
    removeProfile(dataDir);
  });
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
  assert.equal(await share(), '60');
  assert.equal(await page.locator('.website-chat-tab').count(), 2);
});

test('two people meet in the community chat, and one has heard enough', async (t) => {
  const server = await startProductServer({ dataDir: newProfile() });
  const profiles = [newProfile(), newProfile()];
  const apps = await Promise.all(profiles.map((dataDir) => startApp({ dataDir, mapping: server.mapping })));
  t.after(async () => {
    await Promise.all(apps.map((app) => app.quit()));
    await server.close();
    profiles.forEach(removeProfile);
  });
  const [mira, loud] = apps.map(({ page }) => page) as [Page, Page];
  for (const page of [mira, loud]) {
    await page.setViewportSize({ width: 1440, height: 900 });
    await page.click('.community-chat');
    await page.waitForSelector('#community-message:enabled');
  }
  const say = async (text: string) => {
    await loud.fill('#community-message', text);
    await loud.press('#community-message', 'Enter');
    await loud.waitForSelector('#community-message:enabled');
  };
  await say('KAUFT MEINE UHREN!');
  await mira.getByText('KAUFT MEINE UHREN!').waitFor();
  await picture(mira, 'community-chat', ['narrow', 'medium', 'wide']);
  await accessible(mira);
  await mira.click('#community-messages .who-is');
  await mira.getByText('Gast · kein öffentliches Kontoprofil').waitFor();
  await picture(mira, 'contact-card');
  await mira.getByText('Blockieren', { exact: true }).click();
  await picture(mira, 'block');
  await accessible(mira);
  await mira.click('dialog:modal .bad');
  await mira.getByText('KAUFT MEINE UHREN!').waitFor({ state: 'detached' });
  await say('NUR HEUTE!');
  await loud.getByText('NUR HEUTE!').waitFor();
  await new Promise((done) => setTimeout(done, 3000));
  assert.equal(await mira.getByText('NUR HEUTE!').count(), 0);
});
