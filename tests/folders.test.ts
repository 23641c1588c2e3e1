// Mira keeps her websites in folders, on two devices.
import { test } from 'node:test';
import { savedPagesModel } from '../app/desktop/ui/pages/saved-list.ts';
import { layAccount } from './accounts.ts';
import { call, startApp, state } from './app.ts';
import { openApp, openServer, through } from './memory-app.ts';
import { accessible, addPage, picture } from './pictures.ts';
import { openPagesOf } from './saved-pages.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const MOON = 'https://mondlicht.example/finsternis';
const BREAD = 'https://backtag.example/kartoffelbrot';

test('a member arranges pages in folders, hears of a change on another device, and finds all of it again', async (t) => {
  const server = await openServer(t, 'mondlicht.example', 'backtag.example');
  const { email, password } = await layAccount(server, 'Mira');
  const login = { action: 'login', email, password } as const;
  const options = { dataDir: temporary(), mapping: server.mapping };
  let app = await startApp(options);
  t.after(() => app.quit());
  // The page goes with its reader, and maybe before the answer.
  await call(app.page, 'sign-in', login).catch(() => {});
  await until(async () => (await state(app.page).catch(() => undefined))?.account);
  await app.page.setViewportSize({ width: 1440, height: 900 });
  await app.page.waitForSelector('#settings');
  for (const address of [MOON, BREAD]) await addPage(app.page, address);

  const row = (address: string) => `.saved-pages [data-page="${address}"]`;
  const lies = (address: string, folder: string) =>
    app.page.waitForSelector(`.group:has(.fold:has-text("${folder}")) [data-page="${address}"]`, { state: 'attached' });
  for (const address of [MOON, BREAD]) await lies(address, 'Manuell hinzugefügt');
  await app.page.click('#workspace-favorites');
  await app.page.fill('.saved-pages [name=folder]', 'Rezepte');
  await app.page.keyboard.press('Enter');
  await app.page.waitForSelector('.saved-pages h3:text-is("Rezepte")');
  await app.page.hover(row(BREAD));
  await app.page.selectOption(`${row(BREAD)} select`, { label: 'Rezepte' });
  await lies(BREAD, 'Rezepte');
  await accessible(app.page, '.saved-pages');
  await picture(app.page, 'saved-pages', ['narrow', 'medium', 'wide']);

  const other = await openApp(t, { server });
  await through(other, () => other.call('sign-in', login));
  const elsewhere = await openPagesOf(other);
  await elsewhere.load();
  await elsewhere.change(({ view, save }) => save(savedPagesModel.addFolder(view(), 'Himmel', 'folder-1')));

  await app.page.hover(row(MOON));
  await app.page.selectOption(`${row(MOON)} select`, { label: 'Favoriten' });
  await app.page.waitForSelector('.saved-pages [role=alert]:has-text("auf einem anderen Gerät geändert")');
  await app.page.waitForSelector('.saved-pages h3:text-is("Himmel")');
  await app.page.selectOption(`${row(MOON)} select`, { label: 'Himmel' });
  await lies(MOON, 'Himmel');
  await app.page.keyboard.press('Escape');

  await app.page.hover(`.room[data-page="${MOON}"]`);
  await app.page.click(`.room[data-page="${MOON}"] [aria-haspopup=menu]`);
  await accessible(app.page, '[role=menu]');
  await picture(app.page, 'saved-page-menu');
  await app.page.keyboard.press('Escape');
  await app.quit();

  app = await startApp(options);
  await lies(MOON, 'Himmel');
  await lies(BREAD, 'Rezepte');
  await until(async () => {
    await elsewhere.load();
    const { folders, items } = elsewhere.snapshot();
    const found = new Map(items.map(({ url, folder }) => [url, folders.find(({ id }) => id === folder)?.name]));
    return found.get(MOON) === 'Himmel' && found.get(BREAD) === 'Rezepte';
  });
});
