import assert from 'node:assert/strict';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';
import { giveDevice } from '../../../../../tests/own-browser.ts';
import { temporary } from '../../../../../tests/temporary.ts';
import { until } from '../../../../../tests/waiting.ts';
import { MAKER_HOST, PRODUCT_HOST } from '../../../../shared/build-settings.ts';
import { checkUri, placeOf } from './qr.ts';

const URI =
  'otpauth://totp/Tivora:Control%20Room%20mira.w?secret=J5XW4ZDFOJTHK3BAMJSXG5DFNZTA&issuer=Tivora&algorithm=SHA1&digits=6&period=30';
const CODES = ['k7mw-4tqd', 'p2hx-9fra', 'c6zn-3vje', 'w8sb-5kyu', 'd4rt-7gma', 'x9qf-2hpe', 'j3vc-8wnz', 'b5ky-6dsr'];
const SETUP = { setup: { otpauth: URI, secret: 'J5XW4ZDFOJTHK3BAMJSXG5DFNZTA', recoveryCodes: CODES } };
const WRONG = { ok: false, status: 400, error: 'Der Code aus der Authenticator-App stimmt nicht.' };
const STATUS = {
  enabled: true,
  authenticatorEnabled: true,
  required: false,
  recoveryRemaining: 8,
  verifiedUntil: 1_787_420_472,
  canDisable: true,
  passkeyOnly: false,
  passkeysAvailable: true,
  passkeys: [] as object[],
  passkeyManagementRequiresAuthenticator: true,
  canConfigurePasskeyManagement: false,
  canEnableAuthenticator: false,
  canDisableAuthenticator: false,
  mandatory: false,
};
const PASSKEYS = [
  { credentialId: 'AQ', label: 'Windows-PC', createdAt: 1_773_480_000, lastUsedAt: 1_787_400_000 },
  { credentialId: 'Ag', label: '', createdAt: 1_773_480_000 },
];
const admin = (twoFactor: object) => ({
  role: 'owner',
  permissions: { effective: {}, revision: 'a' },
  pages: ['security'],
  twoFactor,
  displaySettings: {},
});
const OPEN = admin({ required: false, setupRequired: false });

async function open(content: Partial<ConsoleContent> & { readonly twoFactor?: object } = {}) {
  const { twoFactor = {}, ...rest } = content;
  const answers = {
    'admin-status': OPEN,
    'admin-twofactor-status': { twoFactor: { ...STATUS, ...twoFactor } },
    ...content.answers,
  };
  const console = await openConsole({ page: 'security-authenticator', ...rest, answers });
  const sent = (action: string) => console.asked.filter(([name]) => name === action).map(([, fields]) => fields);
  return { ...console, sent };
}
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('only what our server sends becomes a picture, and there is white around it', () => {
  checkUri(URI);
  const change = (from: string, to: string) => URI.replace(from, to);
  for (const [uri, message] of [
    [change('%20', ' '), /ungültig/],
    [change('mira', 'mirä'), /ungültig/],
    [change('%20', '%2'), /ungültig/],
    [`${URI}${'0'.repeat(2048)}`, /ungültig/],
    [undefined, /ungültig/],
    [change('otpauth:', 'https:'), /passt nicht/],
    [change('totp', 'hotp'), /passt nicht/],
    [change('Control%20Room%20mira.w', ''), /passt nicht/],
    [change('%20', '%07'), /passt nicht/],
    [change('=Tivora', '=tivora'), /passt nicht/],
    [change('SHA1', 'SHA256'), /passt nicht/],
    [change('digits=6', 'digits=8'), /passt nicht/],
    [change('period=30', 'period=60'), /passt nicht/],
    [change('J5XW4ZDFOJTHK3BAMJSXG5DFNZTA', 'J5XW4ZDFOJTHK3B'), /passt nicht/],
    [change('J5XW', 'j5xw'), /passt nicht/],
    [`${URI}&period=30`, /passt nicht/],
    [`${URI}&image=x`, /passt nicht/],
    [`${URI}#`, /passt nicht/],
  ] as const) {
    assert.throws(() => checkUri(uri), { message }, uri);
  }
  for (const [count, size, start] of [
    [21, 9, 49],
    [37, 6, 33],
    [45, 5, 31],
    [97, 2, 47],
    [177, 1, 55],
  ] as const) {
    assert.deepEqual(placeOf(count), { size, start });
  }
  assert.throws(() => placeOf(181));
});

test('whoever has to protect their access first scans, keeps the codes, and is in with the first code', async (t) => {
  const setupRequired = { required: true, setupRequired: true };
  const console = await open({
    answers: { 'admin-status': admin(setupRequired), 'admin-twofactor-begin': SETUP, 'admin-twofactor-enable': WRONG },
    twoFactor: { enabled: false, required: true, mandatory: true },
  });
  t.after(console.close);
  const { page, sent, answers } = console;
  const field = page.locator('.door [name=code]');
  await page.waitForSelector('canvas');
  await inspect(console, 'enrol');
  const download = page.waitForEvent('download');
  await button(page, 'Codes als Datei speichern').click();
  const path = join(temporary(), 'codes.txt');
  await (await download).saveAs(path);
  const file = readFileSync(path, 'utf8');
  const last = 'Jeder Code ist nur einmal gültig. Sicher und getrennt vom Gerät aufbewahren.';
  assert.equal(file, ['Tivora · Wiederherstellungscodes', '', ...CODES, '', last, ''].join('\n'));

  await field.pressSequentially('38a2 9104');
  assert.equal(await field.inputValue(), '382910');
  await field.press('Enter');
  assert.equal(sent('admin-twofactor-enable').length, 0, 'the codes may be lost');
  await page.getByRole('checkbox').check();
  await page.getByText(WRONG.error).waitFor();
  assert.deepEqual(sent('admin-twofactor-enable'), [{ code: '382910', codesSaved: true }]);
  assert.equal(await field.inputValue(), '');
  answers['admin-twofactor-enable'] = () => {
    answers['admin-status'] = OPEN;
    answers['admin-twofactor-status'] = { twoFactor: STATUS };
    return {};
  };
  // The very same digits may be right by now, so they are sent again.
  await field.fill('382910');
  await page.waitForSelector('.door', { state: 'detached' });
  assert.equal(sent('admin-twofactor-begin').length, 1);
});

test('a locked console opens by a code, by a recovery code, or because it was unlocked in another window', async (t) => {
  const locked = admin({ required: true, setupRequired: false });
  const console = await open({
    answers: { 'admin-status': locked, 'admin-twofactor-verify': WRONG },
    twoFactor: { required: true },
  });
  t.after(console.close);
  const { page, sent, answers } = console;
  const field = page.locator('.door [name=code]');
  await field.waitFor();
  assert.equal(await field.evaluate((input) => input === document.activeElement), true);
  await field.fill('4710');
  await inspect(console, 'unlock');
  assert.equal(await page.locator('#admin-help-tip').count(), 0, 'an explanation covers the other ways in');
  assert.equal(
    await page.getByRole('link').getAttribute('href'),
    `https://${PRODUCT_HOST}/control-room/?page=security#security`,
  );
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await field.fill('471082');
  await page.getByText(WRONG.error).waitFor();
  await page.getByText('Kein Zugriff auf den Authenticator?').click();
  await page.fill('[name=recovery-code]', ' K7MW 4tqd ');
  await button(page, 'Mit Wiederherstellungscode bestätigen').click();
  await until(() => sent('admin-twofactor-verify').length === 2);
  assert.deepEqual(sent('admin-twofactor-verify'), [{ code: '471082' }, { recoveryCode: ' K7MW 4tqd ' }]);
  answers['admin-status'] = OPEN;
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.waitForSelector('.door', { state: 'detached' });

  // The server has unlocked, and only its answer was lost: no other code is needed.
  const known = answers['admin-twofactor-status'] as object;
  answers['admin-status'] = locked;
  await page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-twofactor-required')));
  await field.waitFor();
  answers['admin-twofactor-verify'] = () => {
    answers['admin-status'] = OPEN;
    answers['admin-twofactor-status'] = { twoFactor: { required: false } };
    return { ok: false, error: 'Server nicht erreichbar.' };
  };
  await field.fill('382910');
  await page.waitForSelector('.door', { state: 'detached' });
  answers['admin-twofactor-status'] = known as never;

  // Without an answer about the account, both kinds of code are offered.
  answers['admin-status'] = locked;
  answers['admin-twofactor-status'] = { ok: false, status: 500, error: 'Serverfehler' };
  await page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-twofactor-required')));
  await field.waitFor();
  assert.equal(await page.getByText('Kein Zugriff auf den Authenticator?').count(), 1);

  // The second factor was reset at the server's start, so nobody has a code for it: setting up a new one is offered.
  answers['admin-status'] = admin({ required: true, setupRequired: true });
  answers['admin-twofactor-status'] = { twoFactor: { ...STATUS, enabled: false, required: true } };
  answers['admin-twofactor-verify'] = WRONG;
  answers['admin-twofactor-begin'] = SETUP;
  await field.fill('382910');
  await page.getByRole('heading', { name: 'Authenticator einrichten', level: 1 }).waitFor();
});

test('one’s own access is locked, renewed and switched off; in the app no device is asked', async (t) => {
  const console = await open({ twoFactor: { passkeys: PASSKEYS, canDisableAuthenticator: true } });
  t.after(console.close);
  const { page, sent, answers } = console;
  await button(page, 'Control Room jetzt sperren').waitFor();
  assert.equal(await page.getByRole('link', { name: 'Passkey-Einstellungen im Browser öffnen' }).count(), 1);
  await inspect(console, 'security');
  answers['admin-twofactor-recovery'] = { recoveryCodes: CODES };
  await page.getByText('Neue Wiederherstellungscodes erstellen').click();
  await page.locator('.renewal, [data-state-key=renewal]').locator('[name=code]').fill('123456');
  await button(page, 'Sicher gespeichert · schließen').waitFor();
  const mayClose = () =>
    page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-may-close', { cancelable: true })));
  assert.equal(await mayClose(), false, 'nobody sees the codes again');
  await button(page, 'Sicher gespeichert · schließen').click();
  await page.locator('.kept').waitFor({ state: 'detached' });
  assert.equal(await mayClose(), true);
  await page.getByText('Zwei-Faktor-Schutz deaktivieren', { exact: true }).click();
  const off = page.locator('[data-state-key=switch-off]');
  await off.locator('[name=code]').fill('123456');
  await page.getByText('Bitte die Deaktivierung ausdrücklich bestätigen.').waitFor();
  assert.equal(sent('admin-twofactor-disable').length, 0);
  await off.getByRole('checkbox').check();
  await off.locator('[name=code]').fill('123456');
  await until(() => sent('admin-twofactor-disable').length === 1);

  await page.locator('[data-control-page=security-password]').click();
  await page.getByRole('link', { name: 'Passwort im Tivora-Konto ändern ↗' }).waitFor();
  await inspect(console, 'password');
});

test('the way to one’s password stays at the address where one is signed in', async (t) => {
  const console = await open({ page: 'security-password', origin: `https://${MAKER_HOST}` });
  t.after(console.close);
  const link = console.page.getByRole('link', { name: 'Passwort im Tivora-Konto ändern ↗' });
  assert.equal(await link.getAttribute('href'), `https://${MAKER_HOST}/konto.html#account-password-settings`);
});

test('where passkeys work, they are added with a code, named, and removed', async (t) => {
  const console = await open({ page: 'security-passkey', origin: `https://${PRODUCT_HOST}` });
  t.after(console.close);
  const { page, sent, answers } = console;
  await giveDevice(page);
  await page.getByText('Passkey einrichten').click();
  answers['admin-twofactor-enable'] = ({ passkeyOperation }: { passkeyOperation: string }) =>
    passkeyOperation === 'enroll-options'
      ? {
          challengeToken: 'one',
          publicKey: {
            challenge: 'AAAA',
            rp: { id: PRODUCT_HOST, name: 'Tivora' },
            user: { id: 'AQID', name: 'mira', displayName: 'mira' },
            pubKeyCredParams: [{ type: 'public-key', alg: -7 }],
          },
        }
      : {};
  await page.fill('[name=passkey-label]', ' Windows-PC ');
  const code = page.locator('[data-state-key=new-passkey] [name=code]');
  await code.fill('123456');
  assert.equal(sent('admin-twofactor-enable').length, 0, 'a device is asked next');
  answers['admin-twofactor-status'] = { twoFactor: { ...STATUS, passkeys: PASSKEYS } };
  await code.press('Enter');
  await page.getByText('2 Passkeys eingerichtet.').waitFor();
  const [asked, finished] = sent('admin-twofactor-enable');
  assert.deepEqual(asked, { passkeyOperation: 'enroll-options', label: 'Windows-PC', code: '123456' });
  assert.deepEqual([finished?.challengeToken, finished?.label], ['one', 'Windows-PC']);

  await page.getByText('Windows-PC', { exact: true }).click();
  await inspect(console, 'passkeys');
  await page.locator('.rename [name=code]').nth(1).fill('654321');
  await button(page, 'Namen speichern').first().click();
  await until(() => sent('admin-twofactor-recovery').length === 1);
  assert.deepEqual(sent('admin-twofactor-recovery'), [
    { passkeyOperation: 'rename', credentialId: 'AQ', label: 'Windows-PC', code: '654321' },
  ]);

  // The last passkey can't be removed while nothing else confirms.
  const alone = { passkeys: PASSKEYS.slice(0, 1), passkeyManagementRequiresAuthenticator: false };
  answers['admin-twofactor-status'] = { twoFactor: { ...STATUS, ...alone } };
  await page.locator('[data-page=security-authenticator]').click();
  await page.locator('[data-page=security-passkey]').click();
  await page.getByText('Windows-PC', { exact: true }).click();
  await page.getByText(/Füge einen weiteren Passkey hinzu/).waitFor();
  assert.equal(await page.getByRole('button', { name: /Passkey entfernen/ }).count(), 0);

  // Anyone who works on this host is a stranger on the others, so the links stay on it.
  answers['admin-status'] = { ok: false, status: 401, error: 'Anmeldung abgelaufen.' };
  await page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-twofactor-required')));
  const signIn = page.getByRole('link', { name: 'Zur sicheren Anmeldung' });
  assert.match((await signIn.getAttribute('href')) ?? '', new RegExp(`^https://${PRODUCT_HOST}/control-login`));
  assert.equal(await button(page, 'Geschützten Control Room in der App öffnen').count(), 0);
});
