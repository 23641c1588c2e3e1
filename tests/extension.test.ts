// The extension's Chromium build in a real browser, with the whole app or a scripted one on the other side.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { classifyURL } from '../app/extensions/site-keys.ts';
import { ADDRESS_CASES } from '../app/shared/addresses/address-cases.ts';
import stores from '../app/shared/browsers/browser-stores.json' with { type: 'json' };
import {
  ALLOWED,
  asDeveloper,
  browseChromium,
  type Developer,
  openAll,
  popupPictures,
  store,
} from './chromium-extension.ts';
import { LEAVE_ACCOUNT, listen } from './listening-app.ts';
import { meet } from './meeting.ts';
import { accessible } from './pictures.ts';
import { until } from './waiting.ts';

/** Private addresses that people have open. */
const PERSONAL = [
  'https://mail.google.com/mail/u/0/#inbox/FMfc',
  'https://outlook.live.com/mail/0/',
  'https://banking.sparkasse.de/konto?iban=1',
  'https://login.microsoftonline.com/common/oauth2/authorize?client_id=1',
];

test('nothing private leaves the browser, and nothing at all before the first choice', async (t) => {
  const app = await listen(t);
  const { context, worker } = await browseChromium(t, app);
  const shoes = 'https://shop.example/schuhe';
  const secrets = [...PERSONAL, ...ADDRESS_CASES.map(({ raw }) => URL.parse(raw)?.href ?? '')].filter(
    (address) => /^https?:/.test(address) && !classifyURL(address).allowed,
  );
  await openAll(context, [shoes, ...secrets]);
  await worker.evaluate(() =>
    (globalThis as unknown as { chrome: { windows: { create(how: object): Promise<unknown> } } }).chrome.windows.create(
      { incognito: true, url: 'https://shop.example/privat' },
    ),
  );
  assert.deepEqual(app.raw, []);

  await store(worker, ALLOWED);
  await until(() => app.frames().find(({ tabs }) => tabs?.length));
  assert.equal(app.raw[0], `origin chrome-extension://${stores.chromeExtensionId}`);
  const homes = new Set<string>();
  for (const { tabs = [], allTabs = [] } of app.frames()) {
    assert.ok(tabs.every(({ url }) => url === shoes));
    for (const { url, title } of allTabs) {
      if (url === shoes) continue;
      assert.equal(url, `${new URL(url).origin}/`);
      assert.equal(title, `Geschützter Bereich · ${new URL(url).host}`);
      homes.add(url);
    }
  }
  assert.ok(homes.has('https://www.google.com/') && homes.has('https://example.org/'));

  const account = await context.newPage();
  await account.goto('https://shop.example/konto');
  await account.evaluate(LEAVE_ACCOUNT);
  const catalogue = () => app.frames().flatMap(({ tabs = [] }) => tabs.filter(({ url }) => url.endsWith('/katalog')));
  await until(() => catalogue().length > 0);
  await account.evaluate(() => {
    document.title = 'Katalog';
  });
  await until(() => catalogue().some(({ title }) => title === 'Katalog'));
  assert.doesNotMatch(app.raw.join(), /Max/);
});

test('a tab that opens in the browser becomes a room, and what somebody writes there is read', (t) =>
  meet(t, async (port, pairingToken) => {
    const { context, worker } = await browseChromium(t, { port });
    await store(worker, { ...ALLOWED, pairingToken });
    return { open: (address) => openAll(context, [address]) };
  }));

test('the popup tells the truth, hides a tab, and finds the app again', async (t) => {
  const app = await listen(t);
  const { context, worker, home } = await browseChromium(t, app);
  // Our own servers never answer, and nobody has to notice.
  await context.route(/^https:\/\/(tivora|www\.ostrilo)\.example\//, () => {});
  const popup = await context.newPage();
  await popup.setViewportSize({ width: 360, height: 1900 });
  await popup.goto(`${home}popup.html`);
  await popup.locator('#language').selectOption('de');
  const status = popup.locator('#status');
  await until(async () => (await status.textContent()) === 'Aus · Dieser Browser überträgt keine Tabs.');

  await popupPictures(popup, 'first-use');
  await accessible(popup);

  await popup.getByText('Ausgewählte Funktionen aktivieren').click();
  // The sentence itself leads to the field, which lies far below.
  await popup.getByRole('button', { name: 'Verbinde diesen Browser einmal mit deiner App.' }).click();
  await popup.waitForFunction(() => document.activeElement?.id === 'code');
  await popup.keyboard.insertText('AB12 '.repeat(8));
  await popup.getByText('Code speichern & verbinden').click();
  await popup.getByText('Verbunden · 0 Web-Tabs').waitFor();

  const page = await context.newPage();
  await page.goto('https://shop.example/schuhe');
  await popup.getByText('Verbunden · 1 Web-Tabs').waitFor();
  await popup.getByText('Deine öffentlichen Webseiten sind jetzt in Tivora verfügbar.').waitFor();
  await page.evaluate(() => {
    document.title = 'Wanderschuhe';
  });
  await popup.locator('#tab-title', { hasText: 'Wanderschuhe' }).waitFor();
  // Whoever pauses or hides the page in the app is hidden, whatever the tab's own eye says.
  const shoes = app.frames().findLast(({ tabs }) => tabs?.length)?.allTabs?.[0]?.id;
  const keepTo = (allowed: unknown[]) => {
    for (const socket of app.sockets.clients) socket.send(JSON.stringify({ type: 'presence-policy', allowed }));
  };
  keepTo([]);
  await popup.getByText('Unsichtbar · in Tivora ausgeschaltet').waitFor();
  keepTo([shoes]);
  await popup.getByText('Sichtbar · Chat aktiv').waitFor();
  await popupPictures(popup, 'connected');
  await popup.locator('#eye').click();
  await popup.getByText('Unsichtbar · Chat ausgeschaltet').waitFor();
  assert.ok(await popup.$eval('#eye', (eye) => document.activeElement !== eye), 'the next space shows the tab again');
  await popup.locator('#eye').press('Enter');
  await popup.getByText('Sichtbar · Chat aktiv').waitFor();
  await popup.locator('#eye').press('Enter');
  await popup.getByText('Unsichtbar · Chat ausgeschaltet').waitFor();
  // Keyboard users go on from there, or beside it where the browser takes long.
  await until(() => popup.evaluate(() => document.activeElement !== document.body));
  const hidden = await until(() => app.frames().findLast(({ allTabs }) => allTabs?.some(({ visible }) => !visible)));
  assert.deepEqual(hidden.tabs, []);
  await popupPictures(popup, 'hidden');
  for (const privacySwitch of ['#eye', '#share']) {
    const isPressed = await popup.$eval(privacySwitch, (button) => {
      button.dispatchEvent(new MouseEvent('click', { detail: 2, bubbles: true }));
      return button.hasAttribute('disabled');
    });
    assert.ok(!isPressed, `The second click of a double click presses ${privacySwitch}`);
  }

  // With the system's high contrast no shadow is drawn, and what one can press still has an edge.
  await popup.emulateMedia({ forcedColors: 'active' });
  const bare = await popup.$$eval('.panel, .switch, .eye, .btn, .input, .pick.wide select', (parts) =>
    parts.filter((part) => getComputedStyle(part).borderTopWidth === '0px').map(({ outerHTML }) => outerHTML),
  );
  assert.deepEqual(bare, []);
  const ticks = await popup.$$eval('.check input:checked', (boxes) =>
    boxes.map((box) => getComputedStyle(box, '::after').borderLeftColor !== getComputedStyle(box).backgroundColor),
  );
  assert.ok(ticks.length > 0 && ticks.every(Boolean), 'A ticked box looks empty');
  await popupPictures(popup, 'high-contrast');
  await popup.emulateMedia({ forcedColors: 'none' });

  app.refuse(true);
  await popup.getByText('Bitte die Tivora-App auf diesem Rechner öffnen.').waitFor();
  await popupPictures(popup, 'offline');
  app.refuse(false);
  await worker.evaluate(() => dispatchEvent(new Event('online')));
  await popup.getByText('Verbunden · 0 Web-Tabs').waitFor();

  // The browser stops the worker when it likes. The next alarm brings it back; here that comes sooner.
  await popup.evaluate(() =>
    (
      globalThis as unknown as { chrome: { alarms: { create(name: string, how: object): unknown } } }
    ).chrome.alarms.create('reconnect', { periodInMinutes: 0.05 }),
  );
  const { length } = app.raw;
  const devtools = await context.newCDPSession(popup);
  await devtools.send('ServiceWorker.enable');
  await devtools.send('ServiceWorker.stopAllWorkers');
  await until(() => app.sockets.clients.size === 0);
  const back = await until(() => app.raw.slice(length).findLast((text) => text.includes('"type":"tabs"')));
  assert.deepEqual(JSON.parse(back).tabs, []);

  const open = context.pages().length;
  await popup.$eval('#open-web', (button: HTMLElement) => {
    button.click();
    button.click();
  });
  await until(() => popup.isClosed());
  await until(() => context.pages().length >= open);
  assert.equal(context.pages().length, open, 'A double click opens two windows');

  // Neither the manifest nor anything that ran gave the browser a reason to complain.
  const extensions = await asDeveloper(context);
  const before = app.raw.length;
  // Only developers get to see complaints, and only those that come from then on.
  await extensions.evaluate(async (id) => {
    const { developerPrivate: browser } = (globalThis as unknown as { chrome: { developerPrivate: Developer } }).chrome;
    await browser.updateExtensionConfiguration({ extensionId: id, errorCollection: true });
    await browser.reload(id, { failQuietly: true });
  }, stores.chromeExtensionId);
  await until(() => app.raw.slice(before).some((text) => text.includes('"type":"tabs"')));
  const complaints = await extensions.evaluate(async (id) => {
    const { developerPrivate: browser } = (globalThis as unknown as { chrome: { developerPrivate: Developer } }).chrome;
    const ours = (await browser.getExtensionsInfo()).find((extension) => extension.id === id);
    return ours && [...ours.manifestErrors, ...ours.runtimeErrors];
  }, stores.chromeExtensionId);
  assert.deepEqual(complaints, []);
});
