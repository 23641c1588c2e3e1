// Two people on the account page: one registers for an institution and invites the other.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { startProductServer } from '../product-server/server.ts';
import { askAs, layAccount, mailedCode } from './accounts.ts';
import { webPages } from './built-pages.ts';
import { openOwnBrowser } from './own-browser.ts';
import { accessible } from './pictures.ts';
import { temporary } from './temporary.ts';

test('somebody registers for an institution, with a proposed address, and invites a second account', async (t) => {
  const queries: string[] = [];
  const server = await startProductServer({
    dataDir: temporary(),
    roles: ['Jonas=owner'],
    pages: await webPages(),
    addresses: {
      async suggest({ query }) {
        queries.push(query);
        return { suggestions: [{ id: 'ufer', label: 'Uferweg, Pirna' }] };
      },
      details: async () => ({ address: { street: 'Uferweg', postalCode: '', city: 'Pirna', country: 'DE' } }),
    },
  });
  t.after(server.close);
  const owner = await layAccount(server, 'Jonas');
  const proposals = { enabled: true, key: 'secret', monthlyLimit: 100 };
  assert.equal((await askAs(server, owner.id)('admin-address-save', proposals)).status, 200);
  const { person } = await openOwnBrowser(t, server);
  const visit = async (mode: string) => {
    const page = await person();
    await page.goto(`https://tivora.example/konto.html?mode=${mode}`);
    return page;
  };
  const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

  const mira = await visit('register');
  const email = 'mira@post.example';
  await mira.getByLabel('So nutzt du Tivora').selectOption('organization');
  await mira.getByLabel('Öffentlicher Name der Institution').fill('Förderverein Fährhaus');
  await mira.getByRole('checkbox', { name: /^Ich bin berechtigt/ }).check();
  for (const [field, text] of Object.entries({
    'account-username': 'Mira',
    'account-email': email,
    'account-password': 'Mira mag Tee',
    'account-confirm-password': 'Mira mag Tee',
    'account-reg-birthDate': '1990-05-23',
    'account-reg-firstName': 'Mira',
    'account-reg-lastName': 'Wolff',
    'account-reg-postalCode': '01796',
  })) {
    await mira.fill(`#${field}`, text);
  }
  const street = mira.locator('#account-reg-street');
  const agree = mira.getByRole('checkbox', { name: /^Google-Adressvorschläge/ });
  const proposal = mira.getByRole('button', { name: 'Uferweg, Pirna' });
  await street.fill('Ufer');
  await agree.check();
  await street.fill(' Ufe ');
  await proposal.waitFor();
  await agree.uncheck();
  assert.equal(await proposal.count(), 0);
  await agree.check();
  await street.fill('Uferw');
  await proposal.click();
  await mira.locator('#account-reg-houseNumber:focus').waitFor();
  const filled = ['street', 'postalCode', 'city', 'country'].map((name) => mira.inputValue(`#account-reg-${name}`));
  assert.deepEqual(await Promise.all(filled), ['Uferweg', '01796', 'Pirna', 'Deutschland']);
  await accessible(mira);
  await mira.keyboard.press('Enter');
  await mira.waitForSelector('#account-code:focus');
  // A phone may load the page anew by itself while she looks into her mail.
  await mira.reload();
  await mira.waitForSelector('#account-code:focus');
  assert.equal(await mira.inputValue('#account-email'), email);
  await mira.keyboard.type(await mailedCode(server, email));

  await mira.getByText('Förderverein Fährhaus').waitFor();
  assert.deepEqual(queries, ['Ufe', 'Uferw'], 'nothing without the tick, and nothing for what was chosen');
  await press(mira, 'Institution verwalten');
  await mira.getByText('Stammdaten und weitere Vertreter verwalten').click();
  const representative = mira.getByLabel('Registrierten persönlichen Benutzernamen einladen');
  await representative.press('Enter');
  const missing = await representative.evaluate((field) => (field as HTMLInputElement).validationMessage);
  assert.equal(
    missing,
    'Bitte ausfüllen: Registrierten persönlichen Benutzernamen einladen',
    'whatever the browser speaks',
  );
  await representative.fill('jonas');
  await mira.keyboard.press('Enter');
  await mira.getByText('Jonas · Eingeladen').waitFor();

  const jonas = await visit('login');
  await jonas.click('#account-method-password');
  await jonas.fill('#account-email', 'jonas@post.example');
  await jonas.fill('#account-password', 'Jonas mag Tee');
  await jonas.keyboard.press('Enter');
  await jonas.getByText('Einladung wartet auf deine Bestätigung').waitFor();
  await press(jonas, 'Institution verwalten');
  // Somebody who was invited may have one of their own in mind.
  await jonas.getByRole('button', { name: 'Institutionszugang erstellen' }).waitFor();
  await press(jonas, 'Einladung als berechtigter Vertreter annehmen');
  await jonas.getByText('Gespeichert.').waitFor();
  const { id } = server.accounts.byEmail('jonas@post.example') ?? assert.fail();
  assert.equal(server.membership.badges.of(id).organization?.name, 'Förderverein Fährhaus');
});
