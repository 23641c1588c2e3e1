import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { OperatingActions, OperatingGroup, OperatingValues } from '../app/shared/console/operating-actions.ts';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { layAccount } from '../tests/accounts.ts';
import { openAlone } from '../tests/endpoint.ts';
import { signInCookie } from './page-sign-in.ts';
import { openLayers } from './server-actions.ts';

const DAY = 86_400_000;

async function open() {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner']);
  const { ask, accounts } = server;
  const [mira, jonas] = [await layAccount(server, 'Mira'), await layAccount(server, 'Jonas')];
  const read = async () => {
    const { token } = accounts.signIn(mira.id);
    return (await ask('admin-feature-center', {}, token)) as unknown as OperatingActions['admin-feature-center']['out'];
  };
  async function set(group: OperatingGroup, changes: OperatingValues) {
    const { groups, settings } = await read();
    const values = Object.fromEntries(Object.keys(groups[group].fields).map((key) => [key, settings[key]]));
    const fields = { group, revision: settings.revision, values: { ...values, ...changes } as OperatingValues };
    return ask('admin-feature-save', fields, accounts.signIn(mira.id).token);
  }
  return { ...server, jonas, read, set };
}

test('sign-ins last as long as the owner says, and one that has ended stays so', async () => {
  const { accounts, jonas, set, pass } = await open();
  const { token, user } = accounts.signIn(jonas.id);
  assert.deepEqual(user.session, { preview: false, untilLogout: true });
  pass(29 * DAY);
  await set('sessions', { sessionDays: 30 });
  assert.deepEqual(accounts.memberOf(token)?.session, { preview: false, untilLogout: false, lifetimeDays: 30 });
  pass(DAY);
  assert.equal(accounts.memberOf(token), undefined);
  await set('sessions', { sessionDays: 0 });
  assert.equal(accounts.memberOf(token), undefined);
});

test('one device too many ends the oldest sign-in', async () => {
  const { accounts, jonas, set, pass } = await open();
  const signIn = () => {
    pass(1000);
    return accounts.signIn(jonas.id).token;
  };
  const before = [signIn(), signIn(), signIn()];
  for (const token of before) accounts.memberOf(token);
  await set('sessions', { sessionDevices: 2 });
  const known = (tokens: readonly string[]) => tokens.map((token) => accounts.memberOf(token)?.username);
  assert.deepEqual(known(before), ['Jonas', 'Jonas', 'Jonas']);
  assert.deepEqual(known([...before, signIn()]), [undefined, undefined, 'Jonas', 'Jonas']);
});

test('cookies and the monitor follow their settings', async () => {
  const { settings, monitor, set } = await open();
  await set('sessions', { cookieDays: 7 });
  assert.match(signInCookie('a', settings)['Set-Cookie'] ?? '', /Max-Age=604800;/);
  await set('monitoring', { monitorSeconds: 300, slowMs: 500 });
  assert.deepEqual(monitor.now(), { services: {}, slowMs: 500, staleAfterSeconds: 900 });
  // The next round still comes as it was set when the last one began.
  await monitor.look(() => Promise.reject(new Error('Offline')));
  await set('monitoring', { monitorSeconds: 30, slowMs: 500 });
  assert.equal(monitor.now().staleAfterSeconds, 900);
});

test('a window that ends before it begins is refused, and so is what nothing here can do', async () => {
  const { set } = await open();
  const hours = { systemBackupWindowStartMinute: 1320, systemBackupWindowEndMinute: 360 };
  assert.equal((await set('backup', hours)).error, 'Das Ende des Sicherungsfensters muss nach dem Beginn liegen.');
  assert.equal((await set('backup', { systemBackupAutomaticEnabled: true })).status, 403);
  const stands = [await set('recovery', {}), await set('recovery', { recoveryEnabled: true })];
  assert.deepEqual(
    stands.map(({ status }) => status),
    [200, 400],
  );
});

test('the catalogue names everything that operators can do', async () => {
  const { catalog } = await (await open()).read();
  assert.deepEqual(
    catalog.filter(({ controls }) => !controls),
    [],
  );
  const placeOf = (label: string) => catalog.filter(({ controls }) => controls.includes(label)).map(({ page }) => page);
  assert.deepEqual(placeOf('Verwaltungsrolle ändern'), ['users']);
  for (const [label, page] of [
    ['Zahlungen erstatten', 'accounting'],
    ['Kündigungen bearbeiten', 'accounting'],
    ['Zahlungskonflikte abschließen', 'accounting'],
    ['Authenticator einrichten', 'security-authenticator'],
    ['Arbeitsstand veröffentlichen', 'development'],
    ['Anmeldedauer', 'users'],
    ['Sicherungsfenster, Beginn', 'storage'],
    ['Entstörung', 'system'],
  ] as const) {
    assert.deepEqual(placeOf(label), [page], label);
  }
});
