// Every way into the web site and through it: whatever our code and our pages lead to is there, in all languages.
import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { after, before, test } from 'node:test';
import type { BrowserContextOptions, Page } from 'playwright-core';
import type { ProductServer } from '../../product-server/server.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openApp } from '../../tests/memory-app.ts';
import { openOwnBrowser, openSite } from '../../tests/own-browser.ts';
import { accessible } from '../../tests/pictures.ts';
import { projectFiles } from '../../tools/files.ts';
import { LINK_HOSTS, PRODUCT_HOST } from '../shared/build-settings.ts';
import { pageAddress, SITE_PAGES, type SitePage } from '../shared/site-pages.ts';
import { LANGUAGES } from '../shared/texts/language.ts';

const ends: (() => unknown)[] = [];
let server: ProductServer;
let person: (options?: BrowserContextOptions) => Promise<Page>;
before(async () => {
  const t = { after: (end: () => unknown) => void ends.unshift(end) };
  server = await openSite(t);
  ({ person } = await openOwnBrowser(t, server));
});
after(async () => {
  for (const end of ends) await end();
});

/** Pages that our code spells out, such as "https://…/downloads.html#browser-plugin", and parts of those in all languages. */
function namedInCode(): string[] {
  const files = projectFiles('.ts').filter((file) => !file.endsWith('.test.ts') && !file.startsWith('tests/'));
  return files.flatMap((file) => {
    const code = readFileSync(file, 'utf8');
    const whole = code.matchAll(/\$\{(?:\w+_)?host\}(\/(?:[\w.-]+\.html|app\/)(?:#[\w-]+)?)[`'"?]/gi);
    const parts = code.matchAll(/pageAddress\('(\w+)', [^`]+\)\}(#[\w-]+)`/g);
    return [
      ...Array.from(whole, ([, path]) => `https://${PRODUCT_HOST}${path}`),
      ...Array.from(parts, ([, page, part]) =>
        LANGUAGES.map((each) => pageAddress(page as SitePage, each) + part),
      ).flat(),
    ];
  });
}

/** Scripts draw these, and their own tests follow such links. */
const DRAWN = ['/konto.html', '/control-room/'];
/** Other people's pages, which no test visits. */
const ELSEWHERE = ['chromewebstore.google.com'];

test('no link of ours leads nowhere', async () => {
  // Documents are whole without any script, and come faster.
  const page = await person({ javaScriptEnabled: false });
  const named = namedInCode();
  assert.ok(named.length > 5);
  const waiting = [...named, ...LANGUAGES.flatMap((language) => SITE_PAGES.map((each) => pageAddress(each, language)))];
  const parts = new Map<string, readonly string[]>();
  const hosts = new Set<string>();
  const dead = new Set<string>();
  for (const address of waiting) {
    const { protocol, hostname, pathname, hash, href } = new URL(address);
    if (protocol === 'tivora:') continue;
    if (!LINK_HOSTS.includes(hostname)) {
      hosts.add(hostname);
      continue;
    }
    if (!parts.has(pathname)) {
      const answer = await page.goto(href);
      if (answer?.status() !== 200) dead.add(href);
      const found = await page.evaluate(() => ({
        ids: Array.from(document.querySelectorAll('[id]'), ({ id }) => id),
        links: Array.from(document.querySelectorAll('a'), (link) => link.href),
      }));
      parts.set(pathname, found.ids);
      waiting.push(...found.links);
    }
    if (hash && !DRAWN.includes(pathname) && !parts.get(pathname)?.includes(hash.slice(1))) dead.add(href);
  }
  assert.deepEqual([[...dead], [...hosts]], [[], ELSEWHERE]);
  await page.context().close();
});

test('a newcomer is spoken to in their language, until they choose another', async () => {
  const page = await person({ locale: 'fr-CH' });
  const spoken = () => page.getAttribute('html', 'lang');
  for (const path of ['', 'mitmachen.html']) {
    await page.goto(`https://${PRODUCT_HOST}/${path}`);
    assert.equal(await spoken(), 'fr', path);
  }
  await page.goto(pageAddress('index', 'es'));
  await page.click('#main-menu a:last-child');
  await page.waitForSelector('#account-heading');
  assert.equal(await spoken(), 'es');
  await page.goto(`https://${PRODUCT_HOST}/mitmachen.html`);
  await page.click('.tongues [lang=de]');
  await page.waitForURL(/mitmachen\.html\?/);
  assert.equal(await spoken(), 'de');
  await page.click('.tongues [lang=en]');
  await page.waitForURL(/en\.html/);
  // Also where the app opens the page, and speaks another one.
  for (const query of ['', '?lang=es']) {
    await page.goto(`https://${PRODUCT_HOST}/konto.html${query}`);
    await page.waitForSelector('#account-heading');
    assert.equal(await spoken(), 'en');
  }
  await page.goto(`https://${PRODUCT_HOST}/open.html`);
  await page.selectOption('.site-head select', 'de');
  await page.getByRole('link', { name: 'So bekommst du Tivora' }).click();
  await page.waitForURL(/mitmachen\.html/);
  assert.equal(await spoken(), 'de');
  await page.context().close();
});

test('a page that its script draws says why nothing is there', async () => {
  const page = await person({ javaScriptEnabled: false });
  for (const path of ['konto.html', 'open.html']) {
    await page.goto(`https://${PRODUCT_HOST}/${path}`);
    assert.match(await page.innerText('noscript main'), /^Diese Seite braucht JavaScript\./);
  }
  await page.context().close();
});

test('a passage that the app was not there for opens its page in the app, and can be pasted', async (t) => {
  const page = await person({ permissions: ['clipboard-read', 'clipboard-write'] });
  const source = 'https://mondlicht.example/finsternis';
  const quote = 'Der Mond geht um';
  // People who are signed in there find it as well.
  const { email, password } = await layAccount(server, 'Mira');
  await page.goto(`https://${PRODUCT_HOST}/konto.html`);
  await page.fill('#account-email', email);
  await page.click('#account-method-password');
  await page.fill('#account-password', password);
  await page.keyboard.press('Enter');
  await page.waitForSelector('#account-logout');
  await page.goto(`https://${PRODUCT_HOST}/app/index.html#${new URLSearchParams({ quote, source })}`);
  const way = page.getByRole('link', { name: 'App öffnen' });
  const link = (await way.getAttribute('href')) ?? '';
  await accessible(page);
  await way.click();
  await page.locator('#toast', { hasText: 'Textstelle kopiert' }).waitFor();
  assert.equal(await page.evaluate(() => navigator.clipboard.readText()), quote);
  await page.context().close();

  const app = await openApp(t, { server, args: [link] });
  await app.until(({ workspace }) => workspace.layerTarget?.url === source);
});

test('what the law asks for can be read by everybody', async () => {
  for (const width of [1280, 390]) {
    const page = await person({ viewport: { width, height: 900 }, colorScheme: width === 390 ? 'dark' : 'light' });
    for (const each of ['index', 'datenschutz', 'downloads'] as const) {
      await page.goto(pageAddress(each, 'de'));
      await accessible(page);
    }
    await page.context().close();
  }
});

test('a contract is ended without any script, and once, also if somebody goes back and presses again', async () => {
  const page = await person({ javaScriptEnabled: false, locale: 'es-ES' });
  await page.goto(`https://${PRODUCT_HOST}/vertrag-kuendigen.php?lang=de`);
  await page.fill('[name=name]', 'Mira');
  await page.fill('[name=email]', 'mira@post.example');
  const send = async () => {
    await page.getByRole('button', { name: 'Jetzt kündigen' }).click();
    await page.getByText('Deine Kündigung ist eingegangen.').waitFor();
    return page.locator('main b').innerText();
  };
  const first = await send();
  await page.goBack();
  assert.equal(await send(), first);
  await page.context().close();
});
