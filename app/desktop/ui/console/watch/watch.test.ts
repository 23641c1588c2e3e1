import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { createFetch, jsonOf } from '../../../../../platform/network/client.ts';
import { startProductServer } from '../../../../../product-server/server.ts';
import { layAccount } from '../../../../../tests/accounts.ts';
import { type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';
import { overviewReport } from '../../../../../tests/overview-report.ts';
import { temporary } from '../../../../../tests/temporary.ts';
import { until } from '../../../../../tests/waiting.ts';
import { MAKER_HOST } from '../../../../shared/build-settings.ts';

const ACCOUNTS = {
  items: ['mira.w', 'aylin.demir', 'jonas_brandt'].map((username, index) => ({
    id: username.padEnd(32, '0'),
    username,
    email: `${username}@post.example`,
    role: index ? 'user' : 'owner',
    blocked: false,
    online: true,
    revision: 'one',
    progress: { level: 12, points: 29_480, color: '#8658BB' },
  })),
  more: true,
};

const open = (content: Partial<ConsoleContent> = {}) =>
  openConsole({
    page: 'overview',
    ...content,
    answers: { 'admin-overview': () => overviewReport(), 'admin-users': ACCOUNTS, ...content.answers },
  });
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const look = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));

const USAGE = {
  note: 'Gezählt werden Summen, keine Personen.',
  items: [
    ['08.2026', 'web', 'website-chat', 412, 1_092_240],
    ['08.2026', 'desktop', 'layer', 396, 703_800],
    ['07.2026', 'web', 'website-chat', 120, 60_000],
    ['07.2026', 'web', 'layer', 120, 600_000],
    ['08.2026', 'age', '18-29', 214, null],
    ['08.2026', 'age', 'under18', null, null],
  ].map(([month, dimension, bucket, samples, seconds]) => ({
    month,
    dimension,
    bucket,
    samples,
    seconds,
    suppressed: samples === null,
  })),
};

test('a poll changes only what is new, and whoever looks on stays where they are', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, answers, asked } = console;
  await page.getByText('aylin.demir').waitFor();
  await page.getByText('Alle gemeldeten Werte als Tabelle aufklappen').click();
  const chat = page.locator('[data-signal=tivora-chat]');
  await chat.focus();
  const before = await Promise.all([chat.elementHandle(), page.locator('.chart-line').first().elementHandle()]);
  answers['admin-overview'] = () => overviewReport(['tivora-chat']);
  answers['admin-users'] = { ok: false, status: 503, error: 'Gerade nicht erreichbar.' };
  await look(page);
  await page.getByText('Nutzerliste nicht erneuert: Gerade nicht erreichbar. Letzte').waitFor();
  await button(page, 'Auffälligkeiten: 1 Monitorbefunde: Details und Messhinweise öffnen').waitFor();
  const kept = await page.evaluate(
    ([chat, line]) => [
      chat === document.activeElement,
      line?.isConnected,
      document.querySelector<HTMLDetailsElement>('.values')?.open,
    ],
    before,
  );
  assert.deepEqual([kept, await chat.getAttribute('data-health')], [[true, true, true], 'critical']);
  assert.equal(await page.getByText('aylin.demir').count(), 1);

  // The findings are loaded twice; once their dialogue is closed, nobody waits for an answer.
  await button(page, 'Dienstbefunde & Messhinweise öffnen').click();
  const dialog = page.locator('dialog');
  await dialog.getByText('Betroffener Dienst: Chat-Server · HTTP 500 · 142 ms').waitFor();
  answers['admin-overview'] = { ok: false, status: 502, error: 'Keine Antwort.' };
  await button(page, 'Erneut prüfen').click();
  await dialog.getByText('Abruf nicht bestätigt: Keine Antwort. Die letzten').waitFor();
  assert.deepEqual(asked.at(-1), ['admin-overview', { refresh: true }]);
  answers['admin-overview'] = () => overviewReport();
  await button(page, 'Erneut prüfen').click();
  await dialog.getByText('Keine aktuellen Auffälligkeiten gemeldet.').waitFor();
  await button(page, 'Schließen').last().click();

  // Tab stops once at a chart.
  await page.locator('.chart').first().focus();
  for (const key of ['End', 'ArrowLeft']) await page.keyboard.press(key);
  const points = page.locator('.chart').first().locator('.chart-point');
  assert.equal(await points.nth(286).evaluate((point) => point === document.activeElement), true);
  await page.locator('#admin-help-tip', { hasText: 'Je niedriger, desto schneller diese Messung.' }).waitFor();

  const moderator = await open({
    role: 'moderator',
    answers: { 'admin-overview': { ...overviewReport(), counts: { Konten: 7 } } },
  });
  t.after(moderator.close);
  await moderator.page.getByText('Moderation · Community im Blick').waitFor();
  await inspect(moderator, 'overview-moderator');
  assert.deepEqual([...new Set(moderator.asked.map(([name]) => name))], ['admin-overview']);
  assert.equal(await moderator.page.locator('.control-live-console').count(), 0);
});

test('explanations show what is pointed at, and stay off once they are', async (t) => {
  const console = await open({ page: 'system', answers: { 'admin-usage': USAGE } });
  t.after(console.close);
  const { page } = console;
  await page.getByText('FOX.1.26.2.3').waitFor();
  await inspect(console, 'system');
  const tip = page.locator('#admin-help-tip:popover-open');
  const told = async (place: ReturnType<Page['locator']>) => {
    await page.mouse.move(0, 0);
    await place.hover();
    return (await tip.textContent()) ?? '';
  };
  assert.match(await told(page.locator('td .badge').first()), /^Der Monitor hat den erwarteten Status bestätigt/);
  assert.match(await told(page.locator('.sheet td', { hasText: /^184 ms$/ })), /^Antwortzeit: 184 ms.*Millisekunden/);
  assert.match(
    await told(page.locator('.panel', { hasText: 'Serverzeit' }).locator('h2').first()),
    /^Proben, die der Server.*Aktueller Ausschnitt: Erreichbarkeit/,
  );
  await page.locator('#admin-help-toggle').click();
  await page.reload();
  await page.getByText('Erklärungen: Aus').waitFor({ state: 'attached' });
  await page.locator('td .badge').first().hover();
  // By the page's own clock, every explanation would have come by then.
  await page.evaluate(() => new Promise((done) => setTimeout(done, 400)));
  assert.equal(await tip.count(), 0);

  await page.evaluate(() => (location.hash = 'usage'));
  await page.getByText('Kleine Gruppe ausgeblendet').waitFor();
  await inspect(console, 'usage');
  assert.deepEqual(await page.locator('.bars b').allTextContents(), ['19.204 min', '10.000 min', '11.730 min']);
});

test('what runs on the server was confirmed letter by letter', async (t) => {
  const said = { output: '', exit: 0, ms: 12, truncated: false };
  const console = await open({
    page: 'console',
    answers: {
      'admin-console': said,
      'admin-sql': { items: [{ id: 1 }], more: true },
      'admin-usage': { note: '', items: [] },
    },
  });
  t.after(console.close);
  const { page, answers, asked } = console;
  const [field, tick, output] = [page.locator('textarea'), page.locator('[type=checkbox]'), page.locator('.output')];
  await field.fill('ls');
  await tick.check();
  await field.press('End');
  await page.keyboard.type(' /');
  assert.equal(await tick.isChecked(), false);
  await button(page, 'Ausführen').click();
  await page.getByText('Bitte den Befehl vor dem Ausführen bestätigen.').waitFor();
  assert.deepEqual(asked, []);
  await tick.check();
  await button(page, 'Ausführen').click();
  await until(async () => (await output.textContent()) === '(keine Ausgabe)\n\nExit 0 · 12 ms');
  await page.getByText('Bitte den Befehl vor dem Ausführen bestätigen.').waitFor({ state: 'detached' });
  assert.deepEqual([asked, await tick.isChecked()], [[['admin-console', { command: 'ls /', confirmed: true }]], false]);
  await inspect(console, 'shell');
  answers['admin-console'] = { ok: false, status: 500, error: 'Ging nicht.' };
  await tick.check();
  await button(page, 'Ausführen').click();
  await page.getByText('Ging nicht.').waitFor();
  assert.deepEqual([await tick.isChecked(), await output.textContent()], [true, '(keine Ausgabe)\n\nExit 0 · 12 ms']);
  await page.selectOption('select', 'sql');
  assert.deepEqual([await field.inputValue(), await tick.isChecked()], ['', false]);
  await field.fill('SELECT 1');
  await tick.check();
  await button(page, 'Ausführen').click();
  await until(async () => (await output.textContent())?.endsWith('Weitere Zeilen wurden begrenzt.'));
  // A query that was typed for the database doesn't wait in the field for the shell.
  for (const key of ['usage', 'console']) {
    await page.evaluate((hash) => (location.hash = hash), key);
    await page.waitForSelector(`[data-dashboard-page="${key}"] .panel`);
  }
  assert.deepEqual([await page.locator('select').inputValue(), await field.inputValue()], ['shell', '']);

  // This server's start allows no commands. A page that measures nothing hears from the server how things are.
  const overview = { health: 'critical', checkedAt: Date.now() / 1000, message: 'Bestätigter kritischer Befund' };
  const told = { 'admin-nav-health': { pages: { overview } } };
  const closed = await open({ page: 'console', rights: { 'admin-console': false }, answers: told });
  t.after(closed.close);
  await closed.page.waitForSelector('select');
  assert.deepEqual(await closed.page.locator('select option').allTextContents(), ['Datenbank · SELECT']);
  await closed.page.locator('.side .state[data-health=critical]', { hasText: overview.message }).waitFor();
});

test('the owner learns what fails and what to do, loses no value with the server, and needs no click when it is back', async (t) => {
  const dataDir = temporary();
  const options = { dataDir, roles: ['Mira=owner'], disk: async () => ({ free: 1e11, total: 2e11, percent: 50 }) };
  let server = await startProductServer(options);
  t.after(() => server.close());
  const { id } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const ask = (action: string) => async (fields: object) => {
    const fetch = createFetch(server.mapping);
    const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' };
    const body = JSON.stringify({ action, ...fields });
    const url = `https://${MAKER_HOST}/layers.php`;
    const reply = await fetch({ url, method: 'POST', headers, body, timeout: 60_000, limit: 1e7 }).catch(
      () => undefined,
    );
    return reply ? jsonOf(reply) : { ok: false, status: 0, error: 'Der Server antwortet nicht' };
  };
  await server.measure();
  const actions = ['admin-overview', 'admin-users', 'admin-nav-health'].map((name) => [name, ask(name)]);
  const console = await openConsole({ page: 'overview', answers: Object.fromEntries(actions) });
  t.after(console.close);
  const { page } = console;
  const standing = page.locator('.side .state');
  const entry = page.locator('[data-page=overview]');
  const levels = () =>
    page.evaluate(() =>
      [
        '[data-connection=api-chat]',
        '.topology g:nth-of-type(4)',
        '[data-signal=tivora-chat]',
        '.metric:last-child',
        '.side .state',
      ].map((place) => (document.querySelector(place) as HTMLElement | null)?.dataset.health ?? 'ok'),
    );
  /**
   * Waits until all services have this level, and measures anew each time: a busy machine makes a service look slow.
   */
  const all = (level: string) =>
    until(async () => {
      await server.measure();
      await look(page);
      return (await levels()).every((each) => each === level);
    });
  await page.waitForSelector('[data-signal=tivora-chat]');
  await all('ok');
  await inspect(console, 'road-fine');

  server.fail('/api.php', { kind: 'status', status: 500 });
  await all('critical');
  assert.match((await entry.getAttribute('aria-label')) ?? '', /Fehler/);
  await button(page, 'Auffälligkeiten: 1 Monitorbefunde: Details und Messhinweise öffnen').click();
  await page.locator('dialog').getByText('Betroffenen Dienst, Protokoll').waitFor();
  await inspect(console, 'road-failing');
  await button(page, 'Schließen').last().click();

  await server.close();
  await look(page);
  await page.getByText('Verwaltungsabruf unterbrochen: Der Server antwortet nicht. Die letzten').waitFor();
  assert.match((await standing.textContent()) ?? '', /Verwaltungsabruf nicht bestätigt/);
  assert.equal(await page.locator('.control-live-console').getAttribute('data-stale'), 'true');
  assert.match(
    await page.locator('.verdict').innerText(),
    /^Ob die Dienste gerade erreichbar sind, ist nicht bestätigt/,
  );
  assert.equal(await page.locator('.metric', { hasText: 'Registrierte Konten' }).locator('b').textContent(), '1');
  await inspect(console, 'road-gone');

  server = await startProductServer(options);
  await all('ok');
  assert.equal(await page.locator('.observability-transport-note').count(), 0);
});
