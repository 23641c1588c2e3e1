// What operators do with memberships and money, on the server alone.
import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { ActivityEntry } from '../../../app/shared/console/activity-actions.ts';
import type { BillingOverview, BillingSegment, BillingSettings } from '../../../app/shared/console/billing-actions.ts';
import type { OrganizationDirectory } from '../../../app/shared/console/organizations-actions.ts';
import type { PageHealth } from '../../../app/shared/console/shell-actions.ts';
import type { ServerActions } from '../../../app/shared/server-actions.ts';
import { layAccount, PERSONAL_DATA } from '../../../tests/accounts.ts';
import { askAt, openAlone } from '../../../tests/endpoint.ts';
import { pay } from '../../../tests/paying.ts';
import { openAccount } from '../../account/actions.ts';
import { openLayers } from '../../server-actions.ts';
import { beginningOf } from './export.ts';

const DAY = 86_400_000;
const FORM = { name: '=HYPERLINK("https://x.example")', email: 'Jonas@Post.example', requested_date: '', reason: '' };

async function openOffice(more: Parameters<typeof openAlone>[2] = {}) {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner', 'Tomek=admin'], more);
  const [mira, tomek, jonas] = [
    await layAccount(server, 'Mira'),
    await layAccount(server, 'Tomek'),
    await layAccount(server, 'Jonas'),
  ];
  const tokens = new Map([mira, tomek, jonas].map(({ id }) => [id, server.accounts.signIn(id).token]));
  const as =
    ({ id }: typeof mira) =>
    (action: keyof ServerActions, fields: object = {}) =>
      server.ask(action, fields, tokens.get(id));
  const account = askAt(openAccount(server));
  const own = (action: string, fields: object = {}) => account(action, fields, tokens.get(jonas.id));
  const admin = as(tomek);
  const page = async (segment: BillingSegment = 'accounting') =>
    (await admin('admin-billing', { segment })) as unknown as Required<BillingOverview>;
  return { ...server, mira, tomek, jonas, owner: as(mira), admin, own, page };
}

test('a payment is given back once, with its mark, and all figures agree', async () => {
  const { jonas, admin, owner, page, membership, pass } = await openOffice();
  const ledger = pay({ membership }, jonas.id);
  const health = async () => {
    const { pages } = (await admin('admin-nav-health')) as unknown as { pages: { memberships: PageHealth } };
    return pages.memberships.health;
  };
  const waits = [];
  for (const by of ['pending', 'requested'] as const) {
    membership.subscriptions.askForCheck(jonas.id, by);
    waits.push(await health());
  }
  assert.deepEqual(waits, ['ok', 'attention'], 'nobody here decides for the provider');
  assert.equal((await page('private')).counts.pendingIdentity, 1);
  const decision = { user: jonas.id, status: 'verified', reference: ' Termin ', reason: '', seen: 'requested' };
  assert.equal((await admin('admin-billing-identity', { ...decision, reference: '' })).status, 400);
  // The second change comes after a lost answer, the third from somebody who hasn't seen that one.
  const decided = [];
  for (const change of [{}, {}, { status: 'rejected' }]) {
    decided.push((await admin('admin-billing-identity', { ...decision, ...change })).status);
  }
  assert.deepEqual(decided, [200, 200, 409]);
  assert.equal((await page('private')).identities[0]?.reference, ' Termin ');
  assert.deepEqual(membership.badges.of(jonas.id), { verifiedMembership: { verified: true } });

  membership.disputes.begin(ledger, 'stripe');
  const refund = () => admin('admin-billing-refund', { ledger, reason: 'Versehen' });
  const dispute = (await page()).attention[0]?.reference ?? '';
  assert.match(dispute, /^dp_[A-Za-z0-9]+$/);
  const resolve = () => admin('admin-billing-dispute-resolve', { id: dispute, mode: 'test' });
  assert.deepEqual([(await refund()).status, (await resolve()).status], [409, 409]);
  membership.disputes.end(ledger);
  assert.deepEqual([(await resolve()).status, (await page()).attention], [200, []]);

  const paidBack = [await refund(), await owner('admin-billing-refund', { ledger, reason: 'Kulanz' })];
  assert.deepEqual([paidBack[0]?.status, paidBack[1]?.status], [200, 200]);
  assert.match(String(paidBack[0]?.message), /Der Vertrag ist damit sofort beendet/);
  assert.match(String(paidBack[1]?.message), /schon erstattet/);
  const log = await owner('admin-activity', { eventAction: 'admin-billing-refund', limit: 2 });
  assert.deepEqual(
    (log.items as ActivityEntry[]).map(({ outcome, before, after }) => [outcome, before, after]),
    [
      ['denied', { refunded: true }, { refunded: true }],
      ['ok', { refunded: false }, { refunded: true, cents: 138, ended: true }],
    ],
  );
  const { counts, invoices, subscriptions } = await page();
  assert.deepEqual(
    invoices.map(({ number, kind, grossCents, ledger }) => [number, kind, grossCents, ledger]),
    [
      ['TVR-TEST-000002', 'credit', -138, undefined],
      ['TVR-TEST-000001', 'invoice', 138, undefined],
    ],
  );
  assert.deepEqual([counts.paidCents, counts.refundCents, counts.paidPrivate], [138, 138, 0]);
  assert.equal(subscriptions[0]?.status, 'refunded');
  assert.deepEqual(membership.badges.of(jonas.id), {});

  // An older month is given back, and the contract goes on.
  const first = pay({ membership }, jonas.id);
  const { id: requestId } = membership.cancellations.receive('one', { ...FORM, reference: '' });
  pass(32 * DAY);
  membership.contracts.renewNext();
  const { message } = await admin('admin-billing-refund', { ledger: first, reason: 'Kulanz' });
  assert.doesNotMatch(String(message), /beendet/);
  const contract = membership.contracts.of(jonas.id);
  assert.equal(membership.contracts.runs(contract), true);
  const ended = await admin('admin-billing-cancel-subscription', { subscriptionId: contract?.id, requestId });
  assert.match(String(ended.message), /weiter abgebucht/, 'he had cancelled before');
  // The charge stands there until it is given back.
  const charged = async () => (await page()).subscriptions.find(({ id }) => id === contract?.id)?.charged;
  assert.ok(Number(await charged()) > ((await page()).cancellations[0]?.created ?? assert.fail()));
  const since = (await page()).invoices.find(({ ledger }) => ledger)?.ledger;
  await admin('admin-billing-refund', { ledger: since, reason: 'Gekündigt' });
  assert.equal(await charged(), undefined);
});

test('a cancellation is done once its contract no longer renews, and its member is found however old', async () => {
  const { jonas, admin, own, page, membership, letters, database, pass } = await openOffice();
  pay({ membership }, jonas.id);
  const contract = membership.contracts.of(jonas.id)?.id ?? '';
  const received = ['one', 'one'].map((request) =>
    membership.cancellations.receive(request, { ...FORM, reference: contract }),
  );
  assert.deepEqual(received[0], received[1]);
  await new Promise(setImmediate);
  assert.equal(letters.length, 1);
  assert.ok(!JSON.stringify(letters[0]).includes('HYPERLINK'));
  const { cancellations, mailOutbox } = await page();
  assert.deepEqual([cancellations[0]?.user, mailOutbox[0]?.state], [jonas.id, 'sent']);

  const id = cancellations[0]?.id ?? '';
  const complete = (fields = {}) => admin('admin-billing-cancellation', { id, status: 'completed', ...fields });
  assert.deepEqual([(await complete()).status, (await complete({ subscriptionId: contract })).status], [409, 409]);
  // Others who pay meanwhile don't push him out of the lists.
  const people = database.prepare(
    "INSERT INTO accounts (id, username, email, profile, created) VALUES (?, ?, ?, '{}', 0)",
  );
  pass(1000);
  for (let number = 0; number < 510; number++) {
    const other = number.toString(16).padStart(32, '0');
    people.run(other, `Person${number}`, `${number}@post.example`);
    pay({ membership }, other);
  }
  const crowded = await page();
  assert.deepEqual([crowded.subscriptions.length, crowded.invoices.length], [501, 501]);
  const of = [crowded.subscriptions, crowded.invoices].map(
    (items) => items.filter(({ user }) => user === jonas.id).length,
  );
  assert.deepEqual(of, [1, 1]);

  assert.equal(
    (await admin('admin-billing-cancel-subscription', { subscriptionId: contract, requestId: id })).status,
    200,
  );
  assert.equal((await complete()).status, 200);
  // Another operator had the case open all the time.
  assert.equal((await complete({ status: 'processing', seen: 'open' })).status, 409);
  assert.equal((await page()).cancellations[0]?.status, 'completed');
  assert.equal((await page()).subscriptions.filter(({ user }) => user === jonas.id).length, 0);
  // Anyone who writes from the address that gets the invoices is found as well.
  const billed = { name: 'J', address: 'a', postal: 'b', city: 'c', country: 'de', email: 'Rechnung@Post.example' };
  await own('billing-customer-save', { customer: billed });
  membership.cancellations.receive('two', { ...FORM, email: 'rechnung@post.example', reference: '' });
  const { subscriptions, cancellations: open } = await page();
  assert.deepEqual([subscriptions.filter(({ user }) => user === jonas.id).length, open[0]?.user], [1, jonas.id]);
  // An address may get the invoices of several members: then the contract says whose the cancellation is.
  const other = '0'.repeat(32);
  const reference = membership.contracts.of(other)?.id ?? '';
  membership.cancellations.receive('three', { ...FORM, email: billed.email, reference });
  assert.equal((await page()).cancellations[1]?.user, other);
});

test('a text leads to the one member that it names, and what belongs to nobody can be closed', async () => {
  const { jonas, admin, page, membership, database } = await openOffice();
  const people = database.prepare(
    "INSERT INTO accounts (id, username, email, profile, created) VALUES (?, ?, ?, '{}', 0)",
  );
  const [lena, word] = ['1'.repeat(32), '2'.repeat(32)];
  people.run(lena, 'lena.', 'l@post.example');
  people.run(word, 'Rechnung', 'r@post.example');
  for (const account of [jonas.id, lena]) pay({ membership }, account);
  const contract = membership.contracts.of(lena)?.id;
  const namedMembers = [];
  const texts = [
    'Rechnung TVR-TEST-000001',
    'Rechnung:\u00a0tvr-test-000002, bitte "sofort"',
    `zum Vertrag (${contract?.toUpperCase()})`,
    'Mein Name ist @Jonas!',
    'Rechnung von lena.',
    'Rechnung',
    'eins zwei drei vier fünf sechs sieben acht neun zehn Jonas',
    '\\" \0 ] \ud800',
    '',
  ];
  for (const [index, reference] of texts.entries()) {
    membership.cancellations.receive(`text ${index}`, { ...FORM, email: 'x@post.example', reference });
    namedMembers.push((await page()).cancellations.at(-1)?.user);
  }
  assert.deepEqual(namedMembers, [jonas.id, lena, lena, jonas.id, lena, word, undefined, undefined, undefined]);

  const id = (await page()).cancellations.at(-1)?.id;
  const change = async (fields: object) => (await admin('admin-billing-cancellation', { id, ...fields })).status;
  const complete = { status: 'completed', withoutContract: true };
  assert.equal(await change({ status: 'completed' }), 409);
  assert.equal(await change({ ...complete, subscriptionId: contract }), 409, 'it still goes on');
  assert.equal(await change(complete), 200);
  assert.equal((await page()).cancellations.at(-1)?.status, 'completed');
  assert.equal(await change({ status: 'processing', seen: 'completed' }), 200);
});

test('forms and orders that strangers send by the thousand push nobody real out of their lists', async () => {
  const { mira, jonas, tomek, page, membership, database, pass } = await openOffice();
  pay({ membership }, jonas.id);
  const { cancellations } = membership;
  const writeCancellations = (from: string, count: number, email: string) =>
    Array.from(
      { length: count },
      (_, number) => cancellations.receive(`${from} ${number}`, { ...FORM, email, reference: '' }).id,
    );
  const [waiting = ''] = writeCancellations('waiting', 1, 'elsewhere@post.example');
  writeCancellations('somebody who knows an address', 550, tomek.email ?? '');
  writeCancellations('a stranger', 550, 'x@post.example');
  const [own = ''] = writeCancellations('own', 1, jonas.email ?? '');
  const order = { institution: null, organization: null, provider: 'stripe', cents: 399 } as const;
  const secret = membership.orders.place({ account: jonas.id, ...order });
  pass(1000);
  const lastOrder = Array.from({ length: 600 }, () => membership.orders.place({ account: mira.id, ...order })).at(-1);

  const { cancellations: listed, moreCancellations, subscriptions, orders } = await page();
  assert.deepEqual([listed.length, moreCancellations], [500, 602]);
  assert.equal(subscriptions[0]?.user, jonas.id);
  assert.ok(listed.slice(0, 2).some(({ id }) => id === own));
  database.prepare("UPDATE cancellations SET state = 'completed' WHERE email = ?").run(tomek.email ?? '');
  assert.deepEqual(
    (await page()).cancellations.slice(0, 2).map(({ id }) => id),
    [own, waiting],
  );
  assert.deepEqual(
    orders.map(({ user }) => user),
    [...Array(5).fill(mira.id), jonas.id],
  );
  for (const each of [secret, lastOrder ?? '']) assert.equal(membership.orders.bySecret(each)?.state, 'pending');
});

test('a confirmation that fails again is told and logged as that', async () => {
  let arrives = false;
  const { admin, page, membership, database } = await openOffice({ mail: async () => arrives });
  const { id } = membership.cancellations.receive('one', { ...FORM, reference: '' });
  await new Promise(setImmediate);
  const outcomes = [];
  for (arrives of [false, true]) {
    const { status } = await admin('admin-billing-mail-retry', { id });
    const [{ state, attempts } = {}] = (await page()).mailOutbox;
    outcomes.push([status, state, attempts]);
  }
  assert.deepEqual(outcomes, [
    [502, 'failed', 2],
    [200, 'sent', 3],
  ]);
  const rows = database.prepare("SELECT outcome FROM operator_log WHERE action = 'admin-billing-mail-retry'").all();
  assert.deepEqual(
    rows.map(({ outcome }) => outcome),
    ['failed', 'ok'],
  );
});

test('the file has the documents of Berlin’s days, and no formula', async () => {
  const { jonas, admin, own, membership, pass } = await openOffice();
  const customer = { address: 'a', postal: 'b', city: 'c', country: 'de', email: 'jonas@post.example' };
  await own('billing-customer-save', { customer: { name: 'Alt, "=1+1', ...customer } });
  pass(Date.parse('2026-05-31T21:59:00Z') - Date.parse('2026-05-04T12:00:00Z'));
  const ledger = pay({ membership }, jonas.id);
  pass(60_000);
  await own('billing-customer-save', { customer: { name: FORM.name, ...customer } });
  await admin('admin-billing-refund', { ledger, reason: 'x' });
  const lines = async (from: string, to: string, segment = 'all') => {
    const { content } = await admin('admin-billing-export', { format: 'csv', from, to, segment });
    return String(content).trim().split('\r\n').slice(1);
  };
  assert.deepEqual([(await lines('', '2026-05-31')).length, (await lines('2026-06-01', '')).length], [1, 1]);
  assert.equal((await lines('', '', 'organizations')).length, 0);
  const both = await lines('2026-05-31', '2026-06-01');
  const sums = both.map((line) => Number(line.split(';')[8]?.replaceAll('"', '').replace(',', '.')));
  assert.deepEqual(sums, [1.38, -1.38]);
  assert.ok(both[0]?.includes(`"Alt, ""'=1+1"`), both[0]);
  assert.equal(
    (await admin('admin-billing-export', { format: 'csv', from: '2026-06-02', to: '2026-06-01', segment: 'all' }))
      .status,
    400,
  );
  for (const [day, at] of [
    ['2026-01-15', '2026-01-14T23:00:00Z'],
    ['2026-03-29', '2026-03-28T23:00:00Z'],
    ['2026-03-30', '2026-03-29T22:00:00Z'],
    ['2026-10-26', '2026-10-25T23:00:00Z'],
  ] as const) {
    assert.equal(beginningOf(day), Date.parse(at), day);
  }
});

test('what owners set holds at once: offers, countries, prefix, seller; running contracts go on', async () => {
  const { jonas, owner, admin, own, page, membership, accounts, pass } = await openOffice();
  const order = { provider: 'stripe', returnPath: '/app/', acceptTerms: true, acceptRecurring: true };
  const seller = {
    name: 'Tivora GbR',
    address: 'Uferweg 12',
    postal: '01796',
    city: 'Pirna',
    country: 'de',
    email: '',
    taxId: '',
    vatId: '',
  };
  pay({ membership }, jonas.id);
  const save = async (changes: Partial<BillingSettings>, ask = owner) => {
    const { revision, ...now } = (await page()).settings;
    return (await ask('admin-billing-settings', { revision, settings: { ...now, ...changes } })).status;
  };
  assert.deepEqual([await save({}, admin), await save({ termsUrl: 'javascript:alert(1)' })], [403, 400]);
  assert.equal(await save({ privateEnabled: false, seller, vatBps: 0, invoicePrefix: 'NEU' }), 200);
  pass(32 * DAY);
  assert.equal(membership.contracts.renewNext(), true);
  const { invoices } = await page();
  const { invoice } = (await admin('admin-billing-invoice', { id: invoices[0]?.id })) as never as {
    invoice: { number: string; tax: number; seller: { country: string } };
  };
  assert.deepEqual([invoice.number, invoice.tax, Object.keys(invoice.seller).length], ['NEU-TEST-000002', 0, 5]);
  assert.equal(invoice.seller.country, 'DE');

  membership.contracts.end(membership.contracts.of(jonas.id)?.id ?? '');
  pass(40 * DAY);
  assert.equal((await own('membership-checkout', order)).status, 409);
  await save({ privateEnabled: true, allowedCountries: ['AT'] });
  assert.match(String((await own('membership-checkout', order)).error), /trage dein Land/, 'nobody knows his country');
  for (const [country, status] of [
    ['Deutschland', 409],
    ['Österreich', 200],
  ] as const) {
    accounts.change(jonas.id, { profile: { ...PERSONAL_DATA, country } });
    assert.equal((await own('membership-checkout', order)).status, status, country);
  }
  await save({ allowedCountries: [] });
  assert.equal((await own('membership-checkout', { ...order, provider: 'paypal' })).status, 409);
  assert.equal((await own('membership-checkout', order)).status, 200);
  const { id, remote } = (await page('private')).orders[0] ?? assert.fail();
  const clear = (given: string, expire = false) => admin('admin-billing-order-resolve', { id, remote: given, expire });
  assert.deepEqual([(await clear('cs_other')).status, (await clear(` ${remote} `, true)).status], [409, 200]);
  assert.equal((await page('private')).orders[0]?.status, 'expired');
});

test('no reply, row or file tells a key that was typed, and nobody switches on what can’t be paid', async () => {
  const { owner, page, folder, database } = await openOffice();
  const key = 'sk_test_Geheim4711';
  const [stripe] = (await page('providers')).providers;
  const change = (fields: object) =>
    owner('admin-billing-provider', {
      provider: 'stripe',
      revision: stripe?.modes?.test?.revision,
      activeRevision: stripe?.activeRevision,
      mode: 'test',
      enabled: true,
      credentials: {},
      ...fields,
    });
  const typed = { credentials: { secretKey: ` ${key} ` } };
  const answers = [
    await change(typed),
    await change(typed),
    await change({ enabled: false }),
    await change({ mode: 'live' }),
  ];
  assert.deepEqual(
    answers.map(({ status }) => status),
    [200, 200, 409, 400],
  );
  const { providers } = await page('providers');
  assert.match(providers[0]?.fingerprint ?? '', /^[0-9a-f]{8}$/);
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all();
  const rows = tables.map(({ name }) => JSON.stringify(database.prepare(`SELECT * FROM ${name}`).all()));
  const files = readdirSync(folder).map((name) => readFileSync(join(folder, name), 'latin1'));
  for (const text of [JSON.stringify([answers, providers]), ...rows, ...files]) assert.ok(!text.includes(key.slice(4)));
});

test('an institution that was checked says so, loses that with its name, and pays once the pilot has ended', async () => {
  const { jonas, owner, admin, own, page, membership, pass } = await openOffice();
  const facts = { name: 'Öffentliche Bibliothek', kind: 'public', employees: 1500, color: 'cyan', authorized: true };
  await own('organization-create', { organization: facts });
  const list = async (fields = {}) =>
    (await admin('admin-organizations', fields)) as unknown as Required<OrganizationDirectory>;
  const { items, settings } = await list({ search: 'öffentliche B', offset: 0 });
  const organizationId = items[0]?.id;
  const decide = (status: string) =>
    admin('admin-organization-save', { organizationId, verified: true, status, color: 'rose' });
  const badge = () => {
    const { organization } = membership.badges.of(jonas.id);
    return organization && [organization.verified, organization.color, organization.verificationLabel];
  };
  await decide('active');
  assert.deepEqual(badge(), [true, '#a3316b', 'Zuordnung geprüft']);
  await decide('suspended');
  assert.equal(badge(), undefined);
  assert.equal((await own('organization-invite', { organizationId, username: 'Mira' })).status, 403);
  await decide('active');
  await own('organization-save', { organizationId, organization: { ...facts, employees: 2000 } });
  assert.equal(badge()?.[0], true);
  await own('organization-save', { organizationId, organization: { ...facts, kind: 'embassy' } });
  assert.equal(badge()?.[0], false);

  const of = { kind: 'organization', organizationId };
  const order = { ...of, provider: 'stripe', returnPath: '/app/', acceptTerms: true, acceptRecurring: true };
  assert.equal((await own('membership-checkout', order)).status, 409);
  const { revision } = settings;
  const tariff = {
    baseEmployeeCents: 200,
    baseCapCents: 250_000,
    registrationEnabled: false,
    pilotFree: false,
    tariffApproved: true,
    billingEnabled: true,
  };
  const save = { ...tariff, revision, additionalRepresentativeCents: null };
  assert.equal((await owner('admin-organizations-settings', save)).status, 200);
  assert.equal((await own('membership-checkout', order)).status, 409, 'one of the switches is still off');
  const missing = (await page('organizations')).readiness.blockers?.filter((text) => String(text).includes('Institut'));
  assert.deepEqual(missing, [
    'Institutionen können noch nicht bestellen: „Unternehmensabrechnung anbieten“ ist ausgeschaltet.',
    'Institutionen können noch nicht bestellen: „B2B-Rechnung / E-Rechnung extern eingerichtet und geprüft“ ist ausgeschaltet.',
  ]);
  const { settings: now } = (await owner('admin-billing', { segment: 'organizations' })) as never as BillingOverview;
  const all = { ...now, companyEnabled: true, companyInvoiceApproved: true };
  assert.equal((await owner('admin-billing-settings', { revision: now?.revision, settings: all })).status, 200);
  await decide('suspended');
  assert.equal((await own('membership-checkout', order)).status, 409, 'it would pay for nothing');
  await decide('active');
  const { url } = await own('membership-checkout', order);
  const address = new URL(String(url));
  membership.payments.at(address.host, address.searchParams.get('id') ?? '')?.buttons.confirm?.press();
  const { membership: plan } = (await own('membership-status', of)) as never as { membership: object };
  assert.deepEqual(
    { ...plan, subscription: undefined },
    {
      subscription: undefined,
      verified: false,
      ready: false,
      priceCents: 250_000,
      currency: 'EUR',
      seats: { includedSeats: 2 },
      organizationName: 'Öffentliche Bibliothek',
    },
  );
  const { organizations, subscriptions } = (await owner('admin-billing', {
    segment: 'organizations',
  })) as never as Required<BillingOverview>;
  assert.deepEqual([organizations[0]?.paidMonthlyCents, subscriptions[0]?.monthly], [250_000, 250_000]);

  await own('organization-save', { organizationId, organization: { ...facts, name: 'Stadtbücherei' } });
  pass(32 * DAY);
  membership.contracts.renewNext();
  const { invoices } = await page();
  const { invoice } = (await admin('admin-billing-invoice', { id: invoices[0]?.id })) as never as {
    invoice: { customer: object };
  };
  assert.deepEqual(invoice.customer, { ...invoice.customer, name: 'Stadtbücherei' });
  const { items: done } = await admin('admin-activity', { query: 'stadtbü' });
  assert.equal((done as object[]).length, 5);
});

test('institutions stand where one looks for their names, and are found by each letter', async () => {
  const { mira, tomek, jonas, admin, membership } = await openOffice();
  const names = ['Zoo Halle', 'École de Paris', 'Šport Klub'];
  for (const [at, { id }] of [mira, tomek, jonas].entries()) {
    membership.institutions.create(id, { name: names[at] ?? '', kind: 'other', employees: 3, color: 'cyan' });
  }
  const found = async (search: string) =>
    ((await admin('admin-organizations', { search })) as unknown as OrganizationDirectory).items.map(
      ({ name }) => name,
    );
  assert.deepEqual(await found(''), ['École de Paris', 'Šport Klub', 'Zoo Halle']);
  assert.deepEqual([await found('école'), await found('ŠPORT')], [['École de Paris'], ['Šport Klub']]);
});

test('nobody confirms an institution by a name that they have not seen', async () => {
  const { admin, own } = await openOffice();
  const facts = { name: 'Elbverlag', kind: 'publisher', employees: 3, color: 'cyan', authorized: true };
  await own('organization-create', { organization: facts });
  const currentInstitution = async () =>
    ((await admin('admin-organizations')) as unknown as OrganizationDirectory).items[0];
  const { id: organizationId, revision } = (await currentInstitution()) ?? assert.fail();
  const confirm = async (seen = revision) => {
    const decision = { organizationId, verified: true, status: 'active', color: 'cyan', revision: seen };
    return (await admin('admin-organization-save', decision)).status;
  };
  await own('organization-save', { organizationId, organization: { ...facts, name: 'Botschaft' } });
  assert.deepEqual([await confirm(), (await currentInstitution())?.public?.verified], [409, false]);
  // The second change comes after a lost answer.
  const seen = (await currentInstitution())?.revision;
  assert.deepEqual(
    [await confirm(seen), await confirm(seen), (await currentInstitution())?.public?.verified],
    [200, 200, true],
  );
});
