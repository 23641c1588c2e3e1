// Two moderators and an owner care for the same thing: one decision holds for all its reports, and each of them reads
// what the others did.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import { startProductServer } from '../product-server/server.ts';
import { askAs, layAccount } from './accounts.ts';
import { pages, webPages } from './built-pages.ts';
import { layContent } from './layers.ts';
import { openOwnBrowser } from './own-browser.ts';
import { temporary } from './temporary.ts';

const ORIGIN = `https://${PRODUCT_HOST}`;
const TITLE = 'Vom Sofa aus reich';
const REPORTERS = 8;

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last();

test('eight reports of one post lead through a block and its appeal, and the owner finds each step by name', async (t) => {
  const [web, appPages] = await Promise.all([webPages(), pages()]);
  const roles = ['Mira=owner', 'Ada=moderator', 'Tomek=moderator'];
  const server = await startProductServer({ dataDir: temporary(), pages: web, appPages, roles });
  t.after(server.close);
  const jonas = await layAccount(server, 'Jonas');
  const target = layContent(server, jonas, 'https://shop.example/', { title: TITLE, body: 'Ruf mich an.' });
  for (let at = 0; at < REPORTERS; at++) {
    const ask = askAs(server, (await layAccount(server, `Reader${at}`)).id);
    const report = { kind: 'content', target, category: 'spam', details: 'Das ist ein Schneeballsystem.' };
    assert.equal((await ask('content-report', { ...report, requestId: String(at).repeat(32) })).status, 200);
  }

  const { person } = await openOwnBrowser(t, server);
  async function operator(name: string, page: string): Promise<Page> {
    const token = server.accounts.signIn((await layAccount(server, name)).id).token;
    const window = await person({ viewport: { width: 1440, height: 900 } });
    const cookie = { name: '__Host-tivora', value: token, url: ORIGIN, secure: true } as const;
    await window.context().addCookies([{ ...cookie, httpOnly: true, sameSite: 'Strict' }]);
    await window.goto(`${ORIGIN}/control-room/#${page}`);
    return window;
  }
  const ada = await operator('Ada', 'reports');
  await ada.getByText(`Von ${REPORTERS} Personen gemeldet`).first().waitFor();
  await ada.getByRole('button', { name: 'Meldung bearbeiten' }).first().click();
  await ada.selectOption('dialog [name=status]', 'working');
  await ada.fill('dialog [name=staffNote]', 'Steht auch anderswo');
  await ada.getByLabel(`auch den ${REPORTERS - 1} anderen Meldungen`).check();
  await button(ada, 'Bearbeitung speichern').click();
  await ada.waitForSelector('dialog', { state: 'detached' });

  // Whichever report he opens, he reads what she has noted.
  const tomek = await operator('Tomek', 'reports');
  const last = tomek.locator('.reported').last();
  await last.getByText('Steht auch anderswo').waitFor();
  await last.getByRole('button', { name: 'Inhalt löschen & Meldungen erledigen' }).click();
  await tomek.locator('dialog').getByText('Verfasser: Jonas').waitFor();
  await button(tomek, 'Inhalt für alle löschen').click();
  for (const page of [tomek, ada]) await page.getByText('Keine passenden Meldungen.').waitFor();

  const mira = await operator('Mira', 'users');
  await mira.fill('.filters input', '@jonas');
  await mira.press('.filters input', 'Enter');
  await mira.getByRole('row', { name: 'Jonas' }).getByRole('button', { name: 'Verwalten' }).click();
  await button(mira, 'Zugang sperren').click();
  await mira.fill('dialog [name=reason]', 'Werbung für ein Schneeballsystem');
  await button(mira, 'Sperren').click();
  await mira.locator('dialog').getByText('Werbung für ein Schneeballsystem · bis').waitFor();

  const own = await person();
  await own.goto(`${ORIGIN}/konto.html`);
  await own.click('#account-appeal');
  await own.fill('#appeal-account', jonas.email);
  await own.fill('#appeal-password', jonas.password);
  await own.fill('#appeal-body', 'Ich wusste nicht, dass das verboten ist.');
  await button(own, 'Einspruch einreichen').click();
  await own.getByText('Zugang gesperrt: Werbung für ein Schneeballsystem').waitFor();

  await button(mira, 'Schließen').click();
  await mira.evaluate(() => (location.hash = 'appeals'));
  await mira.getByRole('row', { name: 'Jonas' }).getByRole('button', { name: 'Bearbeiten' }).click();
  await mira.locator('dialog').getByText('Werbung für ein Schneeballsystem · bis').waitFor();
  await mira.fill('dialog [name=response]', 'Ab jetzt weißt du es.');
  await mira.selectOption('dialog [name=status]', 'resolved');
  await button(mira, 'Sperre aufheben').click();
  await button(mira, 'Sperre aufheben').click();
  await button(mira, 'Sperre aufgehoben').waitFor();
  await button(mira, 'Antwort speichern').click();
  await mira.waitForSelector('dialog', { state: 'detached' });

  await mira.evaluate(() => (location.hash = 'activity'));
  await mira.getByLabel('Protokoll durchsuchen').fill('@jonas');
  await button(mira, 'Filtern').click();
  await mira.getByText('Seite 1 · 5 Einträge').waitFor();
  const steps = await mira.locator('tbody tr').evaluateAll((rows) =>
    rows.map((row) => {
      const [, who, what, target] = [...row.querySelectorAll('td')].map((cell) => cell.textContent ?? '');
      return [who?.split(' · ')[0], what, target?.split(' · ').slice(0, 2).join(' · ')]
        .join(' | ')
        .replaceAll(/\s+/g, ' ');
    }),
  );
  assert.deepEqual(steps, [
    'Mira | admin-appeal-update | Einspruch · Jonas',
    'Mira | admin-restrict | Konto · Jonas',
    'Mira | admin-restrict | Konto · Jonas',
    `Tomek | admin-content-report-delete | Meldung · ${TITLE}`,
    `Ada | admin-content-report-update | Meldung · ${TITLE}`,
  ]);
});
