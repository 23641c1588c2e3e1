// Jonas comes to a post by Mira's link, and reports it; a moderator takes it away; and he invites a friend.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { layAccount } from './accounts.ts';
import { call, startApp, state } from './app.ts';
import { layContent, layLayer } from './layers.ts';
import { openApp, through } from './memory-app.ts';
import { askFrom } from './saved-pages.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const MOON = 'https://mondlicht.example/finsternis';
const TITLE = 'Brillen, heute billig';

test('a post is shared, reported once, and taken away for everybody; a friend is invited', async (t) => {
  const site = () => ({ body: 'A page', headers: { 'Content-Type': 'text/html' } });
  const roles = ['Aylin=moderator'];
  const server = await startProductServer({ dataDir: temporary(), roles, sites: { 'mondlicht.example': site } });
  t.after(server.close);
  const post = layContent(server, await layAccount(server, 'Händler'), MOON, { title: TITLE });
  async function signedIn(username: string) {
    const { email, password } = await layAccount(server, username);
    const app = await openApp(t, { server });
    await through(app, () => app.call('sign-in', { action: 'login', email, password }));
    return askFrom(app);
  }
  const [asMira, asAylin] = [await signedIn('Mira'), await signedIn('Aylin')];
  const { url: link } = await asMira('public-share-link', { kind: 'content', id: post });

  const { email, password } = await layAccount(server, 'Jonas');
  const app = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(app.quit);
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  await call(page, 'sign-in', { action: 'login', email, password }).catch(() => {});
  await until(async () => (await state(page).catch(() => undefined))?.account?.username === 'Jonas');
  await page.waitForSelector('#settings');

  assert.deepEqual(await call(page, 'open-link', link), { ok: true });
  const layer = page.frameLocator('.layer-frame');
  const card = layer.locator('.card', { hasText: TITLE });
  await layer.getByRole('heading', { name: TITLE, level: 2 }).waitFor();
  for (const answer of ['Danke. Deine Meldung wurde gespeichert', 'Deine Meldung zu diesem Ziel liegt bereits vor.']) {
    await layer.getByRole('button', { name: 'Beitragsaktionen' }).first().click();
    await layer.getByRole('menuitem', { name: 'Inhalt melden' }).click();
    const report = layer.getByRole('dialog', { name: 'Öffentlichen Inhalt melden' });
    await report.getByLabel('Grund').selectOption('spam');
    await report.getByLabel('Begründung').fill('Das ist nur Werbung.');
    await report.getByRole('button', { name: 'Meldung senden' }).click();
    await report.getByText(answer).waitFor();
    await page.keyboard.press('Escape');
  }
  await layer.getByRole('button', { name: 'Zur Übersicht' }).click();
  await card.waitFor();

  await asAylin('moderation-delete', { kind: 'content', id: post });
  await card.waitFor({ state: 'detached' });
  const { items } = await asMira('list', { layer: layLayer(server, MOON), type: 'post', offset: 0 });
  assert.deepEqual(items, []);

  await page.getByRole('button', { name: 'Freunde einladen' }).click();
  const invitation = page.getByRole('dialog', { name: 'Freunde einladen' });
  await invitation.getByLabel('E-Mail-Adressen deiner Freunde').fill('ada@post.example');
  await invitation.getByLabel('Die Empfänger haben').check();
  await invitation.getByRole('button', { name: 'Einladung prüfen' }).click();
  await invitation.getByRole('button', { name: '1 Einladung senden' }).click();
  const mail = await until(() => server.mailbox.latest('ada@post.example'));
  assert.match(`${mail.subject}\n${mail.text}`, /Jonas/);
});
