import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { StoredAnswer } from '../../../../../product-server/ai/agent-service.ts';
import { startProductServer } from '../../../../../product-server/server.ts';
import { askAs, layAccount } from '../../../../../tests/accounts.ts';
import { AI_OVERVIEW } from '../../../../../tests/ai-overview.ts';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { accessible, pictureOf } from '../../../../../tests/pictures.ts';
import { DEVELOPMENT_JOBS, DEVELOPMENT_WORKER, jobOf } from '../../../../../tests/source-jobs.ts';
import { temporary } from '../../../../../tests/temporary.ts';

const refused = { ok: false, status: 409, error: 'Inzwischen hat jemand anderes hier etwas geändert.' };
const ACTIONS = ['configure', 'credential', 'submit', 'cancel', 'inspect'].map((name) => `admin-development-${name}`);

async function open(worker: object = {}) {
  const { sourceCatalog } = DEVELOPMENT_WORKER;
  /** A page that knows the files isn't sent them again. */
  const catalogFor = (digest?: string) =>
    digest === sourceCatalog.sourceDigest ? { ...sourceCatalog, files: {} } : sourceCatalog;
  const console = await openConsole({
    page: 'ai',
    answers: {
      'admin-ai': ({ sourceDigest }: { sourceDigest?: string }) => ({
        ...AI_OVERVIEW,
        developmentWorker: { ...DEVELOPMENT_WORKER, sourceCatalog: catalogFor(sourceDigest), ...worker },
      }),
      'admin-development-detail': ({ id }: { id: string }) => ({
        job: jobOf(DEVELOPMENT_JOBS.find((job) => job.id === id) as (typeof DEVELOPMENT_JOBS)[number]),
      }),
      ...Object.fromEntries(ACTIONS.map((action) => [action, {}])),
    },
  });
  const { page, asked } = console;
  const dialog = page.locator('dialog').last();
  return {
    ...console,
    dialog,
    press: (name: string) => page.getByRole('button', { name, exact: true }).last().click(),
    says: (text: string) => dialog.getByText(text).waitFor(),
    // Waits until all dialogues are closed: one may lie above another.
    gone: () => page.waitForSelector('dialog', { state: 'detached' }),
    sent: () => asked.filter(([action]) => ACTIONS.includes(action)).map(([, fields]) => fields),
  };
}

test('a job is handed in with the files that its owner chose, and again as the same one', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, dialog, press, says, gone, sent, answers } = console;
  await page.getByRole('heading', { name: 'Eigener Entwicklungsarbeiter' }).scrollIntoViewIfNeeded();
  await inspect(console, 'develop');
  await page.setViewportSize({ width: 600, height: 980 });
  await page.locator('.developer').scrollIntoViewIfNeeded();
  await pictureOf(page, 'console-develop-narrow');
  await page.setViewportSize({ width: 1540, height: 980 });

  await press('Entwicklungsauftrag erteilen');
  await says('16 Dateien · 191.500 Bytes aus quellen-2026-08-22');
  await press('Auftrag dauerhaft einreichen');
  await says('Bitte Auftrag, gewünschtes Ergebnis');
  await page.getByLabel('Kurzer Auftragstitel').fill(' Kürzel ');
  await page.getByLabel('Was soll geändert werden').fill('Alle Tastenkürzel nennen.');
  await dialog.locator('summary').click();
  const files = dialog.locator('select');
  await files.selectOption(Object.keys(DEVELOPMENT_WORKER.sourceCatalog.files).slice(0, 17));
  await press('Auftrag dauerhaft einreichen');
  await dialog.locator('select[aria-invalid="true"]').waitFor();
  assert.deepEqual(sent(), []);
  const chosen = ['app/guide/guide.ts', 'app/guide/shortcuts.ts'];
  await files.selectOption(chosen);
  await says('2 Dateien · 18.000 Bytes');
  await accessible(page, 'dialog');
  for (const theme of ['light', 'dark']) {
    await page.evaluate((wanted) => (document.documentElement.dataset.theme = wanted), theme);
    await pictureOf(page, `console-develop-submit-${theme}`);
  }
  answers['admin-development-submit'] = refused;
  await press('Auftrag dauerhaft einreichen');
  await says('Inzwischen hat jemand');
  // Others change the source while somebody writes: the words stay, and so do the chosen files.
  const sourceCatalog = { ...DEVELOPMENT_WORKER.sourceCatalog, sourceDigest: 'cd'.repeat(32) };
  answers['admin-ai'] = { ...AI_OVERVIEW, developmentWorker: { ...DEVELOPMENT_WORKER, sourceCatalog } };
  await press('Aktuellen Stand laden');
  await dialog.getByRole('button', { name: 'Aktuellen Stand laden' }).waitFor({ state: 'detached' });
  answers['admin-development-submit'] = {};
  await press('Auftrag dauerhaft einreichen');
  await gone();
  const [first, second] = sent();
  assert.deepEqual(second, { ...(first as object), sourceDigest: sourceCatalog.sourceDigest });
  const { requestId, ...job } = first as { requestId: string };
  assert.match(requestId, /^[0-9a-f]{32}$/);
  const sourceDigest = 'ab'.repeat(32);
  assert.deepEqual(job, { title: 'Kürzel', instruction: 'Alle Tastenkürzel nennen.', files: chosen, sourceDigest });

  // A job may have arrived though its answer was lost: written again in another dialogue, it isn't paid for twice.
  async function write(answer: (typeof answers)[string]): Promise<void> {
    answers['admin-development-submit'] = answer;
    await press('Entwicklungsauftrag erteilen');
    await says('16 Dateien · 191.500 Bytes');
    await page.getByLabel('Kurzer Auftragstitel').fill('Bilder');
    await page.getByLabel('Was soll geändert werden').fill('Alle Bilder beschreiben.');
    await press('Auftrag dauerhaft einreichen');
  }
  await write({ ok: false, error: 'Server nicht erreichbar.' });
  await says('Server nicht erreichbar.');
  await press('Schließen');
  await gone();
  for (const _ of ['again', 'another one']) {
    await write({});
    await gone();
  }
  const [, , lost, again, other] = sent().map((fields) => (fields as { requestId: string }).requestId);
  assert.deepEqual([again === lost, other === lost], [true, false]);
});

test('limit and key are set in whole euros and once, and no secret stays', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, press, says, gone, sent, answers } = console;
  await press('Arbeiter & Monatslimit einstellen');
  const [limit, password] = [page.getByLabel('Monatliches internes'), page.getByLabel('Inhaberpasswort')];
  assert.equal(await limit.inputValue(), '2.5');
  for (const wrong of ['2.5', '', '0', '10001']) {
    await limit.fill(wrong);
    await press(wrong ? 'Speichern & aktivieren' : 'Speichern & pausieren');
    await says('Bitte ein ganzzahliges Euro-Limit eingeben.');
  }
  assert.deepEqual(sent(), []);
  await limit.fill('3');
  await password.fill('geheim ');
  answers['admin-development-configure'] = refused;
  await press('Speichern & aktivieren');
  await says('Inzwischen hat jemand');
  assert.equal(await password.inputValue(), '');
  answers['admin-development-configure'] = {};
  await press('Speichern & pausieren');
  await gone();
  const set = { revision: 4, monthlyLimitEuro: 3 };
  assert.deepEqual(sent(), [
    { ...set, enabled: true, password: 'geheim ' },
    { ...set, enabled: false, password: '' },
  ]);

  await press('Entwicklungszugang verwalten');
  await press('Sicher speichern');
  await says('Bitte den eigenen Projektschlüssel eingeben.');
  await page.getByLabel('Neuer Projektschlüssel').fill(' sk-1 ');
  await press('Sicher speichern');
  await gone();
  await press('Entwicklungszugang verwalten');
  await press('Entwicklungszugang entfernen');
  await gone();
  const key = { revision: 2, projectLabel: 'tivora-entwicklung' };
  assert.deepEqual(sent().slice(2), [
    { ...key, mode: 'replace', apiKey: 'sk-1' },
    { ...key, mode: 'delete', apiKey: '' },
  ]);
});

test('a proposal is only read, and each state decides what its job offers', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, dialog, press, says, gone, sent } = console;
  const openJob = (at: number) => page.getByRole('button', { name: 'Auftrag & Ergebnis öffnen' }).nth(at).click();
  const offers = () => dialog.locator('footer button').allInnerTexts();
  await openJob(0);
  await dialog.locator('summary').first().click();
  await says('<script>alert(1)</script>');
  await accessible(page, 'dialog');
  await pictureOf(page, 'console-develop-job');
  assert.deepEqual(await offers(), ['Schließen']);
  await press('Schließen');

  await openJob(2);
  await says('Unbekannter Ausgang');
  assert.deepEqual(await offers(), ['Vorhandenen Provider-Aufruf prüfen', 'Diesen Auftrag abbrechen', 'Schließen']);
  await press('Vorhandenen Provider-Aufruf prüfen');
  const response = page.getByLabel('Antwort-ID');
  for (const wrong of ['one', 'resp_a b']) {
    await response.fill(wrong);
    await press('Prüfung dauerhaft vormerken');
    await says('Bitte ausschließlich eine vorhandene Antwort-ID');
  }
  await response.fill(' resp_one ');
  await press('Prüfung dauerhaft vormerken');
  await gone();

  await openJob(1);
  await press('Diesen Auftrag abbrechen');
  await says('Bereits entstandene API-Kosten');
  await press('Diesen Auftrag abbrechen');
  await gone();
  const idOf = (at: number) => ({ id: DEVELOPMENT_JOBS[at]?.id, revision: 7 });
  assert.deepEqual(sent(), [{ ...idOf(2), responseId: 'resp_one' }, idOf(1)]);
});

test('without source nobody hands in a job, and without a service the page says so', async (t) => {
  const { available, ...sourceCatalog } = DEVELOPMENT_WORKER.sourceCatalog;
  const { page, press, close } = await open({
    sourceCatalog: { ...sourceCatalog, available: !available },
    limitations: ['Es wird nichts gesendet.'],
    jobs: [],
  });
  t.after(close);
  for (const text of ['neue Aufträge sind gesperrt.', 'Es wird nichts gesendet.', 'Noch keine Entwicklungsaufträge']) {
    await page.getByText(text).last().waitFor();
  }
  await press('Entwicklungsauftrag erteilen');
  await page.getByText('Das geprüfte Quellpaket ist noch nicht eingerichtet.', { exact: true }).waitFor();
});

test('the owner hands in a job and reads its proposal; the agent asks, and gets the answer', async (t) => {
  const source = temporary();
  mkdirSync(join(source, 'app'));
  writeFileSync(join(source, 'app/guide.ts'), 'Strg+K');
  const taken: StoredAnswer[] = [];
  /** Whether the provider has the answer. The server asks for it by itself, at any time. */
  let isThere = false;
  const server = await startProductServer({
    dataDir: temporary(),
    roles: ['Mira=owner'],
    source,
    develop: {
      model: 'groß-5',
      pricesUntil: Date.now() + 86_400_000,
      develop: async ({ files }) => ({
        proposal: {
          summary: `Gelesen: ${files[0]?.content}`,
          modelTestSummary: '',
          patches: [],
          providerShellEvidence: [],
        },
        costMicros: 0,
      }),
      look: async () => undefined,
    },
    async agent(answers) {
      const now = isThere ? answers : [];
      taken.push(...now);
      return { questions: [{ id: 'word', question: 'Welches Wort?' }], jobs: [], taken: now.map(({ id }) => id) };
    },
  });
  t.after(server.close);
  const { id, password } = await layAccount(server, 'Mira');
  const owner = askAs(server, id);
  const names = ['admin-ai', 'admin-development-detail', 'admin-agent-state', 'admin-agent-answer', ...ACTIONS];
  const { page, close } = await openConsole({
    page: 'ai',
    answers: Object.fromEntries(names.map((name) => [name, (fields: object) => owner(name, fields)])),
  });
  t.after(close);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  const gone = () => page.locator('dialog').waitFor({ state: 'detached' });
  await press('Entwicklungszugang verwalten');
  await page.getByLabel('Neuer Projektschlüssel').fill('sk-1');
  await press('Sicher speichern');
  await gone();
  await press('Arbeiter & Monatslimit einstellen');
  await page.getByLabel('Inhaberpasswort').fill(password);
  await press('Speichern & aktivieren');
  await gone();
  await press('Entwicklungsauftrag erteilen');
  await page.getByLabel('Kurzer Auftragstitel').fill('Kürzel');
  await page.getByLabel('Was soll geändert werden').fill('Alle Tastenkürzel nennen.');
  await page.locator('dialog summary').click();
  await page.locator('dialog select').selectOption('app/guide.ts');
  await press('Auftrag dauerhaft einreichen');
  await gone();
  await page.getByText('Vorschlag zur Prüfung bereit').waitFor();
  await press('Auftrag & Ergebnis öffnen');
  await page.getByText('Gelesen: Strg+K').waitFor();
  await press('Schließen');

  await press('Rückfragen & Projektchat öffnen');
  await page.getByLabel('Deine Antwort auf: Welches Wort?').fill('Ebene');
  await press('Antwort im Projekt hinterlegen');
  await page.getByText('Gespeichert · wartet auf Abholung').waitFor();
  isThere = true;
  await server.codingAgent.look();
  await page.getByText('Von Codex abgeholt').waitFor();
  assert.deepEqual(taken, [{ id: 'word', answer: 'Ebene' }]);
});
