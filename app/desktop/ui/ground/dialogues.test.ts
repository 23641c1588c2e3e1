// Dialogues while they load, in a real page.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openPage, someState } from '../../../../tests/page.ts';

test('a dialogue opens once it has loaded: once, and for who clicked. Where it can’t load, that is said', async (t) => {
  const alone = await openPage();
  t.after(() => alone.close());
  const { page } = alone;
  const { promise: loaded, resolve: load } = Promise.withResolvers<void>();
  let isMissing = true;
  await page.route('**/dialogues-*.js', async (route) => {
    if (isMissing) return route.abort();
    await loaded;
    return route.fallback();
  });
  // The page has loaded the dialogues by itself already, so it begins anew while they can't be loaded.
  await page.reload();
  await page.waitForSelector('html[data-ready]');
  await page.click('#settings');
  await page.getByText('Diese Funktion konnte nicht geladen werden. Bitte klicke erneut.').waitFor();

  isMissing = false;
  await page.click('#settings');
  await alone.push(someState({ account: { id: 'a'.repeat(32), username: 'Mira' } as never }));
  await page.dblclick('#workspace-own-profile');
  load();
  await page.waitForSelector('.dialog.profile[open]');
  assert.equal(await page.locator('dialog[open]').count(), 1);
  await page.keyboard.press('Escape');
  assert.equal(await page.evaluate(() => document.activeElement?.id), 'workspace-own-profile');
});
