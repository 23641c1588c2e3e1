// A person's first evening with the main window. Its pictures lie in build/screens.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { call, startApp } from './app.ts';
import { openApp, openServer } from './memory-app.ts';
import { accessible, addPage, picture } from './pictures.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

test('somebody adds pages, writes, switches rooms, loses the power, and goes on in French', async (t) => {
  const server = await openServer(t, 'backtag.example', 'mondlicht.example');
  const { mapping } = server;
  let app = await startApp({ dataDir: temporary(), mapping });
  t.after(() => app.quit());
  const other = await openApp(t, { server, name: 'Jonas' });
  let { page } = app;
  await page.waitForSelector('#welcome');
  await picture(page, 'first-screen', ['narrow', 'medium', 'wide']);
  await accessible(page);

  await page.click('#add');
  await picture(page, 'add-website');
  await accessible(page);
  await page.keyboard.press('Escape');

  await addPage(page, 'mondlicht.example/finsternis');
  await addPage(page, 'backtag.example/kartoffelbrot');
  await other.call('add-page', 'backtag.example/kartoffelbrot');
  await until(async () => (await page.textContent('#online-count'))?.trim() === '2 online');

  const appears = (text: string) => page.getByText(text, { exact: true }).waitFor();
  const hear = async (text: string) => {
    assert.deepEqual(await other.call('send-message', text), { ok: true });
    await appears(text);
  };
  await hear('Meins geht gerade auf. Die ganze Küche riecht nach Hefe.');
  await page.fill('#message', 'Wie lange muss der Teig gehen?');
  await page.press('#message', 'Enter');
  await appears('Wie lange muss der Teig gehen?');
  await hear('Zwei Stunden, zugedeckt.');
  await hear('Und nicht in die Zugluft stellen!');
  assert.equal(await page.inputValue('#message'), '');
  await picture(page, 'chat', ['narrow', 'medium', 'wide']);
  await accessible(page);

  // Half a sentence here, another one there: each room keeps its own.
  await page.fill('#message', 'Ich probiere es mit Din');
  await page.click('.website-chat-tab:has-text("mondlicht") > button');
  await page.waitForFunction(() => document.querySelector('#chat-title')?.textContent?.includes('mondlicht'));
  await until(async () => (await page.inputValue('#message')) === '');
  await page.fill('#message', 'Sieht man von hier au');
  await until(async () => {
    const kept = JSON.stringify(await call(page, 'drafts'));
    return ['Ich probiere es mit Din', 'Sieht man von hier au'].every((text) => kept.includes(text));
  });
  await app.kill();

  app = await startApp({ dataDir: app.dataDir, mapping });
  ({ page } = app);
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.waitForFunction(
    () => document.querySelector<HTMLTextAreaElement>('#message')?.value === 'Sieht man von hier au',
  );
  await page.click('.website-chat-tab:has-text("backtag") > button');
  await page.waitForFunction(
    () => document.querySelector<HTMLTextAreaElement>('#message')?.value === 'Ich probiere es mit Din',
  );

  await page.click('#workspace-theme');
  await page.waitForSelector('[data-theme=dark]');
  await page.click('#settings');
  await page.waitForSelector('#settings-dialog[open]');
  await picture(page, 'settings-dark', ['narrow', 'wide']);
  await accessible(page);
  await page.selectOption('#app-language', 'fr');
  await page.click('#settings-dialog .main');
  await page.waitForSelector('html[lang=fr] #message');
  await page.waitForFunction(
    () => document.querySelector<HTMLTextAreaElement>('#message')?.value === 'Ich probiere es mit Din',
  );
  await picture(page, 'chat-dark-french', ['narrow', 'medium', 'wide']);
  await accessible(page);
  await page.click('#workspace-view');
  await picture(page, 'view-menu-french');
  await accessible(page);
});
