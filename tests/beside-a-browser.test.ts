// Mira writes beside her browser, and that goes on: no word of hers is lost, and none goes to another page.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { roomFor } from '../app/shared/addresses/urls.ts';
import { addressOf } from '../app/shared/workspace/layer-tabs.ts';
import { call, startApp, state } from './app.ts';
import { ALLOWED, browseChromium, store } from './chromium-extension.ts';
import { freePort } from './meeting.ts';
import { openApp, openServer } from './memory-app.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const film = (name: string) => `https://film.example/${name}`;
const roomOf = (name: string) => roomFor(film(name))?.id;

test('whoever writes beside their browser keeps chat, cursor and words, whatever it does; afterwards the app goes along', async (t) => {
  const server = await openServer(t, 'film.example');
  const port = await freePort();
  const start = { dataDir: temporary(), mapping: server.mapping, args: [`--bridge-port=${port}`] };
  let app = await startApp(start);
  t.after(() => app.quit());
  const jonas = await openApp(t, { server, name: 'Jonas' });
  await jonas.call('add-page', film('eins'));

  const browse = async () => {
    await until(async () => (await state(app.page)).bridgeReady);
    const { code } = (await call(app.page, 'pairing-code')) as { code: string };
    const { context, worker } = await browseChromium(t, { port });
    await store(worker, { ...ALLOWED, pairingToken: code.replaceAll(' ', '').toLowerCase() });
    await until(async () => (await state(app.page)).pluginConnected);
    return context;
  };
  const open = async (name: string) => {
    const tab = await browser.newPage();
    await tab.goto(film(name));
    return tab;
  };
  /** The board and the chat of one page stand side by side. */
  const isBeside = (name: string) =>
    until(async () => {
      const { selected, workspace } = await state(app.page);
      return selected === roomOf(name) && addressOf(workspace.layerTarget) === film(name);
    });
  const knows = (isSo: (urls: readonly string[]) => boolean) =>
    until(async () => {
      const { browsers } = await state(app.page);
      return isSo(browsers.filter(({ id }) => id !== 'manual').flatMap(({ tabs }) => tabs.map(({ url }) => url)));
    });
  let written = '';
  /** Types as people do, and finds what was written before still there. */
  async function write(page: Page, words: string): Promise<void> {
    await page.keyboard.type(words, { delay: 30 });
    written += words;
    assert.equal(await page.locator('#message:focus').inputValue(), written);
    assert.equal((await state(page)).selected, roomOf('eins'), words);
  }
  async function send(page: Page): Promise<void> {
    await page.keyboard.press('Enter');
    const text = written;
    written = '';
    await jonas.call('select-room', roomOf('eins'));
    await jonas.until(({ messages }) => messages.some((message) => message.text === text));
  }

  let browser = await browse();
  let tab = await open('eins');
  await isBeside('eins');
  await app.page.locator('#message:enabled').click();
  await write(app.page, 'Die Stelle');
  await tab.goto(film('zwei'));
  await knows((urls) => urls.includes(film('zwei')));
  await write(app.page, ' mit dem Boot,');
  const lookedUp = await open('boot');
  await knows((urls) => urls.includes(film('boot')));
  await write(app.page, ' die ist');
  await lookedUp.close();
  await tab.close();
  await knows((urls) => urls.length === 0);
  await write(app.page, ' doch vom');
  await browser.close();
  await until(async () => !(await state(app.page)).pluginConnected);
  await write(app.page, ' Anfang.');
  await send(app.page);

  // The app starts before the browser does.
  await app.quit();
  app = await startApp(start);
  await isBeside('eins');
  await app.page.locator('#message:enabled').click();
  await write(app.page, 'Oder');
  browser = await browse();
  tab = await open('drei');
  await knows((urls) => urls.includes(film('drei')));
  await write(app.page, ' nicht?');
  await send(app.page);
  await app.page.locator('#message').blur();
  await isBeside('drei');

  // She looks something up while she writes, comes back, and presses in the board: there she stays.
  const waits = (name: string) => until(async () => (await state(app.page)).browserFollowTarget?.url === film(name));
  await app.page.setViewportSize({ width: 1440, height: 900 });
  await tab.goto(film('eins'));
  await isBeside('eins');
  await app.page.locator('#message:enabled').click();
  await write(app.page, 'Moment');
  await tab.goto(film('boot'));
  await waits('boot');
  await send(app.page);
  await app.page.frameLocator('.layer-frame').locator('h1').first().click();
  await until(async () => (await state(app.page)).browserFollowTarget === null);
  await isBeside('eins');

  // The chat is as safe in a window of its own.
  await call(app.page, 'workspace', { detach: 'websites', enabled: true });
  const own = await app.window('websites');
  await own.locator('#message:enabled').click();
  await tab.goto(film('drei'));
  await waits('drei');
  await own.locator('.dock-grip').click();
  await until(async () => (await state(app.page)).browserFollowTarget === null);
  assert.equal((await state(app.page)).workspace.detached.websites, true);
  await own.locator('#message:enabled').click();
  await write(own, 'Jetzt');
  await tab.goto(film('vier'));
  await waits('vier');
  await write(own, ' kommt’s!');
  await send(own);
  await own.locator('#message').blur();
  await isBeside('vier');
  assert.equal((await state(app.page)).workspace.detached.websites, false);
});
