// Memberships on the running server: what confirms a payment comes over the wire, under the provider's own hosts.
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../../app/shared/build-settings.ts';
import { timeText } from '../../app/shared/formats.ts';
import type { InvoiceRecord } from '../../app/shared/membership/invoices.ts';
import type { MembershipStatus } from '../../app/shared/membership/memberships.ts';
import { createFetch, jsonOf } from '../../platform/network/client.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { pay } from '../../tests/paying.ts';
import { temporary } from '../../tests/temporary.ts';
import { openAccount } from '../account/actions.ts';
import { RESTORED } from '../backup/restore.ts';
import { openGround } from '../ground.ts';
import { startProductServer } from '../server.ts';
import { openMembershipStore } from './store.ts';

const ORDER = { provider: 'stripe', returnPath: '/app/', acceptTerms: true, acceptRecurring: true };

test('only the button on the payment page confirms anything, and only once', async (t) => {
  const server = await startProductServer({ dataDir: temporary() });
  t.after(server.close);
  const fetch = createFetch(server.mapping);
  const send = (url: string, method: 'GET' | 'POST' = 'POST', body = '', headers = {}) =>
    fetch({ url, method, headers, timeout: 60_000, limit: 1e6, ...(method === 'POST' ? { body } : {}) });
  const memberNamed = async (name: string) => {
    const { id } = await layAccount(server, name);
    const headers = { Authorization: `Bearer ${server.accounts.signIn(id).token}` };
    const ask = async (action: string, fields: object = {}) => {
      const url = new URL('auth.php', OFFICIAL_CHAT).href;
      const reply = await send(url, 'POST', JSON.stringify({ action, ...fields }), headers);
      return { ...(jsonOf(reply) as { readonly url?: string }), status: reply.status };
    };
    const status = async () => (await ask('membership-status')) as unknown as Required<MembershipStatus>;
    return { id, ask, status };
  };
  const mira = await memberNamed('Mira');
  const currentState = async () => {
    const { membership, invoices } = await mira.status();
    return [membership.identity?.status, membership.subscription?.status, membership.verified, invoices.length];
  };
  const identity = String((await mira.ask('membership-identity-start', { provider: 'stripe' })).url);
  const [first, second] = [await mira.ask('membership-checkout', ORDER), await mira.ask('membership-checkout', ORDER)];
  const [payment, other] = [String(first.url), String(second.url)];
  assert.deepEqual([new URL(identity).host, new URL(payment).host], ['verify.stripe.com', 'checkout.stripe.com']);

  // There are known addresses, made-up ones, and one at the wrong host.
  for (const [address, words] of [
    [payment, / für Mira bei Tivora: 1,38.*<button [^>]+>Zahlung bestätigen/],
    [identity, / für Mira bei Tivora.*<button [^>]+>Identität bestätigen/],
  ] as const) {
    assert.match(Buffer.from((await send(address, 'GET')).body).toString(), words);
  }
  const made = payment.replace(/[0-9a-f]{8}$/, '00000000');
  const misplaced = payment.replace('checkout', 'verify');
  for (const address of [made, misplaced]) assert.equal((await send(address)).status, 404);
  assert.deepEqual(await currentState(), ['pending', 'none', false, 0]);

  assert.deepEqual([(await send(payment)).status, (await send(payment)).status], [200, 200]);
  assert.equal((await send(other)).status, 409, 'a second subscription');
  assert.deepEqual(await currentState(), ['pending', 'active', false, 1]);
  assert.equal((await mira.ask('membership-checkout', ORDER)).status, 409);
  await send(identity);
  assert.deepEqual(await currentState(), ['verified', 'active', true, 1]);
  assert.deepEqual(server.membership.badges.of(mira.id), { verifiedMembership: { verified: true } });

  const { membership, invoices } = await mira.status();
  const id = invoices[0]?.id;
  const { invoice } = (await mira.ask('membership-invoice', { id })) as unknown as { invoice: InvoiceRecord };
  assert.deepEqual([invoice.mode, invoice.gross, Number(invoice.net) + Number(invoice.tax)], ['test', 138, 138]);
  assert.ok(!payment.includes(String(invoice.external)));
  const jonas = await memberNamed('Jonas');
  assert.equal((await jonas.ask('membership-invoice', { id })).status, 404, 'somebody else’s');
  const subscriptionId = membership.subscription?.id;
  assert.equal((await jonas.ask('membership-cancel', { subscriptionId })).status, 404);
  for (const _ of ['once', 'again after a lost answer']) await mira.ask('membership-cancel', { subscriptionId });
  const cancelled = (await mira.status()).membership;
  assert.deepEqual(
    [cancelled.subscription?.cancelAtPeriodEnd, cancelled.verified, cancelled.ready],
    [true, true, false],
  );
});

const DAY = 86_400_000;

test('a membership is renewed every month until it is ended; invoices stay, and go on without a gap', async () => {
  const { ask, accounts, membership, database, pass } = openAlone(openAccount);
  const people = [accounts, accounts].map(({ add }, index) => {
    const profile = { firstName: 'Mira', lastName: 'Wolff', street: '', houseNumber: '', addressLine2: '' };
    const rest = { postalCode: '', city: '', country: '', birthDate: '1990-05-23' };
    const { id } = add({
      username: `Mira${index}`,
      email: `${index}@post.example`,
      password: 'x',
      profile: { ...profile, ...rest },
    });
    return { id, token: accounts.signIn(id).token };
  });
  const [mira, jonas] = people as [(typeof people)[0], (typeof people)[0]];
  const statusOf = async ({ token }: typeof mira) =>
    ((await ask('membership-status' as never, {}, token)) as unknown as Required<MembershipStatus>).membership;
  const { subscriptions, invoices, contracts } = membership;
  subscriptions.confirmIdentity(mira.id);
  pay({ membership }, mira.id);
  const until = async (who: typeof mira) =>
    new Date(Number((await statusOf(who)).subscription?.paidUntil) * 1000).toISOString().slice(0, 10);
  assert.equal(await until(mira), '2026-06-04');
  pass(32 * DAY);
  assert.deepEqual([contracts.renewNext(), contracts.renewNext(), await until(mira)], [true, false, '2026-07-04']);
  // The server was off for months: one is charged, and the next are counted from today.
  pass(100 * DAY);
  assert.deepEqual([contracts.renewNext(), contracts.renewNext(), await until(mira)], [true, false, '2026-10-13']);
  pay({ membership }, jonas.id);
  contracts.end(String((await statusOf(mira)).subscription?.id));
  assert.deepEqual(membership.badges.of(mira.id), { verifiedMembership: { verified: true } });
  pass(31 * DAY);
  assert.deepEqual([contracts.renewNext(), contracts.renewNext()], [true, false], 'only that of Jonas');
  const lapsed = await statusOf(mira);
  assert.deepEqual([lapsed.subscription?.status, lapsed.verified, lapsed.ready], ['canceled', false, true]);
  assert.deepEqual(membership.badges.of(mira.id), {});
  const numbers = (id: string) => invoices.of(id).map(({ number }) => Number(number?.replace('TVR-TEST-', '')));
  assert.deepEqual(
    [numbers(mira.id), numbers(jonas.id)],
    [
      [3, 2, 1],
      [5, 4],
    ],
  );

  // Years later the newest still fit into one answer.
  for (let count = 0; count < 300; count++) pay({ membership }, mira.id);
  const answer = await ask('membership-status' as never, {}, mira.token);
  assert.ok(Buffer.byteLength(JSON.stringify(answer)) <= 16_384);
  assert.equal((answer.invoices as { number: string }[])[0]?.number, 'TVR-TEST-000305');

  accounts.remove(mira.id);
  assert.equal(numbers(mira.id).length, 303);
  assert.equal(contracts.runs(contracts.of(mira.id)), false);
  for (const change of ['DELETE FROM invoices', "UPDATE invoices SET invoice = '{}'"]) {
    assert.throws(() => database.exec(change), /Invoices/);
  }
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all();
  const left = tables.filter(({ name }) =>
    JSON.stringify(database.prepare(`SELECT * FROM ${name}`).all()).includes(mira.id),
  );
  assert.deepEqual(left.map(({ name }) => name).sort(), ['bookings', 'contracts', 'invoices']);
});

test('each month is a whole one of the calendar by which invoices are dated', async () => {
  const server = openAlone(openAccount);
  const { clock, membership, pass } = server;
  const { contracts, invoices } = membership;
  const { id } = await layAccount(server, 'Mira');
  const day = (seconds = 0) => timeText(seconds * 1000, 'invoice', 'de');
  for (const [ordered, ...expected] of [
    // Half past midnight in Berlin: in Greenwich it is still the day before, and maybe a shorter month.
    ['2027-01-30T23:30:00Z', '31.01.2027 – 28.02.2027', '01.03.2027 – 31.03.2027'],
    ['2027-09-30T22:30:00Z', '01.10.2027 – 01.11.2027', '02.11.2027 – 01.12.2027'],
    ['2031-02-28T23:30:00Z', '01.03.2031 – 01.04.2031', '02.04.2031 – 01.05.2031'],
    // The clocks change in that hour: it is skipped, or comes twice.
    ['2032-02-28T01:30:00Z', '28.02.2032 – 28.03.2032', '29.03.2032 – 28.04.2032'],
    ['2032-08-31T00:30:00Z', '31.08.2032 – 30.09.2032', '01.10.2032 – 31.10.2032'],
  ] as const) {
    pass(Date.parse(ordered) - clock.now());
    pay(server, id);
    const { id: contract, paidUntil } = contracts.of(id) ?? assert.fail();
    pass(paidUntil - 1 - clock.now());
    assert.equal(contracts.renewNext(), false, 'paid to its last moment');
    assert.notEqual(
      day(paidUntil / 1000 + 1),
      day(paidUntil / 1000),
      'whoever leaves on the day that they read is in time',
    );
    pass(1);
    assert.equal(contracts.renewNext(), true);
    contracts.end(contract);
    const months = invoices
      .of(id)
      .slice(0, 2)
      .reverse()
      .map((document) => {
        const { period_start, period_end } = invoices.find(id, document.id);
        return `${day(period_start)} – ${day(period_end)}`;
      });
    assert.deepEqual(months, expected, ordered);
  }
});

test('killed in between, the server has charged once or not at all', async () => {
  const server = openAlone(openAccount);
  const { database, membership, restrictions, clock, pass } = server;
  const { contracts, invoices } = membership;
  const { id } = await layAccount(server, 'Mira');
  const person = `u:${id}`;
  pay(server, id);
  /** Breaks off a change like a killed server: what was under way is taken back. */
  function killedAt(change: string, work: () => unknown): void {
    database.exec(`CREATE TEMP TRIGGER kill BEFORE ${change} BEGIN SELECT raise(ABORT, 'Killed'); END`);
    assert.throws(work, /Killed/);
    database.exec('DROP TRIGGER kill');
  }
  const charged = () => {
    while (contracts.renewNext());
    return invoices.of(id).length;
  };
  pass(32 * DAY);
  killedAt('INSERT ON bookings', contracts.renewNext);
  assert.equal(charged(), 2);

  restrictions.add(person, { reason: '', until: null });
  pass(32 * DAY);
  assert.equal(charged(), 2);
  killedAt('UPDATE ON contracts', () => restrictions.lift(person));
  assert.deepEqual([restrictions.of(person) !== undefined, charged()], [true, 2]);
  restrictions.lift(person);
  assert.equal(charged(), 3);

  const folder = temporary();
  writeFileSync(join(folder, RESTORED), JSON.stringify({ backup: clock.now() }));
  const start = () => openMembershipStore({ ...server, folder });
  restrictions.add(person, { reason: '', until: clock.now() + 31.5 * DAY });
  pass(32 * DAY);
  killedAt('INSERT ON restores', start);
  for (const _ of ['the first start', 'the next']) start();
  assert.deepEqual([charged(), contracts.runs(contracts.of(id))], [3, true]);
  assert.equal(contracts.of(id)?.began, clock.now(), 'let in earlier, they may have paid up to the last day');
  pass(32 * DAY);
  assert.equal(charged(), 4);

  // A block that began and ended while the server was off: the next month begins today.
  restrictions.add(person, { reason: '', until: clock.now() + 40 * DAY });
  pass(45 * DAY);
  assert.equal(charged(), 5);
  assert.equal(contracts.of(id)?.began, clock.now());
});

test('memberships and invoices from before are contracts and bookings; what had run out stays so', () => {
  const database = new DatabaseSync(':memory:', { enableForeignKeyConstraints: false });
  const day = (date: string) => Date.parse(`${date}T12:00:00Z`);
  const invoiceUntil = (date: string) =>
    JSON.stringify({ number: 'TVR-TEST-000001', period_start: day(date) / 1000, net: 116, tax: 22, gross: 138 });
  database.exec(`
    CREATE TABLE table_steps (subject TEXT PRIMARY KEY, taken INTEGER NOT NULL) WITHOUT ROWID;
    INSERT INTO table_steps VALUES ('membership', 2);
    CREATE TABLE institutions (
      id TEXT PRIMARY KEY, owner TEXT NOT NULL UNIQUE REFERENCES accounts ON DELETE CASCADE,
      name TEXT NOT NULL, kind TEXT NOT NULL, employees INTEGER NOT NULL, color TEXT NOT NULL
    ) WITHOUT ROWID;
    CREATE TABLE representatives (
      number INTEGER PRIMARY KEY, institution TEXT NOT NULL, account TEXT NOT NULL, status TEXT NOT NULL
    );
    CREATE TABLE memberships (
      account TEXT PRIMARY KEY REFERENCES accounts ON DELETE CASCADE, identity TEXT NOT NULL DEFAULT 'none',
      subscription TEXT, paidUntil INTEGER NOT NULL DEFAULT 0, ending INTEGER NOT NULL DEFAULT 0
    ) WITHOUT ROWID;
    CREATE TABLE billing_customers (account TEXT PRIMARY KEY, customer TEXT NOT NULL) WITHOUT ROWID;
    CREATE TABLE invoices (
      number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, account TEXT NOT NULL, invoice TEXT NOT NULL
    );
    INSERT INTO memberships VALUES ('mira', 'verified', 'runs', ${day('2999-02-28')}, 0),
      ('jonas', 'none', 'lapsed', ${day('2020-02-28')}, 0), ('paula', 'requested', NULL, 0, 0);
    INSERT INTO invoices VALUES (1, 'one', 'mira', '${invoiceUntil('2999-01-31')}'), (2, 'two', 'jonas', '${invoiceUntil('2020-01-28')}');`);
  const read = () => assert.fail();
  const now = day('2999-03-01');
  const { membership } = openGround({
    database,
    read,
    search: read,
    scan: read,
    folder: temporary(),
    clock: { now: () => now, steady: () => now },
    mail: async () => true,
  });
  const { contracts, invoices, subscriptions } = membership;
  assert.deepEqual([contracts.renewNext(), contracts.renewNext()], [true, false]);
  // The months are counted from the first day, the 31st, and by summer time.
  assert.equal(contracts.find('runs')?.paidUntil, Date.parse('2999-03-31T21:59:59Z'));
  assert.deepEqual([contracts.find('lapsed')?.state, contracts.runs(contracts.find('lapsed'))], ['past_due', false]);
  contracts.end('lapsed');
  assert.equal(contracts.find('lapsed')?.state, 'canceled');
  assert.deepEqual(
    ['mira', 'jonas', 'paula'].map((id) => invoices.of(id).length),
    [2, 1, 0],
  );
  assert.equal(subscriptions.identityOf('paula'), 'requested');
});
