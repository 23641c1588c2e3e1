// Mira hides, and Jonas looks for her: whatever becomes of her sign-in, he finds her only once she wants that.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { askAs, layAccount } from './accounts.ts';
import { call, isReadBy, startApp, state } from './app.ts';
import { openServer } from './memory-app.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const PAGE = 'https://shop.example/schuhe';

test('whoever has hidden stays hidden when their sign-in ends, until they go on or sign in', async (t) => {
  const server = await openServer(t, 'shop.example');
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  await (await askAs(server, mira.id))('friendship', { user: jonas.id, operation: 'request' });
  const asJonas = askAs(server, jonas.id);
  await asJonas('friendship', { user: mira.id, operation: 'accept' });

  const apps = await Promise.all([mira, jonas].map(() => startApp({ dataDir: temporary(), mapping: server.mapping })));
  t.after(() => Promise.all(apps.map(({ quit }) => quit())));
  const [hers, his] = apps.map(({ page }) => page);
  assert.ok(hers && his);
  // The page goes with its reader, and maybe before the answer.
  const enter = async (page: typeof hers, { email, password, username }: typeof mira) => {
    await call(page, 'sign-in', { action: 'login', email, password }).catch(() => {});
    await isReadBy(page, username);
  };
  await Promise.all([enter(hers, mira), enter(his, jonas)]);
  for (const page of [hers, his]) await call(page, 'add-page', PAGE);
  /** How many Jonas meets on that page, himself included. */
  const countOnPage = async () => (await state(his)).rooms.find(({ url }) => url === PAGE)?.count;
  const online = async () =>
    (await asJonas('friends-online')).items.map(({ username }: typeof mira) => username).join();
  await until(async () => (await countOnPage()) === 2 && (await online()) === 'Mira');

  // Beside a guest's words, her own name would tell whose they are.
  await call(hers, 'workspace', { chatMode: 'guest' });
  await until(async () => (await online()) === '' && (await countOnPage()) === 2);
  await call(hers, 'workspace', { chatMode: 'account' });
  await until(async () => (await online()) === 'Mira');

  // A new password on her other computer ends the sign-in here.
  await call(hers, 'hide-page', { url: PAGE, hidden: true });
  await until(async () => (await countOnPage()) === 1);
  server.accounts.signInAnew(mira.id, {});
  await isReadBy(hers);
  const why = () => hers.locator('#own-pause').innerText();
  assert.match(await why(), /^Deine Anmeldung ist abgelaufen. Tivora pausiert/);
  await call(hers, 'add-page', PAGE);
  await enter(hers, mira);
  const again = await state(hers);
  assert.deepEqual([again.paused, again.config.hiddenPages], [false, [PAGE]], 'as it was');

  await call(hers, 'sign-out').catch(() => {});
  await isReadBy(hers);
  assert.match(await why(), /^Du bist abgemeldet/);
  await until(async () => (await online()) === '');
  assert.equal(await countOnPage(), 1);
  await hers.click('#own-pause .line');
  await until(async () => (await countOnPage()) === 2);

  await enter(hers, mira);
  server.accounts.remove(mira.id);
  await isReadBy(hers);
  assert.match(await why(), /^Dein Konto ist gelöscht/);
  assert.equal(await hers.locator('#connection').innerText(), 'Konto gelöscht');
  await until(async () => (await countOnPage()) === 1);
});
