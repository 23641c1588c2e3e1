// On the running server: what confirms a payment comes over the wire, under the provider's own hosts.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { OFFICIAL_CHAT } from '../../app/shared/build-settings.ts';
import type { InvoiceRecord } from '../../app/shared/membership/invoices.ts';
import type { MembershipStatus } from '../../app/shared/membership/memberships.ts';
import { createFetch, jsonOf } from '../../platform/network/client.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { temporary } from '../../tests/memory-app.ts';
import { openAccount } from '../account/actions.ts';
import { startProductServer } from '../server.ts';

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
  const now = async () => {
    const { membership, invoices } = await mira.status();
    return [membership.identity?.status, membership.subscription?.status, membership.verified, invoices.length];
  };
  const identity = String((await mira.ask('membership-identity-start', { provider: 'stripe' })).url);
  const [first, second] = [await mira.ask('membership-checkout', ORDER), await mira.ask('membership-checkout', ORDER)];
  const [payment, other] = [String(first.url), String(second.url)];
  assert.deepEqual([new URL(identity).host, new URL(payment).host], ['verify.stripe.com', 'checkout.stripe.com']);

  // Known addresses, made-up ones, and one at the wrong host.
  assert.match(Buffer.from((await send(payment, 'GET')).body).toString(), /<button>Zahlung bestätigen/);
  const made = payment.replace(/[0-9a-f]{8}$/, '00000000');
  const misplaced = payment.replace('checkout', 'verify');
  for (const address of [made, misplaced]) assert.equal((await send(address)).status, 404);
  assert.deepEqual(await now(), ['pending', 'none', false, 0]);

  assert.deepEqual([(await send(payment)).status, (await send(payment)).status], [200, 200]);
  assert.equal((await send(other)).status, 409, 'a second subscription');
  assert.deepEqual(await now(), ['pending', 'active', false, 1]);
  assert.equal((await mira.ask('membership-checkout', ORDER)).status, 409);
  await send(identity);
  assert.deepEqual(await now(), ['verified', 'active', true, 1]);
  assert.deepEqual(server.membership.marks.of(mira.id), { verifiedMembership: { verified: true } });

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

test('a membership ends with what was paid; invoices stay, and go on without a gap', async () => {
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
  const { subscriptions, invoices } = membership;
  subscriptions.confirmIdentity(mira.id);
  subscriptions.confirmPayment(mira.id, 'test_1');
  assert.throws(() => subscriptions.confirmPayment(mira.id, 'test_2'), { status: 409 });
  assert.deepEqual(
    new Date(Number((await statusOf(mira)).subscription?.paidUntil) * 1000).toISOString(),
    '2026-06-04T12:00:00.000Z',
  );
  pass(32 * 86_400_000);
  const lapsed = await statusOf(mira);
  assert.deepEqual([lapsed.subscription?.status, lapsed.verified, lapsed.ready], ['past_due', false, true]);
  assert.deepEqual(membership.marks.of(mira.id), {});
  subscriptions.confirmPayment(jonas.id, 'test_3');
  subscriptions.confirmPayment(mira.id, 'test_4');
  const numbers = (id: string) => invoices.of(id).map(({ number }) => number);
  assert.deepEqual(
    [numbers(mira.id), numbers(jonas.id)],
    [['TVR-TEST-000003', 'TVR-TEST-000001'], ['TVR-TEST-000002']],
  );

  // Years later the newest still fit into one answer.
  for (let count = 0; count < 300; count++) invoices.add(mira.id, { gross: 138 });
  const answer = await ask('membership-status' as never, {}, mira.token);
  assert.ok(Buffer.byteLength(JSON.stringify(answer)) <= 16_384);
  assert.equal((answer.invoices as { number: string }[])[0]?.number, 'TVR-TEST-000303');

  accounts.remove(mira.id);
  assert.equal(numbers(mira.id).length, 302);
  for (const change of ['DELETE FROM invoices', "UPDATE invoices SET invoice = '{}'"]) {
    assert.throws(() => database.exec(change), /Invoices/);
  }
  const tables = database.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all();
  const left = tables.filter(({ name }) =>
    JSON.stringify(database.prepare(`SELECT * FROM ${name}`).all()).includes(mira.id),
  );
  assert.deepEqual(
    left.map(({ name }) => name),
    ['invoices'],
  );
});
