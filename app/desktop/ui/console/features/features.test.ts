import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import { FEATURE_IDS, featureOf, PROPOSAL } from '../../../../shared/levels/features.ts';
import { LEVEL_GROUPS } from '../../../../shared/levels/levels.ts';

const AT = 1_787_370_480;

test('an owner ticks what each level may do, by box, by column and by the proposal', async (t) => {
  const actions = FEATURE_IDS.map((id) => {
    const { label, minimum } = featureOf(id);
    return { id, label, minimum, basic: minimum === 0 };
  });
  const console = await openConsole({
    page: 'levels',
    answers: {
      'admin-level-access': {
        enabled: false,
        version: 3,
        updated: AT,
        groups: LEVEL_GROUPS,
        actions,
        matrix: PROPOSAL,
      },
    },
  });
  t.after(console.close);
  const { page, asked } = console;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.waitForSelector('.level-grid');
  await inspect(console, 'levels');
  await button('Alle Funktionen sperren').click();
  await button('Vorschlag wiederherstellen').click();
  await button('Alle aus · Gold').click();
  await page.getByLabel('Fotos hochladen und teilen · Grün').check();
  await page.check('[name=enabled]');
  await button('Einstellungen speichern').click();
  const saved = () => asked.find(([action]) => action === 'admin-level-save')?.[1];
  await until(() => saved() !== undefined);
  assert.deepEqual(saved(), {
    enabled: true,
    version: 3,
    matrix: {
      ...PROPOSAL,
      green: { ...PROPOSAL.green, photos: true },
      gold: Object.fromEntries(FEATURE_IDS.map((id) => [id, false])),
    },
  });

  // Two clicks, and no member can post: whoever does that is asked first, unless the levels' gates are off.
  const saves = () => asked.filter(([action]) => action === 'admin-level-save').length;
  await page.getByText('Einstellungen gespeichert.').waitFor();
  await button('Alle Funktionen sperren').click();
  await page.check('[name=enabled]');
  await button('Einstellungen speichern').click();
  await page.locator('dialog').getByText(featureOf('photos').label).waitFor();
  await inspect(console, 'levels-question');
  await button('Abbrechen').click();
  await page.getByText('Nichts wurde gespeichert.').waitFor();
  assert.equal(saves(), 1);
  await button('Einstellungen speichern').click();
  await button('Für alle sperren').click();
  await until(() => saves() === 2);
  await page.getByText('Einstellungen gespeichert.').waitFor();
  await button('Alle Funktionen sperren').click();
  await button('Einstellungen speichern').click();
  await until(() => saves() === 3);
});

test('a key stays in its field until it is saved, and is never shown', async (t) => {
  const console = await openConsole({
    page: 'addresses',
    answers: {
      'admin-address': { enabled: false, configured: true, monthlyLimit: 1000 },
      'admin-address-save': { ok: false, status: 409, error: 'Dieser Server ist mit keinem Adressdienst verbunden.' },
    },
  });
  t.after(console.close);
  const { page, answers } = console;
  const save = page.getByRole('button', { name: 'Einstellung speichern' });
  await page.fill('[name=key]', 'geheim');
  await inspect(console, 'addresses');
  await save.hover();
  const explanation = page.locator('#admin-help-tip:popover-open');
  await explanation.waitFor();
  await save.click();
  await page.waitForSelector('.addresses .status.err');
  // Anyone who sends something reads what becomes of it, so no explanation covers it. A refusal is no fault of the
  // page.
  const mark = await page.locator('[data-page=addresses]').getAttribute('aria-label');
  assert.deepEqual([await explanation.count(), mark?.includes('Fehler')], [0, false]);
  assert.equal(await page.inputValue('[name=key]'), 'geheim');
  answers['admin-address-save'] = {};
  await save.click();
  await page.getByText('Einstellung gespeichert.').waitFor();
  assert.equal(await page.inputValue('[name=key]'), '');
});

test('only what goes on asks for the owner’s password', async (t) => {
  const settings = { releaseMailEnabled: true, releaseMailAppEnabled: false, releaseMailWebEnabled: false };
  const eligibility = {
    allowed: false,
    reason: 'made up',
    build: '1.9.1',
    at: AT,
    components: { pcapp: { changed: true } },
  };
  const console = await openConsole({
    page: 'mail',
    answers: {
      'admin-mail': {
        transport: 'Datei auf diesem Server',
        note: 'Tivora verschickt nur, was jemand angefordert oder bestellt hat.',
        addresses: [{ address: 'mail.jsonl', purpose: 'Postausgang aller Mails', source: 'Ordner dieses Servers' }],
        services: [{ label: 'Postausgang', status: 'Bereit', at: AT }],
        releaseNews: {
          settings,
          revision: 7,
          eligibility,
          applies: 'Bestellt haben die Neuigkeiten: 1.208 Mitglieder.',
        },
      },
    },
  });
  t.after(console.close);
  const { page, asked } = console;
  await page.getByText('Kein bestätigter Grund übermittelt').waitFor();
  await inspect(console, 'mail');
  await page.getByRole('button', { name: 'Versand einstellen' }).click();
  const password = page.locator('dialog [name=password]');
  assert.equal(await password.isVisible(), false);
  await page.check('[name=releaseMailAppEnabled]');
  await password.fill('Mira mag Tee');
  await page.uncheck('[name=releaseMailAppEnabled]');
  await page.check('[name=releaseMailAppEnabled]');
  assert.equal(await password.inputValue(), '');
  await password.fill('Mira mag Tee');
  await inspect(console, 'mail-edit');
  await page.getByRole('button', { name: 'Speichern', exact: true }).click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(asked.find(([action]) => action === 'admin-feature-save')?.[1], {
    group: 'releaseMail',
    revision: 7,
    values: { ...settings, releaseMailAppEnabled: true },
    password: 'Mira mag Tee',
  });
});
