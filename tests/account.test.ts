// Two people at one computer, with their own hands: one comes in by a mailed code and is still there after a restart,
// the other with an authenticator app. Each sees only their own pages.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { layAccount, mailedCode } from './accounts.ts';
import { isReadBy, startApp } from './app.ts';
import { openServer } from './memory-app.ts';
import { accessible, addPage, picture } from './pictures.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

test('sign in, restart, sign out without the server, sign in with an authenticator', async (t) => {
  const server = await openServer(t, 'backtag.example');
  const jonas = await layAccount(server, 'Jonas', { authenticator: true });
  const options = { dataDir: temporary(), mapping: server.mapping };
  const start = async () => {
    const started = await startApp(options);
    await started.page.setViewportSize({ width: 1440, height: 900 });
    return started;
  };
  let app = await start();
  t.after(() => app.quit());
  let { page } = app;
  const says = (text: string) => page.locator('#toast', { hasText: text }).waitFor();
  const hers = 'backtag.example/kartoffelbrot';
  const isListed = async () => (await page.innerText('#rooms')).includes('kartoffelbrot');

  const { email } = await layAccount(server, 'Mira');
  await page.click('#account-open');
  await page.fill('#account-email', email);
  await page.keyboard.press('Enter');
  // Nobody has to press anything after the last digit.
  await page.waitForSelector('#account-code:focus');
  await page.keyboard.type(await mailedCode(server, email));
  await says('Du bist angemeldet.');
  await page.locator('#account-open', { hasText: 'Konto · Mira' }).waitFor();
  await addPage(page, hers);
  await until(isListed);

  await app.quit();
  app = await start();
  ({ page } = app);
  await page.click('#account-open');
  await page.locator('#account-identity', { hasText: email }).waitFor();
  await accessible(page);
  await picture(page, 'account');

  server.fail('/auth.php', { kind: 'status', status: 503 });
  await page.click('#account-logout');
  await says('Du bist auf diesem Gerät abgemeldet.');
  await isReadBy(page);
  assert.ok(!(await isListed()));
  server.fail('/auth.php');

  await page.click('#account-open');
  await page.click('#account-method-password');
  await page.fill('#account-email', jonas.email);
  await page.fill('#account-password', jonas.password);
  await page.keyboard.press('Enter');
  await page.locator('#account-dialog h2', { hasText: 'Anmeldung bestätigen.' }).waitFor();
  await page.keyboard.type(jonas.authenticatorCode());
  await page.keyboard.press('Enter');
  await says('Du bist angemeldet.');
  await page.locator('#account-open', { hasText: 'Konto · Jonas' }).waitFor();
  assert.ok(!(await isListed()));
});
