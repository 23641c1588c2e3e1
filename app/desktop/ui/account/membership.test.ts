// The membership's dialogues and an institution, in a real page with the test in the place of the server.
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible, picture } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { Institution, Representative as Member } from '../../../shared/membership/institutions.ts';

const mira = { id: 'a'.repeat(32), username: 'mira.w', email: 'mira.wolff@elbpost.example' };
const speaker = { ...mira, accountType: 'organization' };
const PAY = 'https://checkout.stripe.com/pay?id=1';
const stripe = { id: 'stripe', name: 'Stripe', enabled: true, configured: true, ready: true };
const invoice = { id: 'i1', number: 'TVR-1/7', grossCents: 138, currency: 'EUR', created: 1_785_000_000 };
const library: Institution = {
  id: 'b'.repeat(32),
  name: 'Förderverein Fährhaus und Uferweg Pirna',
  kind: 'nonprofit',
  employees: 4,
  color: 'cyan',
  public: { verificationLabel: 'Selbstauskunft' },
  membershipStatus: 'active',
  canManage: true,
  members: [
    { id: mira.id, username: 'mira.w', role: 'owner', status: 'active' },
    { id: 'c'.repeat(32), username: 'tomek', role: 'representative', status: 'active' },
    { id: 'd'.repeat(32), username: 'nora.lindqvist', role: 'representative', status: 'invited' },
  ],
  memberOffset: 0,
  membersMore: false,
  billing: { note: 'Kostenloser Pilotbetrieb: bis zu zehn Vertreter, ohne Zahlung und ohne Abonnement.' },
};

let alone: AlonePage;
let replies: Record<string, unknown>;
before(async () => {
  alone = await openPage(someState({ account: mira as AppState['account'] }));
});
after(() => alone.close());
beforeEach(async () => {
  for (const _ of 'abc') await alone.page.keyboard.press('Escape');
  replies = {
    'membership-status': { ok: true, membership: { ready: true }, providers: [stripe], invoices: [] },
    'organization-get': { ok: true, accountType: 'organization', items: [library] },
  };
  Object.assign(alone.answers, {
    'manage-account': ({ action }: { action: string }) => replies[action] ?? { ok: true },
    'saved-login': () => ({ ok: true, available: true, saved: true, email: mira.email }),
    'open-payment-page': () => ({ ok: true }),
  });
  await alone.push(someState({ account: mira as AppState['account'] }));
  alone.asked.length = 0;
});

const requestsOf = (action: string) =>
  alone.asked.filter(([, value]) => (value as { action?: string } | undefined)?.action === action);
const opened = () => alone.asked.filter(([name]) => name === 'open-payment-page').map(([, address]) => address);
const button = (name: string | RegExp) => alone.page.getByRole('button', { name });
const seeDialog = (text: string) => alone.page.locator('dialog header', { hasText: text }).waitFor();

async function openMembership(): Promise<void> {
  await alone.page.evaluate(() =>
    (globalThis as unknown as { TivoraMembership: { open(): unknown } }).TivoraMembership.open(),
  );
  await seeDialog('Zuletzt geprüft');
}

test('nothing is ordered without the tick, and no address opens that the provider doesn’t have', async () => {
  const { page } = alone;
  const termsUrl = 'https://tivora.example/agb.html';
  replies['membership-status'] = { ...(replies['membership-status'] as object), termsUrl };
  await openMembership();
  assert.match(await page.locator('.membership-dialog .price').innerText(), /1,38\s€ \/ Monat/);
  assert.equal(await page.innerText(':focus'), 'Verifizierte Mitgliedschaft');
  await picture(page, 'membership', ['wide', 'medium', 'narrow']);
  await accessible(page, '.membership-dialog');
  await page.setViewportSize({ width: 1440, height: 900 });

  const order = async (reply: object, error: string) => {
    replies['membership-checkout'] = { ok: true, ...reply };
    await button('Mit Stripe · 1,38 € / Monat').click();
    await button('Weiter zur sicheren Zahlung').click();
    await seeDialog('Bitte bestätige zunächst');
    await page.getByRole('checkbox').check();
    await button('Weiter zur sicheren Zahlung').click();
    await seeDialog(error);
  };
  const outside = 'Der Zahlungsanbieter hat keine zulässige geschützte Zieladresse geliefert.';
  await order({ url: 'https://checkout.stripe.com.evil.example/' }, outside);
  await order({ url: PAY, verified: true }, 'Eine Weiterleitung bestätigt keine Mitgliedschaft.');
  assert.deepEqual(opened(), []);
  await order({ url: PAY }, 'Der Anbieter wurde geöffnet.');
  assert.deepEqual(
    [opened(), requestsOf('membership-checkout').length, requestsOf('membership-status').length],
    [[PAY], 3, 1],
  );

  // A window of the app can't open another one: the main process has to open the terms.
  await button('Mit Stripe · 1,38 € / Monat').click();
  await page.getByText('Vertragsbedingungen lesen').click();
  await until(() => alone.asked.some(([name, address]) => name === 'open-share-service' && address === termsUrl));
});

test('what is paid can be looked at and cancelled, and another account sees none of it', async () => {
  const { page } = alone;
  const subscription = { id: 's1', status: 'active', paidUntil: 1_787_000_000 };
  const membership = { identity: { status: 'verified' }, subscription, verified: true, ready: false };
  replies['membership-status'] = { ok: true, membership, providers: [stripe], invoices: [invoice] };
  replies['membership-invoice'] = {
    ok: true,
    invoice: {
      ...invoice,
      mode: 'test',
      vat_bps: 750,
      seller: { name: '<b>Tivora</b>', postal: '01796' },
      customer: {},
    },
  };
  await openMembership();
  assert.equal(await button(/^Mit Stripe/).count(), 0);
  await page.locator('.membership-dialog summary').click();
  await picture(page, 'membership-paid');
  await button('Beleg öffnen').click();
  const saved = page.waitForEvent('download');
  await button(/^Beleg speichern/).click();
  const file = await saved;
  assert.equal(file.suggestedFilename(), 'Tivora-TVR-1_7.html');
  const document = await (await file.createReadStream()).toArray();
  const text = Buffer.concat(document).toString();
  assert.ok(text.includes('&lt;b&gt;Tivora&lt;/b&gt;') && text.includes('Steuer (7,5 %)'));
  await picture(page, 'invoice');
  await page.keyboard.press('Escape');

  await button('Mitgliedschaft zum Laufzeitende kündigen').click();
  replies['membership-cancel'] = { ok: false, error: 'Gerade nicht.' };
  await button('Zum Laufzeitende kündigen').last().click();
  await seeDialog('Gerade nicht.');
  assert.equal(requestsOf('membership-cancel').length, 1);
  await alone.push(someState({ account: { ...mira, id: 'e'.repeat(32) } as AppState['account'] }));
  await until(async () => (await page.locator('dialog[open]').count()) === 0);
});

test('an invoice’s address stays as another device has changed it, and so does the one for mails', async () => {
  const { page } = alone;
  const customer = {
    name: 'Mira Weiss',
    address: 'Uferweg 3',
    postal: '01796',
    city: 'Pirna',
    country: 'DE',
    email: mira.email,
  };
  const moved = { ...customer, address: 'Hauptstraße 7', postal: '01829', city: 'Wehlen' };
  const store = (stored: object) =>
    (replies['membership-status'] = { ok: true, membership: { ready: true }, customer: stored, invoices: [] });
  store(customer);
  await openMembership();
  await button('Rechnungsdaten bearbeiten').click();
  await page.getByLabel('E-Mail für Rechnungen').fill('buero@post.example');
  store(moved);
  await button('Rechnungsdaten speichern').click();
  await until(() => requestsOf('billing-customer-save').length === 1);
  const saved = () => {
    const [, sent] = requestsOf('billing-customer-save').at(-1) as unknown as [string, { customer: object }];
    return sent.customer;
  };
  assert.deepEqual(saved(), { ...moved, email: 'buero@post.example' });

  await button('Rechnungsdaten speichern').waitFor({ state: 'detached' });
  await button('Rechnungsdaten bearbeiten').click();
  await page.getByLabel('Straße und Hausnummer').fill('Hauptstraße 7a');
  store(customer);
  await button('Rechnungsdaten speichern').click();
  await seeDialog('inzwischen woanders geändert');
  await button('Rechnungsdaten speichern').click();
  await until(() => requestsOf('billing-customer-save').length === 2);
  assert.deepEqual(saved(), { ...moved, address: 'Hauptstraße 7a' });
});

test('what rests can only be cancelled, and nobody accepts terms that aren’t there', async () => {
  const { page } = alone;
  await openMembership();
  await button(/^Mit Stripe/).click();
  await page.getByText('Ich bestelle die Mitgliedschaft für 1,38').waitFor();
  await picture(page, 'membership-order');
  for (const _ of 'ab') await page.keyboard.press('Escape');

  const subscription = { id: 's1', status: 'paused', paidUntil: 1_787_000_000 };
  const membership = { identity: { status: 'verified' }, subscription, ready: false };
  replies['membership-status'] = { ok: true, membership, providers: [stripe], invoices: [invoice] };
  await openMembership();
  await page.getByText('Ruht · es wird nichts abgebucht').waitFor();
  assert.equal(await button(/^Mit Stripe/).count(), 0);
  await picture(page, 'membership-paused', ['wide', 'medium']);
  await button('Mitgliedschaft kündigen').click();
  await picture(page, 'membership-paused-cancel');
  await button('Sofort kündigen').click();
  await until(() => requestsOf('membership-cancel').length === 1);
});

test('what is opened on a dead line comes by itself once that is back', async () => {
  const { page } = alone;
  const dead = { ok: false, error: 'Keine Verbindung.', status: 504 };
  const comesBack = async (place: string, answers: Record<string, unknown>) => {
    await page.locator(place).getByText(dead.error).waitFor();
    Object.assign(replies, answers);
  };
  const { 'organization-get': institutions } = replies;
  const membership = { subscription: { id: 's1', status: 'active' } };
  Object.assign(replies, { 'membership-status': dead, 'membership-invoice': dead, 'organization-get': dead });
  const opened = openMembership();
  await comesBack('.membership-dialog', { 'membership-status': { ok: true, membership, invoices: [invoice] } });
  await opened;
  await page.locator('.membership-dialog summary').click();
  await button('Beleg öffnen').click();
  await comesBack('.invoice-dialog', { 'membership-invoice': { ok: true, invoice } });
  await button(/^Beleg speichern/).waitFor();
  for (const _ of 'ab') await page.keyboard.press('Escape');

  await alone.push(someState({ account: speaker as AppState['account'] }));
  await page.click('#account-open');
  await comesBack('.institution', { 'organization-get': institutions });
  await page.locator('.institution h4').waitFor();
});

test('an institution is saved only when it says so, and each tick is given anew', async () => {
  const { page } = alone;
  await alone.push(someState({ account: speaker as AppState['account'] }));
  await page.click('#account-open');
  await page.locator('.institution h4').waitFor();
  await page.evaluate(() => document.documentElement.setAttribute('data-theme', 'dark'));
  await picture(page, 'institution', ['wide', 'narrow']);
  await accessible(page, '#account-dialog');
  await page.setViewportSize({ width: 1440, height: 900 });
  await page.getByText('Stammdaten und weitere Vertreter verwalten').click();
  await picture(page, 'institution-open');
  const status = (text: string) => page.locator('.institution [role=status], .institution .status', { hasText: text });

  await button('Institutionsangaben speichern').click();
  await page.getByRole('checkbox').check();
  const field = page.getByLabel('Öffentlicher Name der Institution');
  await field.fill('Uferweg neu');
  replies['organization-save'] = { ok: false, error: 'Gerade nicht.' };
  await button('Institutionsangaben speichern').click();
  await status('Gerade nicht.').waitFor();
  assert.equal(requestsOf('organization-save').length, 1, 'without the tick nothing is sent');
  replies['organization-save'] = { ok: true };
  // The refused name was stored all the same, and now its author takes it back. Another device has changed the colour.
  await field.fill(library.name);
  const stored = { ...library, name: 'Uferweg neu', color: 'rose' };
  replies['organization-get'] = { ok: true, accountType: 'organization', items: [stored] };
  await button('Institutionsangaben speichern').dblclick();
  await status('Gespeichert.').waitFor();
  const [, entry] = requestsOf('organization-save').at(-1) as unknown as [string, { organization: object }];
  const { name, kind, employees } = library;
  assert.deepEqual(entry.organization, { name, kind, employees, color: 'rose', authorized: true });
  assert.equal(requestsOf('organization-save').length, 2);
  assert.equal(await page.getByRole('checkbox').isChecked(), false);
  assert.equal(await button(/^Vertretungsrecht entfernen/).count(), 2, 'nobody removes who manages it');

  // Somebody is invited while the new name stands there, not saved yet.
  await field.fill('Uferweg Pirna');
  const invited = page.getByLabel('Registrierten persönlichen Benutzernamen einladen');
  await invited.fill('jonas');
  const loads = requestsOf('organization-get').length;
  let answer = (_: object) => {};
  replies['organization-invite'] = new Promise((done) => (answer = done));
  await page.keyboard.press('Enter');
  // While the invitation is on its way, the field takes no next name: the answer would empty it.
  await until(() => requestsOf('organization-invite').length === 1);
  await page.keyboard.type('nora');
  assert.equal(await invited.inputValue(), 'jonas');
  answer({ ok: true });
  await until(() => requestsOf('organization-get').length > loads);
  await status('Gespeichert.').waitFor();
  assert.equal(await field.inputValue(), 'Uferweg Pirna');

  // The next person comes up under the pointer of somebody who presses again.
  const [owner, , nora] = library.members as [Member, Member, Member];
  const after = { ...library, members: [owner, nora] };
  replies['organization-get'] = { ok: true, accountType: 'organization', items: [after] };
  const removal = button(/^Vertretungsrecht entfernen/);
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 60_000);
  await removal.first().click();
  await until(async () => (await removal.count()) === 1);
  await status('Gespeichert.').waitFor();
  for (const clickCount of [1, 2]) {
    await page.mouse.down({ clickCount });
    await page.mouse.up({ clickCount });
  }
  assert.deepEqual([await removal.count(), requestsOf('organization-remove').length], [1, 1]);
  await page.clock.resume();
  await removal.click();
  await until(() => requestsOf('organization-remove').length === 2);

  const subscription = { id: 's1', status: 'active', cancelAtPeriodEnd: true, paidUntil: 1_787_000_000 };
  replies['membership-status'] = { ok: true, membership: { subscription } };
  await button(/^Unternehmenstarif, Rechnungen/).click();
  await page.getByText('Gekündigt · bezahlter Zeitraum bleibt aktiv').waitFor();
});

test('a name carries its badges, and membership only as long as the server confirms it', async () => {
  const { page } = alone;
  const user = 'f'.repeat(32);
  const organization = {
    name: 'Verlag',
    color: '#633783',
    verified: false,
    label: 'Vertretung',
    verificationLabel: '',
  };
  const line = { accountId: user, name: 'Paula', organization, verifiedMembership: { verified: true } };
  let confirmed: object = { verifiedMembership: { verified: true } };
  alone.answers['layer-request'] = ({ action }: { action: string }) => {
    const record = { id: user, username: 'paula', displayName: 'Paula', avatar: '', ...confirmed };
    return { ok: true, items: action === 'avatars' ? [record] : [], more: false };
  };
  await page.evaluate((message) => {
    const { TivoraProfiles } = globalThis as unknown as { TivoraProfiles: { messageName(line: object): Node } };
    document.getElementById('named')?.remove();
    const place = document.createElement('p');
    place.id = 'named';
    place.append(TivoraProfiles.messageName(message));
    document.body.append(place);
  }, line);
  const badges = async () => (await page.locator('#named .marks').textContent())?.replace(/\s+/g, ' ').trim();
  assert.equal(await badges(), '✓ VerifiziertVerlag · Selbstauskunft');
  confirmed = {};
  const renew = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await until(async () => {
    await renew();
    return (await badges()) === 'Verlag · Selbstauskunft';
  });
});
