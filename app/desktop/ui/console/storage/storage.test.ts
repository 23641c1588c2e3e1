import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { localMirror, storageReport, systemBackup } from '../../../../../tests/storage-report.ts';
import { until } from '../../../../../tests/waiting.ts';
import type { StorageReport } from '../../../../shared/console/storage-actions.ts';

const now = () => Math.floor(Date.now() / 1000);

test('an owner finds a backup, hears whether it may be trusted, stops one and begins another', async (t) => {
  const console = await openConsole({
    page: 'storage',
    answers: {
      'admin-storage': () => storageReport(now()),
      'admin-storage-recovery': { ok: false, status: 503, error: 'Gerade nicht möglich.' },
      protected: {},
    },
  });
  t.after(console.close);
  const { page, asked, answers } = console;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const sent = (action: string) => until(() => asked.findLast(([name]) => name === action)?.[1]);
  await page.waitForSelector('.backups');
  await inspect(console, 'storage');

  await page.getByLabel('Sicherungen suchen').fill('TIVORA-0.44.12');
  const rows = page.locator('.inventory tbody tr');
  await until(async () => (await rows.count()) === 1);
  await button('Prüfen & vorbereiten').click();
  await page.locator('dialog .err', { hasText: 'Gerade nicht möglich.' }).waitFor();
  await page.locator('dialog', { hasText: 'Es werden keine aktiven Dateien oder Nutzerdaten ersetzt.' }).waitFor();
  await button('Schließen').last().click();
  answers['admin-storage-recovery'] = {
    backup: { name: 'tivora-0.44.12.zip', kind: 'project', at: 1_787_330_677, bytes: 429_000_000 },
    verification: { state: 'mismatch', note: '1 von 3.918 Dateien weicht ab', sha256: 'ab'.repeat(32) },
    downloadPath: `/review.php/storage/download/${'ab'.repeat(32)}`,
    steps: ['Den Server anhalten.', 'Den Server mit „--restore“ starten.'],
  };
  await button('Prüfen & vorbereiten').click();
  await page.locator('dialog [role=alert]', { hasText: 'nicht zur Wiederherstellung verwenden' }).waitFor();
  assert.equal(await page.locator('dialog .recovery li').count(), 2);
  // In the app's own window nothing can be saved, so the protected one opens.
  await button('Ausgewählte Sicherung geschützt herunterladen').click();
  assert.deepEqual(await sent('protected'), { page: 'storage' });
  await button('Schließen').last().click();

  await button('Sicherung stoppen').click();
  assert.deepEqual(await sent('admin-system-backup-cancel'), { id: 'f'.repeat(32), confirmed: true });
  const backup = systemBackup(now());
  answers['admin-storage'] = () => storageReport(now(), { systemBackup: { ...backup, jobs: backup.jobs.slice(1) } });
  await button('Vollständige Systemsicherung anstoßen').click();
  assert.equal(await button('Sicherung anfordern').isDisabled(), true);
  await page.getByRole('checkbox').check();
  await button('Sicherung anfordern').click();
  assert.deepEqual(await sent('admin-system-backup-start'), { confirmed: true });
  await page.waitForSelector('dialog', { state: 'detached' });
});

test('orders to the PC name what they were based on, one waits at a time, and only switching on takes the password', async (t) => {
  const mirror = localMirror(now());
  const { enabled: _, ...budgets } = mirror.settings ?? assert.fail();
  let state: StorageReport['localMirror'] = mirror;
  const console = await openConsole({
    page: 'storage',
    answers: { 'admin-storage': () => storageReport(now(), state && { localMirror: state }) },
  });
  t.after(console.close);
  const { page, asked, answers } = console;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const sent = (action: string) => until(() => asked.findLast(([name]) => name === action)?.[1]);
  await page.waitForSelector('.commands');
  const open = () => page.locator('.commands button:enabled').allTextContents();
  assert.deepEqual(await open(), ['Pausieren', 'Auftrag abbrechen', 'Status aktualisieren']);

  const desired = { action: 'pause', issuedAt: now(), commandId: 'before' } as const;
  state = { ...mirror, desired };
  await button('Status aktualisieren').click();
  await button('Vormerkung zurücknehmen').waitFor();
  assert.deepEqual(await open(), ['Vormerkung zurücknehmen', 'Status aktualisieren']);
  state = { ...mirror, desired, commandExpired: true, settings: { ...budgets, enabled: false } };
  await button('Status aktualisieren').click();
  answers['admin-backup-mirror-command'] = { ok: false, status: 409, error: 'Inzwischen geändert.' };
  await button('Pausieren').click();
  await button('Bestätigen').click();
  await page.locator('dialog .err', { hasText: 'Inzwischen geändert. Nichts wurde überschrieben.' }).waitFor();
  const { jobId, revision, runNonce, snapshotId } = mirror.worker ?? assert.fail();
  const based = { jobId, revision, runNonce, snapshotId, controlRevision: 9, commandId: 'before' };
  assert.deepEqual(await sent('admin-backup-mirror-command'), { command: 'pause', confirmed: true, ...based });
  await button('Abbrechen').click();

  await button('Automatik & Sicherheitsbudgets einstellen').click();
  const field = page.getByLabel('Blöcke je Teilauftrag');
  const save = button('Einstellungen speichern');
  await field.fill('0');
  await save.click();
  await field.fill('8');
  await page.getByLabel('Automatische lokale Synchronisierung').check();
  await save.click();
  // Neither a wrong number nor a missing password was sent.
  assert.equal(
    asked.some(([name]) => name === 'admin-backup-mirror-settings'),
    false,
  );
  await page.getByLabel('Zum erstmaligen Einschalten dein Inhaberpasswort').fill('Mira mag Tee');
  await save.click();
  const { revision: saved, ...values } = budgets;
  assert.deepEqual(await sent('admin-backup-mirror-settings'), {
    revision: saved,
    values: { ...values, batchObjects: 8, enabled: true },
    password: 'Mira mag Tee',
  });
});
