import assert from 'node:assert/strict';
import { test } from 'node:test';
import { catalogueOf, stepsOf } from '../../../../../product-server/console/function-catalogue.ts';
import { inspect, openConsole, published } from '../../../../../tests/console.ts';
import type { SiteDiscovery } from '../../../../shared/console/discovery-actions.ts';
import type { FeatureCenter } from '../../../../shared/console/operating-actions.ts';
import { type ConsolePage, PAGE_KEYS } from '../../../../shared/console/pages.ts';
import { pageFile } from '../../../../shared/site-pages.ts';
import { inEachLanguage, LANGUAGES } from '../../../../shared/texts/language.ts';

const AT = 1_787_370_480;
const pages = PAGE_KEYS.filter((page): page is ConsolePage => !['storage', 'library'].includes(page));
const days = { type: 'number', unit: 'Tage', min: 0, max: 3650 } as const;
const time = { type: 'number', display: 'time' } as const;
const milliseconds = { type: 'number', unit: 'Millisekunden', min: 3000, max: 60_000 } as const;

const settings = {
  revision: 7,
  sessionDays: 0,
  pollMs: 5000,
  slowMs: 3000,
  releaseMailEnabled: false,
  recoveryEnabled: false,
  systemBackupAutomaticEnabled: false,
  systemBackupWindowStartMinute: 0,
  systemBackupWindowEndMinute: 1439,
};
const center: FeatureCenter = {
  catalog: catalogueOf(pages),
  groups: {
    backup: {
      title: 'Systemsicherungen',
      fields: {
        systemBackupAutomaticEnabled: { label: 'Automatisch', type: 'boolean' },
        systemBackupWindowStartMinute: { label: 'Fenster ab', ...time },
        systemBackupWindowEndMinute: { label: 'Fenster bis', ...time },
      },
    },
    recovery: {
      title: 'Entstörung',
      fields: { recoveryEnabled: { label: 'Selbstständig beheben', type: 'boolean', readOnly: true } },
    },
    control: { title: 'Anzeige der Verwaltung', fields: { pollMs: { label: 'Abstand', ...milliseconds } } },
    sessions: { title: 'Anmeldungen', fields: { sessionDays: { label: 'Anmeldedauer', ...days } } },
    monitoring: { title: 'Dienstüberwachung', fields: { slowMs: { label: 'Langsam ab', ...milliseconds } } },
    releaseMail: { title: 'Neuigkeiten', fields: { releaseMailEnabled: { label: 'Versenden', type: 'boolean' } } },
  },
  settings,
  humanOperation: stepsOf(pages),
  limits: ['Nichts repariert sich von selbst.'],
  backupPolicyCapability: { windowEditable: true },
  at: AT,
};

test('an owner finds a function and sets how long sign-ins last', async (t) => {
  const changed = { ...settings, revision: 8, sessionDays: 30 };
  const console = await openConsole({ page: 'feature-center', answers: { 'admin-feature-center': { ...center } } });
  t.after(console.close);
  const { page, answers, asked } = console;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.waitForSelector('.functions');
  await inspect(console, 'features');
  assert.equal(await page.getByText('Versenden', { exact: true }).count(), 0);

  await page.fill('[aria-label="Funktionskatalog durchsuchen"]', 'VERWALTUNGSROLLE');
  assert.deepEqual(await page.locator('.functions h3').allInnerTexts(), ['Nutzerverwaltung']);
  await button('Nutzerverwaltung: hier einstellen').click();
  await page.fill('[name=sessionDays]', '30');
  await inspect(console, 'setting');
  answers['admin-feature-save'] = { ok: false, status: 409, error: 'Inzwischen geändert.' };
  await button('Speichern').click();
  await page.getByText('Deine noch offenen Eingaben werden nicht überschrieben.').waitFor();
  assert.equal(await page.inputValue('[name=sessionDays]'), '30');
  // Somebody else's changes are there, and one's own choice is set in them again.
  answers['admin-feature-center'] = { ...center, settings: { ...center.settings, sessionDays: 9, revision: 8 } };
  await button('Aktuellen Stand laden').click();
  await page.getByText('wieder eingetragen, aber noch nicht gespeichert').waitFor();
  assert.equal(await page.inputValue('[name=sessionDays]'), '30');
  answers['admin-feature-save'] = { settings: changed, applies: 'Gilt sofort.' };
  answers['admin-feature-center'] = { ...center, settings: changed };
  await button('Speichern').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  await page.getByText('Gilt sofort.').waitFor();
  await page.getByText('30 Tage').waitFor();
  const saves = asked.filter(([action]) => action === 'admin-feature-save');
  assert.deepEqual(saves.at(-1)?.[1], { group: 'sessions', revision: 8, values: { sessionDays: 30 } });

  answers['admin-feature-center'] = { ok: false, status: 500, error: 'Serverfehler.' };
  await button('Bestand neu laden').click();
  await page.getByText('Bestand momentan nicht bestätigt: Serverfehler. Letzte Werte bleiben sichtbar.').waitFor();
  await page.getByText('30 Tage').waitFor();
  const controlApp = { version: '0.2.2', url: '/control.zip', sha256: 'a'.repeat(64), verifiedAt: AT };
  answers['admin-feature-center'] = { ...center, preview: true, controlApp };
  await button('Bestand neu laden').click();
  await button('Zum geschützten Download im Control Room').waitFor();
  await button('Anmeldungen einstellen').click();
  assert.ok(await button('Nur Vorschau · Speichern gesperrt').isDisabled());
});

test('backups begin by themselves with the owner’s password, and in a window that ends after its beginning', async (t) => {
  const saved = { 'admin-feature-save': { settings, applies: 'Gilt sofort.' } };
  const console = await openConsole({
    page: 'feature-center',
    answers: { 'admin-feature-center': { ...center }, ...saved },
  });
  t.after(console.close);
  const { page, asked } = console;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByText('23:59 · Europe/Berlin').waitFor();
  await button('Systemsicherungen einstellen').click();
  const password = page.locator('dialog [name=password]');
  assert.equal(await password.isVisible(), false);
  await page.check('[name=systemBackupAutomaticEnabled]');
  await password.fill('Mira mag Tee');
  await page.fill('[name=systemBackupWindowStartMinute]', '22:00');
  await page.fill('[name=systemBackupWindowEndMinute]', '06:00');
  await inspect(console, 'backup-setting');
  await button('Speichern').click();
  await page.locator('dialog').getByText('Das Ende des Sicherungsfensters muss nach dem Beginn liegen.').waitFor();
  await password.fill('Mira mag Tee');
  await page.fill('[name=systemBackupWindowEndMinute]', '23:30');
  await button('Speichern').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  // Settings that can't be changed are sent all the same.
  await button('Entstörung einstellen').click();
  await button('Speichern').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  const sent = asked.filter(([action]) => action === 'admin-feature-save').map(([, fields]) => fields);
  const hours = { systemBackupWindowStartMinute: 1320, systemBackupWindowEndMinute: 1410 };
  const values = { systemBackupAutomaticEnabled: true, ...hours };
  assert.deepEqual(sent, [
    { group: 'backup', revision: 7, values, password: 'Mira mag Tee' },
    { group: 'recovery', revision: 7, values: { recoveryEnabled: false } },
  ]);
});

const TEXTS = { keywords: 'websites, chat', title: '', description: 'Mitreden, wo andere dasselbe lesen.' };
const FOUND = { title: true, description: true, canonical: true, hreflang: true };
const discovery: SiteDiscovery = {
  settings: {
    revision: 12,
    updatedAt: AT,
    languages: inEachLanguage(() => TEXTS),
    blockchain: { enabled: false, publicProofs: false, purpose: '', network: 'undecided' },
  },
  canEdit: true,
  inspection: {
    scope: 'Geprüft wird, was der Server ausliefert.',
    at: AT,
    pages: LANGUAGES.map((language) => {
      const isWhole = language !== 'fr';
      const checks = { ...FOUND, description: isWhole };
      return { language, file: pageFile('index', language), health: isWhole ? 'ok' : 'attention', checks };
    }),
  },
  at: AT,
};

test('texts for search engines outlive a conflict, and go only when their writer says so', async (t) => {
  const conflict = { ok: false, status: 409, error: 'Inzwischen geändert.' };
  const answers = { 'admin-site-discovery': { ...discovery }, 'admin-site-discovery-save': conflict };
  const console = await openConsole({ page: 'seo', answers });
  t.after(console.close);
  const { page, asked } = console;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.fill('[name=title-fr]', 'Des échanges');
  const languagesThen = { ...discovery.settings.languages, fr: { ...TEXTS, title: 'Échanger' } };
  const byOthers = { ...discovery, settings: { ...discovery.settings, revision: 13, languages: languagesThen } };
  console.answers['admin-site-discovery'] = byOthers;
  await button('Einstellungen speichern').click();
  await page.getByText('Deine Eingaben bleiben erhalten.').waitFor();
  await page.getByText('Änderungsstand 13').waitFor();
  await inspect(console, 'seo');
  const sent = asked.find(([action]) => action === 'admin-site-discovery-save')?.[1];
  const languages = { ...discovery.settings.languages, fr: { ...TEXTS, title: 'Des échanges' } };
  assert.deepEqual(sent, { section: 'seo', revision: 12, languages });
  await button('Einstellungen speichern').click();
  await page.getByText('Inzwischen wurde geändert: Français · Startseitentitel').waitFor();
  await button('Aktuellen Stand laden').click();
  await button('Meine Eingaben weiter bearbeiten').click();
  assert.equal(await page.inputValue('[name=title-fr]'), 'Des échanges');
  await button('Aktuellen Stand laden').click();
  await button('Eingaben verwerfen & aktuellen Stand laden').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.equal(await page.inputValue('[name=title-fr]'), 'Échanger');

  // Some hosts hand over what they have loaded.
  const newer = { ...discovery, settings: { ...discovery.settings, revision: 13 } };
  await published(page, 'TivoraAdminSiteDiscovery');
  const drawn = await page.evaluate(
    ([state, newer]) => {
      type Render = (...given: unknown[]) => { update(reply: unknown): boolean };
      const here = globalThis as unknown as { readonly TivoraAdminSiteDiscovery: { readonly render: Render } };
      const place = document.createElement('main');
      const view = here.TivoraAdminSiteDiscovery.render(place, state, { page: 'seo', role: 'owner' });
      const taken = view.update(newer);
      place.querySelector('form')?.setAttribute('data-unsaved', 'true');
      return [taken, view.update(state), place.textContent.includes('Änderungsstand 13')];
    },
    [discovery, newer],
  );
  assert.deepEqual(drawn, [true, false, true]);
});

test('the plan for blockchains is read by administrators, and changed by nobody but owners', async (t) => {
  const answers = { 'admin-site-discovery': { ...discovery, canEdit: false } };
  const console = await openConsole({ page: 'blockchain', role: 'admin', answers });
  t.after(console.close);
  await console.page.getByText('Nicht implementiert · gesperrt').waitFor();
  assert.equal(await console.page.locator('.admin-view :is(textarea, select, .btn):enabled').count(), 0);
  await inspect(console, 'blockchain');
});
