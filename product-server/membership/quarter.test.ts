// A quarter of a year on the running server, with a clock of its own: some can't use what they pay for, and a backup
// comes into the server's place.
import assert from 'node:assert/strict';
import { copyFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { BillingOverview } from '../../app/shared/console/billing-actions.ts';
import type { OrganizationDirectory } from '../../app/shared/console/organizations-actions.ts';
import type { BlockDuration } from '../../app/shared/console/users-actions.ts';
import { askAs, layAccount } from '../../tests/accounts.ts';
import { pay } from '../../tests/paying.ts';
import { temporary } from '../../tests/temporary.ts';
import { until } from '../../tests/waiting.ts';
import { DATABASE } from '../backup/manifests.ts';
import { restore } from '../backup/restore.ts';
import { startProductServer } from '../server.ts';

const DAY = 86_400_000;

test('the books show exactly the months that each could use', async (t) => {
  let now = Date.parse('2027-01-04T12:00:00Z');
  const dataDir = temporary();
  const start = (folder: string) =>
    startProductServer({
      dataDir: folder,
      roles: ['Mira=owner'],
      clock: { now: () => now, steady: () => performance.now() },
    });
  let server = await start(dataDir);
  t.after(() => server.close());
  const ids = {} as Record<string, string>;
  for (const name of ['Mira', 'Anna', 'Ben', 'Cleo', 'Dora', 'Emil', 'Finn', 'Ida', 'Otto']) {
    ids[name] = (await layAccount(server, name)).id;
  }
  const operate = async (action: string, fields: object = {}) => {
    const answer = await askAs(server, ids.Mira ?? '')(action, fields);
    assert.equal(answer.status, 200, `${action}: ${answer.error}`);
    return answer;
  };
  /** Day by day, as the server lives it. */
  function goTo(date: string): void {
    const day = Date.parse(`${date}T12:00:00Z`);
    for (; now <= day; now += DAY) while (server.membership.contracts.renewNext());
    now = day;
  }
  const block = (name: string, duration: BlockDuration = 'permanent', blocked = true) =>
    operate('admin-restrict', { peer: `u:${ids[name]}`, blocked, reason: '', duration, network: false });
  const letIn = (name: string) => block(name, 'week', false);
  async function setPilot(pilotFree: boolean): Promise<void> {
    const { settings } = (await operate('admin-organizations')) as unknown as Required<OrganizationDirectory>;
    const { revision, ...tariff } = settings;
    const change = { ...tariff, pilotFree, revision, additionalRepresentativeCents: null };
    await operate('admin-organizations-settings', change);
  }
  const organizations: Record<string, string> = {};
  const decide = (name: string, status: 'active' | 'suspended') =>
    operate('admin-organization-save', { organizationId: organizations[name], verified: false, status, color: 'cyan' });

  await setPilot(false);
  const { institutions, contracts, orders, subscriptions, payments } = server.membership;
  for (const name of ['Ida', 'Otto']) {
    const account = ids[name] ?? '';
    institutions.create(account, { name, kind: 'publisher', employees: 9, color: 'cyan' });
    organizations[name] = institutions.of(account, 0)[0]?.id ?? '';
    const payer = { account, institution: organizations[name], organization: name };
    contracts.begin({ ...payer, provider: 'stripe', cents: 300_000 }, `pi_${name}`);
  }
  for (const name of ['Anna', 'Ben', 'Cleo', 'Dora', 'Emil']) pay(server, ids[name] ?? '');
  subscriptions.confirmIdentity(ids.Ben ?? '');
  const page = async () => (await operate('admin-billing', { segment: 'accounting' })) as unknown as BillingOverview;
  const states = async () => {
    const { subscriptions = [] } = await page();
    return Object.fromEntries(
      subscriptions.map(({ organizationName, username, status }) => [organizationName ?? username, status]),
    );
  };

  goTo('2027-01-10');
  await block('Cleo', 'day');
  // Finn has the payment page open.
  const order = { account: ids.Finn ?? '', institution: null, organization: null, provider: 'stripe' } as const;
  const address = new URL(payments.order({ ...order, cents: 138 }));
  const pays = () => payments.at(address.host, address.searchParams.get('id') ?? '');
  assert.ok(pays()?.buttons.confirm);
  await block('Finn');
  await letIn('Finn');
  assert.deepEqual([pays()?.buttons, pays()?.status], [{}, 410]);

  goTo('2027-01-20');
  for (const name of ['Ben', 'Emil']) await block(name);
  await block('Dora', 'month');
  await decide('Ida', 'suspended');
  assert.deepEqual(server.membership.badges.of(ids.Ben ?? ''), { verifiedMembership: { verified: true } });
  goTo('2027-02-05');
  const rests = { Ben: 'paused', Dora: 'paused', Emil: 'paused', Ida: 'paused' };
  assert.deepEqual(await states(), { Anna: 'active', Cleo: 'active', Otto: 'active', ...rests });
  assert.deepEqual([server.membership.badges.of(ids.Ben ?? ''), (await page()).counts?.paidPrivate], [{}, 2]);
  assert.throws(() =>
    orders.pay(orders.bySecret(orders.place({ ...order, account: ids.Ben ?? '', cents: 138 })) as never),
  );
  await operate('admin-billing-cancel-subscription', { subscriptionId: contracts.of(ids.Emil ?? '')?.id });
  assert.equal((await states()).Emil, 'canceled');

  goTo('2027-02-10');
  await letIn('Ben');
  // The server looks by itself.
  await until(() => contracts.runs(contracts.of(ids.Ben ?? '')));
  goTo('2027-02-15');
  await decide('Ida', 'active');
  goTo('2027-02-25');
  await setPilot(true);
  goTo('2027-03-11');
  await operate('admin-system-backup-start', { confirmed: true });
  const { id } = await until(() => server.backups.jobs().find(({ state }) => state === 'completed'));
  await setPilot(false);
  goTo('2027-03-20');
  const lost = (await page()).invoices?.length ?? 0;
  const cancel = (name: string) =>
    server.membership.cancellations.receive(name, {
      name,
      email: `${name}@post.example`,
      reference: '',
      requested_date: '',
      reason: '',
    }).id;
  assert.equal(cancel('Anna'), 'K-000001');

  const target = join(temporary(), 'restored');
  restore(join(dataDir, 'backups'), id, target);
  await server.close();
  // Everything else is still there: only the database comes into the place of a damaged one.
  for (const end of ['-wal', '-shm']) rmSync(join(dataDir, DATABASE + end), { force: true });
  copyFileSync(join(target, DATABASE), join(dataDir, DATABASE));
  for (const isFirst of [true, false]) {
    if (!isFirst) await server.close();
    server = await start(dataDir);
    goTo('2027-03-20');
    assert.equal((await page()).invoices?.length, lost - 3, 'Dora, Ida and Otto have paid for this month');
  }
  // Anna has a number of the lost server in her mail.
  assert.deepEqual([cancel('Cleo'), cancel('Dora')], ['K-270320120000001', 'K-270320120000002']);
  goTo('2027-03-25');
  assert.equal((await page()).restingInPilot, 2);
  await setPilot(false);
  goTo('2027-04-26');

  const day = (seconds = 0) => new Date(seconds * 1000).toISOString().slice(5, 10);
  const books: Record<string, string[]> = {};
  const numbers: string[] = [];
  for (const { id, organization, username = '' } of (await page()).invoices?.toReversed() ?? []) {
    const { invoice } = await operate('admin-billing-invoice', { id });
    const who = organization ?? username;
    books[who] = [...(books[who] ?? []), `${day(invoice.period_start)} ${day(invoice.period_end)}`];
    numbers.push(invoice.number);
  }
  const always = ['01-04 02-04', '02-04 03-04', '03-04 04-04', '04-04 05-04'];
  assert.deepEqual(books, {
    Anna: always,
    Ben: ['01-04 02-04', '02-10 03-10', '03-10 04-10', '04-10 05-10'],
    Cleo: always,
    Dora: ['01-04 02-04', '02-19 03-19', '04-19 05-19'],
    Emil: ['01-04 02-04'],
    Ida: ['01-04 02-04', '02-15 03-15', '04-25 05-25'],
    Otto: ['01-04 02-04', '02-04 03-04', '04-25 05-25'],
  });
  const own = [1, 2, 3, 4, 5, 6].map((number) => `TVR-TEST-270320120000-00000${number}`);
  assert.deepEqual([numbers[0], numbers.slice(-6)], ['TVR-TEST-000001', own]);
  assert.equal(new Set(numbers).size, numbers.length);
});
