import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AccountActions } from '../../app/shared/account/account-actions.ts';
import type { Institution } from '../../app/shared/membership/institutions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { openAccount } from '../account/actions.ts';
import { billingOf } from './billing-settings.ts';
import { createInstitutions } from './institutions.ts';

const LIBRARY = { name: 'Stadtbibliothek', kind: 'public', employees: 12, color: 'cyan', authorized: true };

async function openWith(...names: readonly string[]) {
  const server = openAlone<keyof AccountActions>(openAccount);
  const people = [];
  for (const name of names) {
    const { id } = await layAccount(server, name);
    const { token } = server.accounts.signIn(id);
    const ask = (action: keyof AccountActions, fields: object = {}) => server.ask(action, fields, token);
    const items = async () => (await ask('organization-get', { memberOffset: 0 })).items as readonly Institution[];
    people.push({ id, ask, items, mark: () => server.membership.badges.of(id).organization?.name });
  }
  return { ...server, people };
}

test('an institution is spoken for by who accepted, as long as its owner wants it', async () => {
  const { people, accounts } = await openWith('Mira', 'Jonas', 'Paula');
  const [mira, jonas, paula] = people as [(typeof people)[0], (typeof people)[0], (typeof people)[0]];
  for (const wrong of [{ name: '\u202e ' }, { employees: 0 }, { employees: 1.5 }, { authorized: false }]) {
    assert.equal((await mira.ask('organization-create', { organization: { ...LIBRARY, ...wrong } })).status, 400);
  }
  const { user } = await mira.ask('organization-create', { organization: LIBRARY });
  assert.equal((user as { accountType: string }).accountType, 'organization');
  const another = { ...LIBRARY, name: 'Stadtarchiv' };
  assert.equal((await mira.ask('organization-create', { organization: another })).status, 409);
  assert.equal((await mira.ask('organization-create', { organization: LIBRARY })).status, 200, 'its answer was lost');
  assert.equal((await mira.items()).length, 1);
  const organizationId = (await mira.items())[0]?.id;
  await mira.ask('organization-invite', { organizationId, username: 'jonas' });

  // Jonas sees that he is invited; nobody sees it at his name.
  assert.equal(accounts.recordOf(accounts.find(jonas.id) ?? assert.fail()).accountType, 'organization');
  const [invited] = await jonas.items();
  assert.deepEqual([invited?.membershipStatus, invited?.canManage, invited?.members], ['invited', false, []]);
  assert.equal(jonas.mark(), undefined);
  const accept = { organizationId, authorized: true };
  assert.equal((await paula.ask('organization-accept', accept)).status, 404, 'she was never invited');
  assert.equal((await jonas.ask('organization-accept', accept)).status, 200);
  assert.equal(jonas.mark(), 'Stadtbibliothek');

  for (const [action, fields] of [
    ['organization-save', { organization: LIBRARY }],
    ['organization-invite', { username: 'Paula' }],
    ['organization-remove', { user: mira.id }],
    ['membership-status', { kind: 'organization' }],
  ] as const) {
    assert.equal((await jonas.ask(action, { organizationId, ...fields })).status, 403, action);
  }
  assert.equal((await mira.ask('organization-remove', { organizationId, user: mira.id })).status, 409);
  assert.equal((await mira.ask('organization-remove', { organizationId, user: jonas.id })).status, 200);
  assert.deepEqual([jonas.mark(), await jonas.items()], [undefined, []]);

  await mira.ask('organization-invite', { organizationId, username: 'Jonas' });
  await jonas.ask('organization-accept', accept);
  accounts.remove(mira.id);
  assert.deepEqual([jonas.mark(), await jonas.items()], [undefined, []], 'it went with its owner');
});

test('a block between them ends an invitation, and leaves who accepted theirs', async () => {
  const { people, blockedPeople } = await openWith('Mira', 'Jonas', 'Paula', 'Lea');
  const [mira, ...others] = people as [(typeof people)[0], ...typeof people];
  await mira.ask('organization-create', { organization: LIBRARY });
  const organizationId = (await mira.items())[0]?.id;
  for (const username of ['Jonas', 'Paula', 'Lea']) await mira.ask('organization-invite', { organizationId, username });
  const [jonas, paula, lea] = others.map(({ id, ask }) => ({
    id: `u:${id}`,
    accept: async () => (await ask('organization-accept', { organizationId, authorized: true })).status,
  }));
  assert.equal(await lea?.accept(), 200);
  for (const blocked of [jonas, lea]) blockedPeople.set(`u:${mira.id}`, String(blocked?.id), true);
  blockedPeople.set(String(paula?.id), `u:${mira.id}`, true);
  assert.deepEqual([await jonas?.accept(), await paula?.accept(), await lea?.accept()], [404, 404, 200]);
});

test('what is paid decides how many may be invited, and whoever is there stays', async () => {
  const names = Array.from({ length: 12 }, (_, index) => `Person${index}`);
  const server = await openWith(...names);
  const owner = server.people[0]?.id ?? '';
  const termsOf = (pilotFree: boolean, paid: number) => ({
    now: () => ({ pilotFree, companyMaxSeats: 10, registrationEnabled: true }),
    paidMonthly: () => paid,
    accessChanged() {},
  });
  const inPilot = createInstitutions(server, termsOf(true, 0));
  inPilot.create(owner, { name: 'Verlag', kind: 'publisher', employees: 3, color: 'rose' });
  const id = inPilot.of(owner, 0)[0]?.id ?? '';
  for (const name of names.slice(1, 10)) inPilot.invite(id, owner, name);
  assert.throws(() => inPilot.invite(id, owner, 'Person10'), { status: 409 });
  for (const [paid, seats] of [
    [0, 1],
    [199_999, 1],
    [200_000, 2],
    [9_900_000, 10],
  ]) {
    const later = createInstitutions(server, termsOf(false, Number(paid)));
    assert.equal(later.owned(id, owner).seats, seats);
    assert.equal(later.of(owner, 0)[0]?.members.length, 10);
    assert.throws(() => later.invite(id, owner, 'Person10'), { status: 409 });
  }
});

test('what was ordered under an earlier name is charged under the new one', async () => {
  const { people, membership, settings } = await openWith('Mira');
  billingOf(settings).change(1, { pilotFree: false });
  const [mira] = people as [(typeof people)[0]];
  await mira.ask('organization-create', { organization: LIBRARY });
  const [{ id: institution = '', name = '' } = {}] = await mira.items();
  const { contracts, orders, invoices } = membership;
  const order = { account: mira.id, institution, organization: name, provider: 'stripe', cents: 250_000 } as const;
  const secret = orders.place(order);
  const organization = { ...LIBRARY, name: 'Stadtbücherei' };
  await mira.ask('organization-save', { organizationId: institution, organization });
  orders.pay(orders.bySecret(secret) ?? assert.fail());
  const billedTo = () => {
    const [invoice] = invoices.of(mira.id, institution);
    return invoices.find(mira.id, invoice?.id ?? '').customer?.name;
  };
  assert.equal(billedTo(), 'Stadtbücherei');
  // Anyone who enters only where invoices go leaves their own name there.
  const rest = { address: 'Uferweg 12', postal: '01796', city: 'Pirna', country: 'DE', email: 'kasse@post.example' };
  for (const [entered, billed] of [
    ['Mira Wolff', 'Stadtbücherei'],
    ['Stadt Pirna', 'Stadt Pirna (Stadtbücherei)'],
  ]) {
    await mira.ask('billing-customer-save', { customer: { name: entered, ...rest } });
    contracts.begin({ ...order, organization: 'Stadtbücherei' }, `pi_${entered}`);
    assert.equal(billedTo(), billed);
  }
});
