// Mira writes her first post, is congratulated once on one of her two devices, and sees it on her timeline.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { layAccount } from './accounts.ts';
import { startApp } from './app.ts';
import { layContent } from './layers.ts';
import { openApp, openServer, temporary, through } from './memory-app.ts';
import { askFrom } from './saved-pages.ts';
import { until } from './waiting.ts';

test('a new level is confirmed once, and others hear of it', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const mira = await layAccount(server, 'Mira', { celebrates: true });
  const login = { action: 'login', email: mira.email, password: mira.password } as const;
  const laptop = await openApp(t, { server });
  await through(laptop, () => laptop.call('sign-in', login));
  const onLaptop = askFrom(laptop);
  const { page, quit } = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(quit);
  await page.setViewportSize({ width: 1440, height: 900 });
  // The page loads anew, for her.
  await page.evaluate((fields) => window.Tivora.call('sign-in', fields), login).catch(() => {});
  await page.locator('#account-open', { hasText: 'Konto · Mira' }).waitFor();
  assert.deepEqual((await onLaptop('xp-state', {})).pending, []);

  layContent(server, mira, 'https://mondlicht.example/finsternis');
  assert.deepEqual((await onLaptop('xp-state', {})).pending, [1]);
  const celebration = page.getByRole('dialog', { name: 'Stufe 1 · Seitenentdecker' });
  // As when she comes back to the window.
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
  assert.equal(await page.locator('canvas').count(), 0);

  await page.getByRole('button', { name: 'Mein Profil' }).first().click();
  await page.locator('.profile .milestone', { hasText: 'Stufenaufstieg · Grün' }).waitFor();
  await page.locator('.profile .portrait [data-level="1"]').waitFor();
  const { recent } = await onLaptop('dashboard', { pageIds: [] });
  assert.deepEqual(
    recent.filter(({ type }) => type === 'level').map(({ title, user }) => [title, user]),
    [['Mira', mira.id]],
  );
});
