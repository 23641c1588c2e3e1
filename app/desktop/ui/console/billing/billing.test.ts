// The pages about money and institutions, behind a false server.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isDeepStrictEqual } from 'node:util';
import { type AloneConsole, type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import type { BillingOverview, MembershipContract } from '../../../../shared/console/billing-actions.ts';
import type { OrganizationDirectory } from '../../../../shared/console/organizations-actions.ts';

const AT = 1_787_400_450;
const id = (letter: string) => letter.repeat(32);
const payer = { provider: 'stripe', mode: 'test', currency: 'EUR' } as const;
const contract = (letter: string, username: string, more: Partial<MembershipContract> = {}): MembershipContract => ({
  ...payer,
  id: id(letter),
  user: id('1'),
  username,
  monthly: 138,
  status: 'active',
  paidUntil: AT + 1e6,
  ...more,
});

const OVERVIEW: BillingOverview = {
  at: AT,
  counts: { paidPrivate: 38, verifiedPrivate: 36, pendingIdentity: 2, paidCents: 743_532, refundCents: 414 },
  readiness: {
    ready: false,
    blockers: ['Testbetrieb: Es fließt kein Geld.', { message: 'Die Steuerbehandlung ist noch nicht geprüft.' }],
  },
  ready: true,
  identities: [
    { user: id('1'), username: 'paula_s', status: 'requested', reference: 'Videogespräch 21.08.', updated: AT },
    { user: id('2'), username: 'lars.fähre', status: 'requires_input', provider: 'Stripe', updated: AT },
    { user: id('3'), username: 'aylin.demir', status: 'verified', provider: 'Stripe', updated: AT },
    { user: id('4'), username: 'werbung4711', status: 'rejected', updated: AT },
  ],
  subscriptions: [
    contract('a', 'renate.k'),
    contract('b', 'tomek', { cancel_end: '1', user: id('2'), charged: AT + 1 }),
    contract('c', 'mira.w', { organization: id('9'), organizationName: 'Gartenblatt Verlag', monthly: 200_000 }),
  ],
  orders: [
    {
      ...payer,
      id: id('d'),
      user: id('1'),
      username: 'paula_s',
      amount: 138,
      status: 'pending',
      created: AT,
      remote: 'cs_test_1',
    },
    {
      ...payer,
      id: id('e'),
      user: id('1'),
      username: 'renate.k',
      grossCents: 0,
      amount: 5,
      status: 'paid',
      created: AT,
    },
  ],
  invoices: [
    {
      id: id('f'),
      number: 'TVR-TEST-000418',
      kind: 'invoice',
      username: 'renate.k',
      netCents: 116,
      taxCents: 22,
      grossCents: 138,
      created: AT,
      ledger: id('7'),
    },
    {
      id: id('0'),
      number: 'TVR-TEST-000417',
      kind: 'credit',
      username: 'tomek',
      netCents: -116,
      taxCents: -22,
      grossCents: -138,
      created: AT,
    },
    {
      id: id('8'),
      number: 'TVR-TEST-000416',
      kind: 'invoice',
      organization: 'Gartenblatt Verlag',
      netCents: 168_067,
      taxCents: 31_933,
      grossCents: 200_000,
      currency: 'CHF',
      created: AT,
    },
  ],
  settings: { revision: 4, privateEnabled: true, allowedCountries: ['DE'], companyMaxSeats: 10 },
  organizations: [
    { name: 'Gartenblatt Verlag', paidMonthlyCents: 200_000, seatLimit: 2, representatives: 2 },
    { name: 'Wegewarte' },
  ],
  providers: [
    {
      id: 'stripe',
      name: 'Stripe',
      enabled: true,
      configured: true,
      mode: 'test',
      fingerprint: '9f4c21aa',
      methods: ['Testzahlung ohne Geld'],
      activeRevision: 3,
      modes: { test: { enabled: true, configured: true, revision: 3 } },
    },
    {
      id: 'paypal',
      name: 'PayPal',
      enabled: false,
      configured: true,
      mode: 'test',
      blockers: [{ message: 'Webhook-ID fehlt.' }],
    },
  ],
  supportPayments: { revision: 2, links: { Stripe: 'https://buy.example/tivora' } },
  reconciliation: {
    rows: [
      {
        provider: 'stripe',
        mode: 'test',
        remote: 'pi_test1',
        observed: AT,
        value: {
          type: 'PAYOUT',
          amountCents: 138,
          feeCents: 0,
          providerNetCents: 138,
          status: 'succeeded',
          providerCreated: AT,
        },
      },
    ],
  },
  attention: [
    {
      ...payer,
      kind: 'payment-dispute',
      message: 'TVR-TEST-000418 wurde bestritten.',
      reference: 'dp_1a',
      created: AT,
      status: 'open',
    },
    { ...payer, kind: 'payment-dispute', message: 'Anders benannt.', reference: 'dp_1-a', created: AT, status: 'open' },
  ],
  cancellations: [
    {
      id: 'K-000001',
      name: 'Tomek',
      user: id('2'),
      email: 'tomek@post.example',
      reference: 'TVR-TEST-000418',
      created: AT,
    },
  ],
  moreCancellations: 602,
  refundRequests: [{ id: id('6'), ledger: id('7'), status: 'succeeded', updated: AT }],
  mailOutbox: [{ request: 'K-000001', state: 'failed', attempts: 1, updated: AT }],
};

const openAt = (page: ConsoleContent['page'], more: Partial<ConsoleContent> = {}) =>
  openConsole({ page, ...more, answers: { 'admin-billing': { ...OVERVIEW }, ...more.answers } });
const press = ({ page }: AloneConsole, name: string) => page.getByRole('button', { name, exact: true }).first().click();
const sent = ({ asked }: AloneConsole, action: string) => until(() => asked.findLast(([name]) => name === action)?.[1]);

test('members and their contracts', async (t) => {
  const console = await openAt('memberships');
  t.after(console.close);
  const { page } = console;
  await page.getByText('Mitgliedschaftsverträge · 2').click();
  await inspect(console, 'memberships');
  await press(console, 'Nachweis prüfen');
  await page.getByLabel('Nachweisreferenz').fill(' Termin 22.08. ');
  await press(console, 'Prüfergebnis speichern');
  assert.deepEqual(await sent(console, 'admin-billing-identity'), {
    user: id('1'),
    status: 'rejected',
    reference: ' Termin 22.08. ',
    reason: '',
    seen: 'requested',
  });
});

test('documents, refunds, the bookkeeper’s file, and what a cancellation needs', async (t) => {
  let more = true;
  const console = await openAt('accounting', {
    answers: {
      'admin-billing-export': { content: '\uFEFF"a"\r\n', filename: 'Buchungen März.csv' },
      'admin-billing-reconcile': () => ({ fetched: 100, hasMore: more }),
      'admin-billing-refund': { message: 'Die Erstattung ist bestätigt.' },
      'admin-billing-cancel-subscription': () => {
        console.answers['admin-billing'] = {
          ...OVERVIEW,
          // Somebody has become a member meanwhile, and stands before the contract.
          subscriptions: [contract('f', 'lars'), contract('a', 'renate.k', { cancelAtPeriodEnd: true })],
        };
        return {};
      },
    },
  });
  t.after(console.close);
  const { page, asked } = console;
  const count = (action: string) => asked.filter(([name]) => name === action).length;
  // Each button stands there only once, or waiting for it fails.
  await page.getByRole('button', { name: 'Erstattung prüfen' }).waitFor();
  await page.getByRole('button', { name: 'Konfliktabschluss beim Anbieter prüfen' }).waitFor();
  await page.getByText('Buchungsdaten exportieren').click();
  await page.fill('#billing-export-from', '2026-08-10');
  await page.fill('#billing-export-to', '2026-08-09');
  await press(console, 'CSV für Buchhaltung erstellen');
  await page.getByText('Das Enddatum muss nach dem Anfang liegen.').waitFor();
  // An incomplete day has no value, and without one the file would go on until today; the year 26 is long ago.
  await page.press('#billing-export-to', 'Backspace');
  await press(console, 'CSV für Buchhaltung erstellen');
  await page.getByText('Bitte prüfen: Bis (einschließlich)').waitFor();
  await page.fill('#billing-export-to', '2026-08-10');
  await page.fill('#billing-export-from', '0026-08-10');
  await press(console, 'CSV für Buchhaltung erstellen');
  await page.getByText('Bitte prüfen: Von (einschließlich)').waitFor();
  assert.equal(count('admin-billing-export'), 0);
  await page.fill('#billing-export-from', '2026-08-10');
  await press(console, 'CSV für Buchhaltung erstellen');
  const link = page.getByRole('link', { name: 'CSV herunterladen' });
  assert.equal(await link.getAttribute('download'), 'Buchungen_M_rz.csv');

  // What the comparison found stays, before the line of the load that follows.
  await press(console, 'Stripe jetzt abgleichen');
  await page
    .getByText(/^Anbieterabgleich: 100 Datensätze bestätigt · weitere Seiten .* Zuletzt aktualisiert/)
    .waitFor();
  await link.waitFor();
  more = false;
  await inspect(console, 'accounting');

  await press(console, 'Erstattung prüfen');
  await press(console, 'Erstattung verbindlich anfordern');
  assert.equal(count('admin-billing-refund'), 0, 'without a reason and the tick');
  await page.getByLabel('Begründung für die Rückzahlung').fill('Versehen');
  await page.getByRole('checkbox', { name: /^Ich habe den Beleg/ }).check();
  await press(console, 'Erstattung verbindlich anfordern');
  await page.getByText('Die Erstattung ist bestätigt.').waitFor();
  await press(console, 'Schließen & aktualisieren');
  assert.deepEqual(await sent(console, 'admin-billing-refund'), { ledger: id('7'), reason: 'Versehen' });

  await press(console, 'Vorgang prüfen & Vertrag zuordnen');
  const end = page.getByRole('button', { name: 'Ausgewählten Vertrag beim Anbieter kündigen' });
  const done = page.getByRole('button', { name: 'Nach bestätigter Beendigung als erledigt markieren' });
  const able = async (wanted: string) =>
    until(async () => `${await end.isEnabled()} ${await done.isEnabled()}` === wanted);
  await able('false false');
  // The member has ended the contract himself, a month after he wrote.
  const warning = page.getByText('Nach dem Eingang der Kündigung wurde weiter abgebucht');
  await warning.waitFor();
  const chosen = page.getByLabel('Mitgliedschaftsvertrag zuordnen');
  // The member's own contracts come first, so that nobody ends a neighbour's by mistake.
  assert.match((await chosen.locator('option').nth(1).textContent()) ?? '', /^tomek/);
  await chosen.selectOption(id('a'));
  await able('true false');
  await warning.waitFor({ state: 'detached' });
  await end.click();
  await page.getByRole('checkbox', { name: /^Ich habe Konto/ }).check();
  await press(console, 'Verlängerung verbindlich beenden');
  await page.getByRole('button', { name: 'Vertragsstand übernehmen' }).waitFor();
  await page.keyboard.press('Escape');
  await able('false true');
  assert.equal(await chosen.inputValue(), id('a'));
  // Another operator has changed the same request meanwhile.
  console.answers['admin-billing-cancellation'] = { ok: false, status: 409, error: 'Inzwischen geändert.' };
  await done.click();
  const reload = page.locator('dialog').getByRole('button', { name: 'Aktuellen Stand laden' });
  await reload.click();
  await reload.waitFor({ state: 'detached' });
  console.answers['admin-billing-cancellation'] = {};
  await done.click();
  assert.deepEqual(
    [await sent(console, 'admin-billing-cancel-subscription'), await sent(console, 'admin-billing-cancellation')],
    [
      { subscriptionId: id('a'), requestId: 'K-000001' },
      { id: 'K-000001', status: 'completed', subscriptionId: id('a'), seen: 'open' },
    ],
  );

  // The member goes on paying: that is said before the request is closed without a contract, or with another one.
  const again = [contract('8', 'tomek', { user: id('2') }), ...(OVERVIEW.subscriptions ?? [])];
  console.answers['admin-billing'] = { ...OVERVIEW, subscriptions: again };
  await press(console, 'Alles aktualisieren');
  await press(console, 'Vorgang prüfen & Vertrag zuordnen');
  const goesOn = page.getByText('tomek hat einen Vertrag, der noch nicht gekündigt ist.');
  await goesOn.waitFor();
  await chosen.selectOption(id('8'));
  await goesOn.waitFor({ state: 'detached' });
  await chosen.selectOption(id('b'));
  await goesOn.waitFor();
  await chosen.selectOption('');
  await press(console, 'Ohne Vertrag abschließen');
  const without = { id: 'K-000001', status: 'completed', seen: 'open', withoutContract: true };
  await until(async () => isDeepStrictEqual(await sent(console, 'admin-billing-cancellation'), without));
});

test('keys go one way, links begin with https, and settings are sent as they were typed', async (t) => {
  const refused = { ok: false, status: 409, error: 'Inzwischen hat jemand anderes hier etwas geändert.' };
  const console = await openAt('payments', { answers: { 'admin-billing-provider': refused } });
  t.after(console.close);
  const { page } = console;
  await inspect(console, 'payments');
  await press(console, 'Zugang & Betriebsart verwalten');
  const key = page.getByLabel('Geheimer API-Schlüssel');
  await key.fill(' sk_test_1 ');
  await press(console, 'Zugang sicher speichern');
  await page.getByText(/Kein automatisches Überschreiben/).waitFor();
  assert.deepEqual(await sent(console, 'admin-billing-provider'), {
    provider: 'stripe',
    revision: 3,
    activeRevision: 3,
    mode: 'test',
    enabled: true,
    credentials: { secretKey: 'sk_test_1' },
  });
  assert.equal(await key.inputValue(), '');
  await key.fill('sk_live_2');
  await page.getByLabel('Betriebsart').selectOption('live');
  assert.deepEqual([await key.inputValue(), await page.getByLabel('Anbieter aktivieren').isChecked()], ['', false]);
  const asked = console.asked.length;
  await press(console, 'Zugang sicher speichern');
  await page.getByText('Bitte den aktuellen Stand laden, bevor du die Betriebsart wechselst.').first().waitFor();
  assert.ok(!console.asked.slice(asked).some(([name]) => name === 'admin-billing-provider'));
  await page.keyboard.press('Escape');

  const linked = { supportPayments: { revision: 3, links: { Stripe: '', PayPal: 'https://p.example' } } };
  console.answers['admin-billing-provider'] = linked;
  // The page loads anew meanwhile, and that answer is older than the links. It may also load by itself, at any time.
  const old = Promise.withResolvers<object>();
  const grown = { ...OVERVIEW, counts: { ...OVERVIEW.counts, paidPrivate: 4710 } };
  const isAsked = new Promise<void>((asks) => {
    console.answers['admin-billing'] = () => {
      console.answers['admin-billing'] = { ...grown, ...linked };
      asks();
      return old.promise;
    };
  });
  await press(console, 'Alles aktualisieren');
  await isAsked;
  await press(console, 'Beitragslinks bearbeiten');
  await page.getByLabel('PayPal-Beitragslink').fill('javascript:alert(1)');
  await press(console, 'Beitragslinks speichern');
  await page.getByText(/eine Adresse, die mit https/).waitFor();
  await page.getByLabel('PayPal-Beitragslink').fill('https://p.example');
  await press(console, 'Beitragslinks speichern');
  const link = page.locator('tr', { hasText: 'PayPal' }).getByText('Link hinterlegt');
  await link.waitFor();
  old.resolve(grown);
  await page.getByText('4710').waitFor();
  await link.waitFor();

  // Somebody else was faster: their settings are loaded, and what was chosen here is set in them again.
  const edit = () => press(console, 'Tarif, Rechnungssteller & Freigaben einstellen');
  await edit();
  await page.getByLabel('Höchstens enthaltene Vertreter').fill('8');
  console.answers['admin-billing-settings'] = refused;
  const counts = { ...OVERVIEW.counts, paidPrivate: 4711 };
  console.answers['admin-billing'] = { ...OVERVIEW, counts, settings: { ...OVERVIEW.settings, revision: 5 } };
  await press(console, 'Einstellungen speichern');
  await page.getByText(/Nichts wurde überschrieben/).waitFor();
  await page.getByText('4711').waitFor();
  await press(console, 'Aktuellen Stand laden');
  await page.getByText('wieder eingetragen, aber noch nicht gespeichert').waitFor();
  assert.equal(await page.getByLabel('Höchstens enthaltene Vertreter').inputValue(), '8');
  console.answers['admin-billing-settings'] = {};
  await page.getByText('Rechnungssteller & Steuer').click();
  await inspect(console, 'billing-settings');
  await page.getByLabel('Ort', { exact: true }).fill(' Pirna ');
  await page.getByText('Länder, Vertragsinformationen & Freigabe').click();
  await page.getByLabel(/^Zugelassene Länder/).fill(' de, ,at ');
  await page.getByLabel('Höchstens enthaltene Vertreter').fill('11');
  await press(console, 'Einstellungen speichern');
  await page.getByText(/Höchstens enthaltene Vertreter: eine ganze Zahl/).waitFor();
  // A number field in an English browser would read "1.000" as 1.
  await page.getByLabel('Höchstens enthaltene Vertreter').fill('1.000');
  await press(console, 'Einstellungen speichern');
  await page.getByText(/eine ganze Zahl ohne Punkt/).waitFor();
  await page.getByLabel('Höchstens enthaltene Vertreter').fill('9');
  // The refused request still stands among those that were sent.
  console.asked.length = 0;
  await press(console, 'Einstellungen speichern');
  const { revision, settings } = (await sent(console, 'admin-billing-settings')) as never as {
    revision: number;
    settings: Record<string, unknown>;
  };
  const { seller, allowedCountries, personalMonthlyCents, companyMaxSeats, invoicePrefix, enabled } = settings;
  assert.deepEqual(
    [
      revision,
      (seller as { city: string }).city,
      allowedCountries,
      personalMonthlyCents,
      companyMaxSeats,
      invoicePrefix,
      enabled,
    ],
    [5, 'Pirna', ['DE', 'AT'], 138, 9, 'TVR', false],
  );
});

const DIRECTORY: OrganizationDirectory = {
  at: AT,
  counts: { institutions: 51, representatives: 60, verified: 1 },
  settings: { revision: 4, registrationEnabled: true, baseEmployeeCents: 0, baseCapCents: 0, pilotFree: true },
  principle: 'Ein Zugang gehört immer einer Person.',
  palette: { cyan: '#08747b', rose: '#a3316b' },
  more: true,
  items: [
    {
      id: id('a'),
      name: 'Wegewarte Elbtal',
      status: 'active',
      color: 'cyan',
      public: { color: '#08747b', verified: true, kindLabel: 'Verein' },
      responsibleName: 'kerstin.vogt',
      employees: 1046,
      representatives: 3,
      invitations: 0,
      billing: { draftBaseMonthlyCents: null },
      members: [{ username: 'kerstin.vogt', role: 'owner', status: 'active' }],
      membersMore: true,
    },
    {
      id: id('b'),
      name: 'Gartenblatt Verlag',
      status: 'suspended',
      color: 'rose',
      public: { color: '#a3316b', verified: false, kindLabel: 'Verlag / Medien' },
      employees: 12,
      representatives: 1,
      invitations: 1,
      billing: { draftBaseMonthlyCents: 200_000, seats: { includedSeats: 2 } },
    },
    {
      id: id('c'),
      name: 'Altes Archiv',
      status: 'archived',
      color: 'cyan',
      employees: 1,
      representatives: 0,
      invitations: 0,
    },
  ],
};

test('institutions are found, read and checked, and their plan is set', async (t) => {
  const console = await openAt('organizations', { answers: { 'admin-organizations': { ...DIRECTORY } } });
  t.after(console.close);
  const { page } = console;
  await page.getByText('Persönliche Vertreter anzeigen').first().click();
  await inspect(console, 'organizations');
  const check = page.getByRole('button', { name: 'Zuordnung, Status & Farbe prüfen' });
  assert.equal(await check.count(), 2);
  await press(console, 'Weitere Institutionen');
  assert.deepEqual(await until(() => console.asked.find(([, { offset }]) => offset === 50)), [
    'admin-organizations',
    { search: '', offset: 50 },
  ]);
  await page.getByLabel('Institution suchen').fill('elb');
  await page.keyboard.press('Enter');
  await until(() => console.asked.some(([, { search, offset }]) => search === 'elb' && offset === 0));
  await page.keyboard.press('Escape');
  await until(() => console.asked.at(-1)?.[1].search === '');
  await press(console, 'Alle Vertreter seitenweise ansehen');
  await press(console, 'Weitere Vertreter');
  await page.getByText('Vertreter 26 bis 26').waitFor();
  await press(console, 'Schließen');
  await check.last().click();
  await page.getByLabel('Vertretungszuordnung durch Administration geprüft').check();
  await press(console, 'Speichern');
  const saved = { organizationId: id('b'), verified: true, status: 'suspended', color: 'rose' };
  assert.deepEqual(await sent(console, 'admin-organization-save'), saved);

  await press(console, 'Unternehmensabrechnung, Tarife & Buchhaltung öffnen');
  await page.getByText('Unternehmen · Kontingente & Gebühren').waitFor();
  await inspect(console, 'company-billing');
  await press(console, 'Unternehmenstarif & Registrierung einstellen');
  const cap = page.getByLabel(/^Deckel der monatlichen/);
  await cap.fill('250000');
  // Whoever scrolls on to the button changes no price on their way.
  await cap.hover();
  await page.mouse.wheel(0, 120);
  await press(console, 'Unternehmenstarif speichern');
  const tariff = await sent(console, 'admin-organizations-settings');
  assert.deepEqual([tariff?.baseCapCents, tariff?.revision, tariff?.additionalRepresentativeCents], [250_000, 4, null]);
});
