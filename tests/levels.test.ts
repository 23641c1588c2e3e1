// A newcomer looks around as a guest, registers, writes a first post, is congratulated once on one of two devices, and
// sees it on her timeline; and all of it again with a page that is half as large again.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { mailedCode, PERSONAL_DATA } from './accounts.ts';
import { call, isReadBy, startApp } from './app.ts';
import { openApp, openServer, through } from './memory-app.ts';
import { addPage } from './pictures.ts';
import { askFrom } from './saved-pages.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const email = 'mira@post.example';
const password = 'Mira mag Tee';

for (const scale of ['100 %', '150 %']) {
  test(`at ${scale}, first steps and a first post lead to a first level`, async (t) => {
    const server = await openServer(t, 'mondlicht.example');
    const { page, quit } = await startApp({ dataDir: temporary(), mapping: server.mapping });
    t.after(quit);
    await page.setViewportSize({ width: 1440, height: 900 });
    const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
    await page.waitForSelector('#welcome');
    for (let step = 0; step < 5 && scale === '150 %'; step++) await page.keyboard.press('Control+=');
    await page.locator('.content-scale summary', { hasText: scale }).waitFor();

    await page.click('#settings');
    await press('Rundgänge erneut ansehen');
    await press('Alle vier Bereiche');
    for (const title of ['Browser verbinden', 'Second Layer durchsuchen']) {
      await press('Weiter →');
      await page.getByRole('heading', { name: title }).waitFor();
    }
    await press('Später fortsetzen');
    await page.waitForSelector('.tour', { state: 'detached' });

    const registration = { username: 'Mira', email, password, passwordConfirmation: password };
    const personal = { profileVersion: 2, profile: PERSONAL_DATA, accountType: 'private' };
    const asked = await call(page, 'sign-in', { action: 'register-code', ...registration, ...personal });
    const { requestId } = asked as { requestId: string };
    const code = await mailedCode(server, email);
    // The page loads anew, for her.
    await call(page, 'sign-in', { action: 'code-login', requestId, code }).catch(() => {});
    await isReadBy(page, 'Mira');
    await page.locator('#account-open', { hasText: 'Konto · Mira' }).waitFor();
    const laptop = await openApp(t, { server });
    await through(laptop, () => laptop.call('sign-in', { action: 'login', email, password }));
    const onLaptop = askFrom(laptop);
    await until(async () => (await onLaptop('learning-status', {})).learning.workspace?.length === 2);
    await page.click('#settings');
    await press('Rundgänge erneut ansehen');
    await page.getByText('2 von 20 Funktionen bestätigt.', { exact: false }).waitFor();
    await page.keyboard.press('Escape');
    await page.waitForSelector('.tour', { state: 'detached' });
    assert.deepEqual((await onLaptop('xp-state', {})).pending, []);

    await addPage(page, 'https://mondlicht.example/finsternis');
    // Enlarged, the window has room for one of the two.
    await page.click(scale === '150 %' ? '[data-page-mode=layer]' : '#workspace-reset');
    const layer = page.frameLocator('.layer-frame');
    // Buttons are pressed by key, because the test's pointer misses what lies in an enlarged frame.
    const pressThere = (name: string) => layer.getByRole('button', { name, exact: true }).first().press('Enter');
    await pressThere('Beitrag zu dieser Seite schreiben');
    await layer.getByLabel('Titel', { exact: true }).fill('Wer schaut zu?');
    await layer.getByLabel('Beitrag', { exact: true }).fill('Um zehn geht es los.');
    await pressThere('Veröffentlichen');
    // From now on the congratulation may come by itself at any moment, and would take a key.
    await layer.getByRole('button', { name: 'Zur Übersicht' }).first().dispatchEvent('click');
    assert.deepEqual((await onLaptop('xp-state', {})).pending, [1]);

    const celebration = page.getByRole('dialog', { name: 'Stufe 1 · Seitenentdecker' });
    // The celebration comes when she turns back to the window.
    await until(async () => {
      await page.evaluate(() => {
        (document.activeElement as HTMLElement | null)?.blur();
        dispatchEvent(new Event('focus'));
      });
      return (await celebration.count()) > 0;
    });
    await celebration.getByRole('button', { name: 'OK · Aufstieg bestätigen' }).click();
    await celebration.locator('canvas:not([data-bursts="0"])').waitFor({ state: 'attached' });
    assert.deepEqual((await onLaptop('xp-state', {})).pending, []);
    await celebration.getByRole('button', { name: 'Weiter geht’s' }).click();
    await until(async () => (await page.locator('canvas').count()) === 0);

    await press('Mein Profil');
    await page.locator('.profile .milestone', { hasText: 'Stufenaufstieg · Grün' }).waitFor();
    await page.locator('.profile .portrait [data-level="1"]').waitFor();
    // The figures for everybody are counted every few seconds.
    const news = await until(async () => {
      const { recent } = await onLaptop('dashboard', { pageIds: [] });
      const levels = recent.filter(({ type }) => type === 'level');
      return levels.length > 0 && levels;
    });
    assert.deepEqual(
      news.map(({ title }) => title),
      ['Mira'],
    );
  });
}
