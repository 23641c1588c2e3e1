// Mira asks for pages that take their time, and writes on to Jonas meanwhile. What is meant for him reaches nobody else.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Locator, Page } from 'playwright-core';
import { startProductServer } from '../product-server/server.ts';
import { askAs, layAccount } from './accounts.ts';
import { call, isReadBy, startApp, state } from './app.ts';
import { openApp } from './memory-app.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

/** A site that is there, but answers only when it is let. */
function slowSite() {
  let free = Promise.resolve();
  return {
    async answer() {
      await free;
      return { body: 'A page', headers: { 'Content-Type': 'text/html' } };
    },
    hold(): () => void {
      const { promise, resolve } = Promise.withResolvers<void>();
      free = promise;
      return resolve;
    },
  };
}

/** Types at a person's pace. */
const type = (page: Page, words: string) => page.keyboard.type(words, { delay: 40 });
const cursor = (page: Page) =>
  page.evaluate(() => {
    const active = document.activeElement as HTMLIFrameElement;
    return (active.contentDocument?.activeElement ?? active).id;
  });

test('somebody who goes on writing while a slow page is confirmed keeps the pane, the cursor and their words', async (t) => {
  const site = slowSite();
  const server = await startProductServer({
    dataDir: temporary(),
    sites: { 'mondlicht.example': site.answer, 'backtag.example': site.answer },
  });
  t.after(server.close);
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const his = askAs(server, jonas.id);
  const { id: talk } = (await his('conversation-create', { type: 'dm', username: 'Mira' })) as { id: string };
  await his('message-send', { conversation: talk, body: 'Bist du noch da?', files: [] });
  const stranger = await openApp(t, { server, name: 'Fremde' });

  const app = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(() => app.quit());
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  await call(page, 'sign-in', { action: 'login', email: mira.email, password: mira.password }).catch(() => {});
  await isReadBy(page, 'Mira');
  const pages = ['mondlicht.example/finsternis', 'mondlicht.example/mars', 'backtag.example/brot'];
  for (const address of pages) await call(page, 'add-page', address);
  // A page's tab tells when it has come.
  const { chatTabs, layerWindows } = await state(page);
  for (const { id } of chatTabs) await call(page, 'chat-tab', { id, close: true });
  for (const { key } of layerWindows) await call(page, 'layer-tab', { key, close: true });

  /** Clicks at the row's edge: where a pointer rests for a moment, its small buttons come up. */
  const choose = (name: string) =>
    page
      .locator(`.room:has-text("${name}") > .go`)
      .first()
      .click({ position: { x: 4, y: 4 } });
  /**
   * Asks for a page that takes its time, and goes on at once in the field of this moment. After five seconds the app
   * opens the page unconfirmed, and on a busy machine a click that first looks for its field comes later.
   */
  async function goOnIn(field: Locator, ask: () => Promise<void>): Promise<() => void> {
    const { x, y, width, height } = (await field.boundingBox()) ?? assert.fail();
    const release = site.hold();
    await ask();
    await page.mouse.click(x + width / 2, y + height / 2);
    return release;
  }
  const hasTab = (name: string) =>
    until(async () => (await state(page)).layerWindows.some(({ url }) => url.includes(name)));
  const receivedTexts = async () => {
    const { items = [] } = (await his('messages', { conversation: talk })) as { items?: { body: string }[] };
    return items.map(({ body }) => body);
  };
  const toJonas = async () => {
    await page.locator('#conversation-list .talk', { hasText: 'Jonas' }).click();
    await page.locator('#private-messages').getByText('Bist du noch da?').waitFor();
    await until(async () => (await cursor(page)) === 'private-message');
  };

  for (const [name, ask] of [
    ['finsternis', () => choose('finsternis')],
    [
      'sonne',
      async () => {
        await page.fill('#page-address', 'mondlicht.example/sonne');
        await page.press('#page-address', 'Enter');
      },
    ],
  ] as const) {
    await toJonas();
    const stateBefore = await state(page);
    const release = await goOnIn(page.locator('#private-message'), ask);
    await type(page, `Ja, und ganz unter uns: `);
    release();
    await hasTab(name);
    await type(page, `das mit ${name} bleibt geheim.`);
    await page.keyboard.press('Enter');
    await until(async () => (await receivedTexts()).includes(`Ja, und ganz unter uns: das mit ${name} bleibt geheim.`));
    const after = await state(page);
    assert.deepEqual(after.workspace.slots, stateBefore.workspace.slots, name);
    assert.equal(after.workspace.conversation, talk);
  }
  assert.deepEqual((await state(page)).messages, []);

  // Somebody who waits and touches nothing may write there at once.
  const letAnswer = site.hold();
  await choose('brot');
  letAnswer();
  await until(async () => (await cursor(page)) === 'message');
  await type(page, 'Ist es noch warm?');
  assert.equal(await page.inputValue('#message'), 'Ist es noch warm?');

  // A post about this page is in the middle of a word.
  const layer = page.frameLocator('.layer-frame');
  await layer.getByRole('button', { name: 'Beitrag schreiben' }).first().click();
  const title = layer.getByLabel('Titel', { exact: true });
  const release = await goOnIn(title, () => choose('mars'));
  await type(page, 'Sauer');
  release();
  await hasTab('mars');
  await type(page, 'teig');
  assert.equal(await title.inputValue(), 'Sauerteig');
  await layer.getByRole('button', { name: 'Schließen · Entwurf behalten' }).click();

  // In the conversations' own window, a stranger's word opens the chat with everybody.
  await call(page, 'workspace', { conversation: '', detach: 'inbox', enabled: true });
  const own = await app.window('inbox');
  await own.setViewportSize({ width: 1440, height: 900 });
  await own.click('.inbox-search input');
  await type(own, 'Jo');
  await stranger.until(({ connected }) => connected);
  assert.deepEqual(await stranger.call('send-community-message', 'moin'), { ok: true });
  await own.locator('#community-message:enabled').waitFor();
  await type(own, 'nas');
  assert.equal(await own.inputValue('.inbox-search input'), 'Jonas');
  // And who opens it in the main window writes there.
  await call(page, 'open-community', false);
  await own.locator('#community-message').waitFor({ state: 'detached' });
  await page.locator('.community-chat').click();
  await until(async () => (await cursor(own)) === 'community-message');
});
