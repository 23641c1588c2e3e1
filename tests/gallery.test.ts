// The parts of the kit under somebody's hands. Their pictures lie in build/screens.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import type { Browser, Page } from 'playwright-core';
import { openGallery } from './gallery.ts';
import { accessible, picture } from './pictures.ts';

let browser: Browser;
let page: Page;
before(async () => {
  ({ browser, page } = await openGallery());
});
after(() => browser.close());

test('no part keeps anybody out, in either design, with high contrast, or at 200 %', async () => {
  for (const [theme, opened] of [
    ['dark', { '#form': 'dialog', '#toast-bad': '#toast' }],
    [
      'light',
      {
        '#menu': '.menu.floating',
        '#name': '.person-card',
        '#form': 'dialog',
        '#question': 'dialog',
        '#toast-undo': '#toast',
      },
    ],
  ] as const) {
    await page.evaluate((name) => (document.documentElement.dataset.theme = name), theme);
    await accessible(page);
    await picture(page, `kit-${theme}`, ['wide', 'narrow']);
    for (const [open, part] of Object.entries(opened)) {
      // A window of 1280 by 900 pixels at 200 %.
      await page.setViewportSize({ width: 640, height: 450 });
      await page.click(open);
      await accessible(page, part);
      await picture(page, `kit-${open.slice(1)}-${theme}`);
      await page.keyboard.press('Escape');
    }
  }
  await page.emulateMedia({ forcedColors: 'active' });
  await picture(page, 'kit-high-contrast');
  await page.emulateMedia({ forcedColors: 'none' });
});

test('a card opens beside its name, stays when the name is clicked, and closes with a click elsewhere', async () => {
  await page.setViewportSize({ width: 640, height: 300 });
  await page.hover('#name');
  await page.waitForSelector('.person-card');
  await page.click('#name');
  const [card, name] = await Promise.all(['.person-card', '#name'].map((part) => page.locator(part).boundingBox()));
  assert.ok(card && name);
  assert.ok(card.y >= name.y + name.height || card.y + card.height <= name.y, 'it covers its name');
  assert.ok(card.y >= 0 && card.y + card.height <= 300, 'it leaves the window');
  await page.mouse.move(1, 1);
  await new Promise((done) => setTimeout(done, 300));
  assert.ok(await page.isVisible('.person-card'));
  await page.mouse.click(1, 1);
  await page.waitForSelector('.person-card', { state: 'detached' });
});

test('every title shows as a tooltip, under the pointer and on keyboard focus, and stays a title', async () => {
  const share = page.locator('[aria-label=Teilen]');
  const tip = page.locator('.tip', { hasText: 'Teilen' });
  await share.hover();
  await tip.waitFor();
  assert.equal(await share.getAttribute('title'), null, 'the system shows a second one');
  await page.mouse.move(1, 1);
  await tip.waitFor({ state: 'detached' });
  assert.equal(await share.getAttribute('title'), 'Teilen');
  await page.keyboard.press('Shift');
  await share.focus();
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Tab');
  await tip.waitFor();
  await page.keyboard.press('Escape');
  await tip.waitFor({ state: 'detached' });

  // A frame's title is its name.
  await page.evaluate(() => document.body.insertAdjacentHTML('afterbegin', '<iframe title="Second Layer"></iframe>'));
  await page.hover('iframe');
  assert.equal(await page.getAttribute('iframe', 'title'), 'Second Layer');
  await page.evaluate(() => document.querySelector('iframe')?.remove());
});

test('a form keeps what was typed, marks what is wrong, and holds its buttons still', async () => {
  await page.setViewportSize({ width: 1000, height: 800 });
  await page.click('#form');
  const send = page.locator('dialog:modal .main');
  const before = await send.boundingBox();
  const marked = () =>
    page.evaluate(() => [document.activeElement?.ariaInvalid, document.activeElement?.getAttribute('name')]);
  await send.click();
  assert.deepEqual(await marked(), ['true', 'title']);
  assert.equal(await page.innerText('dialog:modal .status'), 'Bitte ausfüllen: Titel');
  await page.keyboard.type('Nein');
  assert.deepEqual(await marked(), [null, 'title']);
  await page.keyboard.press('Enter');
  await page.getByText('So darf er nicht heißen.').waitFor();
  assert.deepEqual(await marked(), ['true', 'title']);
  assert.deepEqual(await send.boundingBox(), before);
  await page.mouse.click(5, 5);
  assert.equal(await page.inputValue('dialog:modal [name=title]'), 'Nein');
  await page.fill('dialog:modal [name=title]', 'Doch');
  await page.keyboard.press('Enter');
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'form');
});

test('somebody who closes a dialogue writes on where they were', async () => {
  const name = page.locator('[value="Mira Wolff"]');
  await name.fill('Mi');
  await page.evaluate(() => document.getElementById('form')?.click());
  await page.click('dialog:modal .x');
  await page.keyboard.type('ra');
  assert.equal(await name.inputValue(), 'Mira');
});

test('rows of choices and long lists go by keyboard', async () => {
  await page.focus('.pills > [aria-checked=true]');
  await page.keyboard.press('ArrowRight');
  const chosen = () => page.innerText('.pills > [aria-checked=true]:focus');
  assert.equal(await chosen(), 'Ungelesen');
  await page.keyboard.press('End');
  await page.keyboard.press('ArrowRight');
  assert.equal(await chosen(), 'Alle');

  await page.focus('.paged button');
  await page.keyboard.press('Enter');
  await page.waitForSelector('.paged li:focus');
  assert.equal(await page.innerText('.paged li:focus'), 'Beitrag 3');
});
