// One road through all that money is about: a member pays, is checked, leaves by the public form, and gets the money back.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { OFFICIAL_CHAT, PRODUCT_HOST } from '../app/shared/build-settings.ts';
import type { BillingOverview } from '../app/shared/console/billing-actions.ts';
import type { OrganizationDirectory } from '../app/shared/console/organizations-actions.ts';
import type { InvoiceRecord } from '../app/shared/membership/invoices.ts';
import type { MembershipStatus } from '../app/shared/membership/memberships.ts';
import { createFetch, jsonOf } from '../platform/network/client.ts';
import { startProductServer } from '../product-server/server.ts';
import { layAccount } from './accounts.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

test('somebody who pays is verified, leaves by the public form, and gets the money back', async (t) => {
  const dataDir = temporary();
  let server = await startProductServer({ dataDir, roles: ['Tomek=admin'] });
  t.after(() => server.close());
  const send = (url: string, body: string, headers = {}) =>
    createFetch(server.mapping)({ url, method: 'POST', body, headers, timeout: 60_000, limit: 1e7 });
  const person = async (name: string) => {
    const { id } = await layAccount(server, name);
    const headers = { Authorization: `Bearer ${server.accounts.signIn(id).token}` };
    const ask = async <Out>(file: string, action: string, fields: object = {}) => {
      const reply = await send(new URL(file, OFFICIAL_CHAT).href, JSON.stringify({ action, ...fields }), headers);
      assert.equal(reply.status, 200, `${action}: ${Buffer.from(reply.body)}`);
      return jsonOf(reply) as Out;
    };
    return { id, own: ask.bind(undefined, 'auth.php'), operate: ask.bind(undefined, 'layers.php') };
  };
  const [mira, tomek] = [await person('Mira'), await person('Tomek')];
  const overview = () =>
    tomek.operate('admin-billing', { segment: 'accounting' }) as Promise<Required<BillingOverview>>;
  const badges = () => server.membership.badges.of(mira.id);

  const order = { provider: 'stripe', returnPath: '/app/', acceptTerms: true, acceptRecurring: true };
  const { url } = (await mira.own('membership-checkout', order)) as { url: string };
  await mira.own('membership-identity-start', { provider: 'manual' });
  // What was ordered outlives a restart.
  await server.close();
  server = await startProductServer({ dataDir, roles: ['Tomek=admin'] });
  assert.equal((await send(url, '')).status, 200);
  // Mira disputes the payment at her bank, and that ends again.
  for (const press of ['dispute', 'end']) {
    await send(url, `press=${press}`);
    const { attention } = await overview();
    assert.equal(attention[0]?.status, press === 'end' ? 'ended' : 'open');
  }
  const decision = { user: mira.id, status: 'verified', reference: 'Termin', reason: '' };
  await tomek.operate('admin-billing-identity', decision);
  assert.deepEqual(badges(), { verifiedMembership: { verified: true } });

  const { invoices = [] } = (await mira.own('membership-status')) as MembershipStatus;
  const form = { name: 'Mira', email: 'm@post.example', reference: String(invoices[0]?.number) };
  const page = `https://${PRODUCT_HOST}/vertrag-kuendigen.php`;
  assert.equal((await send(page, String(new URLSearchParams({ ...form, email: 'm' })))).status, 400);
  assert.equal((await send(page, String(new URLSearchParams(form)))).status, 200);
  const letter = await until(() => server.mailbox.latest(form.email));
  assert.ok(!letter.text.includes(form.reference));

  const { cancellations, subscriptions, invoices: documents } = await overview();
  const [request, contract] = [cancellations[0], subscriptions[0]];
  assert.deepEqual([request?.user, contract?.user], [mira.id, mira.id]);
  const ids = { subscriptionId: contract?.id, requestId: request?.id };
  await tomek.operate('admin-billing-cancel-subscription', ids);
  await tomek.operate('admin-billing-cancellation', {
    id: request?.id,
    status: 'completed',
    subscriptionId: contract?.id,
  });
  assert.deepEqual(badges(), { verifiedMembership: { verified: true } }, 'as long as it is paid');

  await tomek.operate('admin-billing-refund', { ledger: documents[0]?.ledger, reason: 'Kulanz' });
  assert.deepEqual(badges(), {});
  const after = (await mira.own('membership-status')) as Required<MembershipStatus>;
  assert.equal(after.membership.subscription?.status, 'refunded');
  const read = (await mira.own('membership-invoice', { id: after.invoices[0]?.id })) as { invoice: InvoiceRecord };
  assert.deepEqual([read.invoice.kind, read.invoice.gross], ['credit', -138]);
  const wanted = { format: 'csv', from: '', to: '', segment: 'private' };
  const { content } = (await tomek.operate('admin-billing-export', wanted)) as { content: string };
  const gross = content
    .trim()
    .split('\r\n')
    .slice(1)
    .map((line) => Number(line.split('";"')[8]?.replace(',', '')));
  assert.deepEqual(gross, [138, -138]);

  const organization = { name: 'Stadtbibliothek', kind: 'public', employees: 12, color: 'cyan', authorized: true };
  await mira.own('organization-create', { organization });
  const { items } = (await tomek.operate('admin-organizations')) as OrganizationDirectory;
  const checked = { organizationId: items[0]?.id, verified: true, status: 'active', color: 'cyan' };
  await tomek.operate('admin-organization-save', checked);
  assert.equal(badges().organization?.verificationLabel, 'Zuordnung geprüft');
});
