import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createFetch } from '../../../../../platform/network/client.ts';
import { systemClock } from '../../../../../platform/time/clock.ts';
import { startProductServer } from '../../../../../product-server/server.ts';
import { askAs, layAccount } from '../../../../../tests/accounts.ts';
import { AI_OVERVIEW } from '../../../../../tests/ai-overview.ts';
import { type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';
import { accessible } from '../../../../../tests/pictures.ts';
import { temporary } from '../../../../../tests/temporary.ts';
import { until } from '../../../../../tests/waiting.ts';
import { OFFICIAL_CHAT } from '../../../../shared/build-settings.ts';
import type { HelpAnswer } from '../../../../shared/support/help.ts';
import { createHelpClient } from '../../../support/help-client.ts';

const open = (content: Partial<ConsoleContent> = {}) =>
  openConsole({ page: 'ai', ...content, answers: { 'admin-ai': { ...AI_OVERVIEW }, ...content.answers } });

test('the page shows what each function may use, has used, and what waits', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page } = console;
  await page.getByText('Die Spracheingabe hat noch keinen').waitFor();
  await inspect(console, 'ai');
  const words = await page.locator('.sheet').innerText();
  for (const expected of [/Woche · 87.7 % verfügbar/, /Monat · Kontingent nicht verfügbar/, /Credits: 12,5/]) {
    assert.match(words, expected);
  }
  assert.equal(words.split('Das ist kein Rechnungsbetrag.').length, 2, 'it is said once');
  await page.getByRole('button', { name: 'Arbeitsauftrag · Bilder. Details öffnen' }).click();
  const told = await page.locator('dialog').innerText();
  assert.deepEqual([/Setzt Bilder ein/.test(told), /Serverauftrag/.test(told)], [true, false], 'it is about this one');
  await page.keyboard.press('Escape');
  const entry = (health: string) => page.locator(`nav [data-page="ai"][data-health="${health}"]`).waitFor();
  await entry('attention');
  console.answers['admin-ai'] = { ...AI_OVERVIEW, isAlone: true };
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await entry('ok');
});

test('a key is sent once and gone from its dialogue, whatever becomes of it; the help has twelve settings and nothing else', async (t) => {
  const console = await open({
    answers: {
      'admin-ai-credential-save': { ok: false, status: 409, error: 'Inzwischen geändert.' },
      'admin-help-assistant-save': {},
    },
  });
  t.after(console.close);
  const { page, asked, answers } = console;
  const sent = () => asked.filter(([action]) => action === 'admin-ai-credential-save').map(([, fields]) => fields);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  await press('Schlüssel verwalten');
  const [key, label] = [page.getByLabel('Neuer Projektschlüssel'), page.getByLabel('Name des OpenAI-Projekts')];
  await accessible(page, 'dialog');
  await key.fill('   ');
  await press('Sicher speichern');
  await page.locator('dialog').getByText('Bitte einen neuen Projektschlüssel eingeben.').waitFor();
  assert.deepEqual(sent(), []);
  await label.fill(' neu ');
  await key.fill(' sk-1 ');
  await press('Sicher speichern');
  await press('Aktuellen Zugangsstand laden');
  const fields = { slot: 'help', revision: 3 };
  assert.deepEqual(sent(), [{ ...fields, mode: 'replace', apiKey: 'sk-1', projectLabel: 'neu' }]);

  answers['admin-ai-credential-save'] = {};
  await press('Schlüssel verwalten');
  assert.equal(await key.inputValue(), '');
  await key.fill('sk-2');
  await press('Zugang entfernen');
  await page.locator('dialog').waitFor({ state: 'detached' });
  assert.deepEqual(sent().at(-1), { ...fields, mode: 'delete', apiKey: '', projectLabel: 'tivora-hilfe' });

  await page.getByRole('button', { name: 'Produkthilfe & Rundgänge einstellen' }).click();
  const seconds = page.getByLabel('Reservierbare Audiosekunden pro UTC-Tag');
  const save = page.getByRole('button', { name: 'Einstellungen speichern' });
  await seconds.fill('29');
  await save.click();
  await page.locator('dialog').getByText('mindestens 30').waitFor();
  await seconds.fill('30');
  await page.getByLabel('Modellkennung für Antworten').fill('  ');
  await save.click();
  await page.locator('dialog').waitFor({ state: 'detached' });
  const saved = asked.filter(([action]) => action === 'admin-help-assistant-save').map(([, fields]) => fields);
  assert.deepEqual(saved, [
    {
      enabled: true,
      walkthroughEnabled: false,
      model: '',
      voiceEnabled: false,
      voiceModel: '',
      voiceDailySeconds: 30,
      voiceVisitorDailySeconds: 300,
      voiceMonthlySeconds: 36_000,
      maxDailyCalls: 500,
      perVisitorDaily: 30,
      monthlyTokenLimit: 5_000_000,
      maxOutputTokens: 800,
    },
  ]);
});

test('the feedback AI is set up in the protected console alone, and goes on only with the owner’s password', async (t) => {
  const setUp = 'KI-Zugang & Tageslimit einrichten';
  const inApp = await open({ answers: { protected: {} } });
  t.after(inApp.close);
  await inApp.page.getByRole('button', { name: setUp }).click();
  await until(() => inApp.asked.some(([call, value]) => call === 'protected' && value.page === 'ai'));
  assert.equal(await inApp.page.locator('dialog').count(), 0);

  const console = await open({
    served: true,
    answers: { 'worker-config': { ok: false, status: 409, error: 'Inzwischen geändert.' } },
  });
  t.after(console.close);
  const { page, asked, answers } = console;
  const sent = () => asked.filter(([action]) => action === 'worker-config').map(([, fields]) => fields);
  const press = (name: string) => page.getByRole('button', { name, exact: true }).first().click();
  await press(setUp);
  await page.getByLabel('API-Schlüssel').fill('sk-1');
  await press('Speichern & aktivieren');
  await page.locator('dialog').getByText('Bitte zum Aktivieren dein Inhaberpasswort eingeben.').waitFor();
  assert.deepEqual(sent(), []);
  const password = page.getByLabel('Inhaberpasswort · nur zum Aktivieren');
  // A refusal for a missing field loses nothing typed, and puts the focus into that field.
  await page.keyboard.type(' geheim');
  await page.keyboard.press('Enter');
  await page.locator('dialog').getByText('Kein automatisches Überschreiben.').waitFor();
  const config = { enabled: true, apiKey: 'sk-1', model: 'klein-2', maxDailyCalls: 50, password: ' geheim' };
  assert.deepEqual([sent(), await password.inputValue()], [[{ revision: 7, ...config }], '']);
  answers['worker-config'] = { ok: false, status: 428, error: 'Bestätige zuerst, dass du es bist.' };
  await press('Pausieren');
  await page.locator('dialog').getByText('Bestätige zuerst, dass du es bist.').waitFor();
  answers['worker-config'] = { ok: false, status: 401, error: 'Anmeldung abgelaufen. Bitte erneut anmelden.' };
  await press('Pausieren');
  await page.locator('dialog').getByText('Anmeldung abgelaufen.').waitFor();
  answers['worker-config'] = {};
  await press('Pausieren');
  await page.locator('dialog').waitFor({ state: 'detached' });
  assert.deepEqual(sent().at(-1), { revision: 7, enabled: false });
});

test('the owner stores a key and allows one answer a day: the service gives the first, the guide the second', async (t) => {
  const help = { answer: async (_: unknown, { key }: { readonly key: string }) => `Von außen mit ${key}` };
  const start = Date.now();
  /** The server's time stands still: the limit holds for a day, which may not end during the test. */
  const clock = { ...systemClock, now: () => start };
  const server = await startProductServer({ dataDir: temporary(), roles: ['Mira=owner'], help, clock });
  t.after(() => server.close());
  const owner = askAs(server, (await layAccount(server, 'Mira')).id);
  const names = ['admin-ai', 'admin-ai-credential-save', 'admin-help-assistant-save'];
  const console = await openConsole({
    page: 'ai',
    answers: Object.fromEntries(names.map((name) => [name, (fields: object) => owner(name, fields)])),
  });
  t.after(console.close);
  const { page } = console;
  await page.getByText('Die Produkthilfe hat noch keinen eigenen Projektschlüssel.').waitFor();
  await page.getByRole('button', { name: 'Projektschlüssel eintragen' }).first().click();
  await page.getByLabel('Neuer Projektschlüssel').fill('sk-1');
  await page.keyboard.press('Enter');
  await page.getByText('✓ Eigenständig eingerichtet').waitFor();
  await page.getByRole('button', { name: 'Produkthilfe & Rundgänge einstellen' }).click();
  await page.getByLabel('Höchstens Aufrufversuche pro UTC-Tag').fill('1');
  await page.keyboard.press('Enter');
  await page.locator('dialog').waitFor({ state: 'detached' });

  const ask = createHelpClient(createFetch(server.mapping));
  const question = { action: 'ask', language: 'de', question: 'Wie verstecke ich einen Tab?', history: [] };
  const answers = [];
  for (const _ of ['first', 'second'])
    answers.push(await ask(question, { serverUrl: OFFICIAL_CHAT, session: undefined }));
  assert.deepEqual(
    answers.map((answer) => (answer as unknown as HelpAnswer).mode),
    ['ai', 'guide'],
  );
  assert.equal((answers[0] as unknown as HelpAnswer).answer, 'Von außen mit sk-1');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.getByText('Die Produkthilfe hat ihr Tageslimit erreicht').waitFor();
});
