// Nils has no mouse. By keyboard alone he gets an account, talks, rates a page, blocks somebody and takes it back, and
// finds his way out of a website's question; at each step he hears where he is.
import { test } from 'node:test';
import type { Reply } from '../product-server/endpoint.ts';
import { startProductServer } from '../product-server/server.ts';
import { mailedCode } from './accounts.ts';
import { isReadBy, startApp, state } from './app.ts';
import { webPages } from './built-pages.ts';
import { workByKeyboard } from './focus.ts';
import { openApp } from './memory-app.ts';
import { openedByApp } from './own-browser.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const ORDER = `<!doctype html><html lang="de"><title>Bestellung</title><label>Name <input></label>
<script>onbeforeunload = (event) => document.querySelector('input').value && event.preventDefault();</script>`;
const site = (body: string) => (): Reply => ({ body, headers: { 'Content-Type': 'text/html; charset=utf-8' } });

test('sign-up, a chat, a review, a block and a website’s question need no mouse', async (t) => {
  const sites = { 'shop.example': site(ORDER), 'mond.example': site('<title>Mond</title>') };
  const server = await startProductServer({ dataDir: temporary(), pages: await webPages(), sites });
  t.after(server.close);
  const app = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(app.quit);
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  const { tabTo, arrives, focused } = await workByKeyboard(page);
  const press = async (...keys: string[]) => {
    for (const key of keys) {
      // He first hears where he is: a second Enter at once would count as a double press.
      if (key === 'Enter') await page.waitForTimeout(500);
      await page.keyboard.press(key);
    }
  };

  // An account, on its page.
  await page.keyboard.press('F6');
  await tabTo('button Anmelden / Konto erstellen');
  await press('Enter');
  await arrives('textbox E-Mail-Adresse');
  await tabTo('tab Anmelden', 'Shift+Tab');
  await press('ArrowRight');
  await arrives('tab Konto erstellen');
  await tabTo('button Konto im Browser erstellen');
  await press('Enter');
  const web = await openedByApp(app.dataDir, /konto\.html\?mode=register/);
  const there = await workByKeyboard(web);
  const email = 'nils@post.example';
  for (const [field, text] of [
    ['textbox Benutzername', 'Nils'],
    ['textbox E-Mail-Adresse', email],
    ['textbox Passwort', 'Nils mag Tee'],
    ['textbox Passwort wiederholen', 'Nils mag Tee'],
    ['spinbutton Month', '05'],
    ['spinbutton Day', '23'],
    ['spinbutton Year', '1990'],
    ['textbox Vorname', 'Nils'],
    ['textbox Nachname', 'Holm'],
  ] as const) {
    await there.tabTo(field);
    await web.keyboard.type(text);
  }
  await web.keyboard.press('Enter');
  await there.arrives(/textbox .*code/i);
  await web.keyboard.type(await mailedCode(server, email));
  await isReadBy(page, 'Nils');
  await page.waitForSelector('#chat-workspace');
  // A new level would come between his steps.
  server.levels.keepQuiet((await state(page)).account?.id ?? '');

  // A chat: he says hello, and blocks somebody by mistake.
  const jonas = await openApp(t, { server, name: 'Jonas' });
  await jonas.call('add-page', 'shop.example');
  await press('F6');
  await arrives('textbox Webadresse');
  await page.keyboard.type('shop.example');
  await press('Enter');
  await page.waitForSelector('#message:enabled');
  // Until its conversations lie above it, Tab leads through the website.
  await page.waitForSelector('[data-panes=above]');
  await tabTo('button Unterseite');
  await press('Enter');
  await page.waitForSelector('#scope-page[aria-pressed=true]');
  await press('F6');
  await tabTo('textbox Nachricht an den Unterseitenchat');
  await page.keyboard.type('Moin!');
  await press('Enter');
  const room = await jonas.until(({ rooms }) => rooms.find(({ scope, count }) => scope === 'page' && count === 2));
  await jonas.call('send-message', { text: 'Hallo Nils', room: room.id });
  await page.getByRole('log').getByText('Hallo Nils').first().waitFor();
  await press('Shift+Tab');
  await arrives('log Chat-Nachrichten');
  // On a busy machine, his own words may stand below.
  await tabTo(/listitem Jonas .*Hallo Nils/, 'ArrowUp');
  await press('ArrowRight', 'Enter');
  await arrives('dialog Jonas');
  await tabTo('button Blockieren');
  await press('Enter');
  await arrives('button Abbrechen');
  await press('Shift+Tab');
  await arrives('button Blockieren');
  await press('Enter');
  await arrives('button Rückgängig');
  await press('Enter');
  await arrives('log Chat-Nachrichten');
  await page.locator('#messages').getByText('Hallo Nils').waitFor();

  // A review begins with its stars.
  await tabTo('button Sterne & Bewertung schreiben', 'Shift+Tab');
  await press('Enter');
  await arrives('radio 1 Stern');
  await press('ArrowRight', 'ArrowRight');
  await arrives('radio 3 Sterne');
  await tabTo('button Bewertung speichern');
  await press('Enter');
  await arrives('button Sterne & Bewertung schreiben');

  // Half a form is filled in, and then another address typed.
  await press('F6');
  await tabTo('button Webseite');
  await press('Enter');
  await page.waitForSelector('.dock-pane:not([hidden])', { state: 'detached' });
  await tabTo('textbox Bestellung');
  await press('Tab');
  await page.keyboard.type('Nils');
  const leave = async () => {
    // Whatever a busy machine still does with the website, he presses until he hears that he is there.
    await until(async () => {
      await press('F6');
      return (await focused()) === 'textbox Webadresse';
    });
    await page.keyboard.type('mond.example');
    await press('Enter');
    await arrives('button Abbrechen');
  };
  await leave();
  await press('Escape');
  await arrives('textbox Bestellung');
  await leave();
  await press('Shift+Tab');
  await arrives('button OK');
  await press('Enter');
  await until(async () => (await state(page)).workspace.layerTarget?.page?.url === 'https://mond.example/');
});
