import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { createFetch } from '../../../../../platform/network/client.ts';
import { startProductServer } from '../../../../../product-server/server.ts';
import { askAs, layAccount } from '../../../../../tests/accounts.ts';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { temporary } from '../../../../../tests/temporary.ts';
import { until } from '../../../../../tests/waiting.ts';
import { PRODUCT_HOST } from '../../../../shared/build-settings.ts';
import type { FeedbackTicket } from '../../../../shared/console/tickets-actions.ts';

const AT = 1_787_404_000;
const LONG =
  'Im Gesamtchat springt die Liste nach oben, sobald jemand ein Bild schickt. Ich lese gerade alte Nachrichten und muss dann neu suchen.\n\nSo passiert es bei mir:\n1. Hochblättern, ungefähr bis gestern Abend.\n2. Warten, bis jemand ein Foto schickt.\n3. Die Liste steht wieder bei heute Mittag.';
const PICTURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5ErkJggg==';

const ticket = (id: string, change: Partial<FeedbackTicket> = {}): FeedbackTicket => ({
  id: id.repeat(24),
  created_at: AT,
  category: 'chat',
  body: LONG,
  version: '0.44.2',
  email: 'h.baumgartner@postfach.example',
  hasImage: true,
  status: 'working',
  note: 'Nachgestellt, auch im Einzelraum.',
  diagnostics: JSON.stringify({ client: 'PC-App', os: 'Windows', width: 1440, plugins: [{ browser: 'Brave' }] }),
  analyzed_at: AT,
  receipt_state: 'sent',
  analysis: {
    priority: 'high',
    summary: 'Verlorene Inhalte im Bereich „Chats & Nachrichten“, mit Schritten beschrieben.',
    confidence: 'Nach festen Regeln beurteilt, nicht von einer KI.',
    signals: ['Fehler: „springt“'],
    missing: [],
    nextSteps: ['Die beschriebenen Schritte nachstellen', 'Den Screenshot ansehen'],
    screenshot: 'beigefügt, 184,0 KiB. Sein Inhalt wurde nicht ausgewertet.',
    engine: 'Regeln des Servers',
  },
  ...change,
});
/** An old ticket, without what later versions add: nobody has looked at it yet. */
const { analysis: _, diagnostics: __, receipt_state: ___, email: ____, ...BARE } = ticket('2');
const OLD: FeedbackTicket = {
  ...BARE,
  status: 'open',
  hasImage: false,
  body: '<b>Schief</b>',
  version: '',
  category: 'layout',
};
const DONE = ticket('3', { status: 'resolved', category: 'idea', body: 'Könnte man eine Gruppe anpinnen?' });

const LIST = {
  items: [OLD, ticket('1'), DONE],
  more: true,
  worker: { ok: true, at: AT },
  counts: [
    { status: 'open', count: 4 },
    { status: 'working', count: 3 },
    { status: 'resolved', count: 212 },
  ],
};
const EVENTS = { events: [{ created: AT, detail: 'Rückmeldung eingegangen' }] };

async function open(role: 'admin' | 'moderator' = 'admin', answers: object = {}) {
  const console = await openConsole({
    page: 'tickets',
    role,
    answers: { 'admin-tickets': LIST, 'admin-ticket-detail': EVENTS, ...answers },
  });
  await console.page.waitForSelector('tbody tr');
  const all = (action: string) => console.asked.filter(([name]) => name === action).map(([, fields]) => fields);
  return { ...console, all };
}
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('whoever corrects what they have just saved finds it there, also on a slow line', async (t) => {
  let saved = ticket('1');
  const console = await open('admin', {
    'admin-tickets': async () => {
      const reply = { ...LIST, items: [saved] };
      await new Promise((done) => setTimeout(done, 300));
      return reply;
    },
    'admin-ticket-update': ({ note }: Pick<FeedbackTicket, 'note'>) => {
      saved = { ...saved, note };
      return {};
    },
  });
  t.after(console.close);
  const { page } = console;
  for (const note of ['Nachgestelt.', 'Nachgestellt.']) {
    const before = saved.note;
    await button(page, 'Öffnen').click();
    const field = page.locator('dialog textarea');
    assert.equal(await field.inputValue(), before);
    await field.fill(note);
    await button(page, 'Speichern').click();
    await page.waitForSelector('dialog', { state: 'detached' });
  }
});

test('an operator reads a report whole, sees its picture, and loses no note when saving fails', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, answers, all } = console;
  await inspect(console, 'tickets');
  assert.equal(await page.locator('tbody tr').nth(1).locator('td').nth(2).textContent(), LONG.slice(0, 150));
  await page.getByText('Auswertung offen').waitFor();

  await button(page, 'Öffnen').nth(1).click();
  const dialog = page.locator('dialog');
  await dialog.getByText('Rückmeldung eingegangen').waitFor();
  await dialog.getByText('[{"browser":"Brave"}]').waitFor();
  await inspect(console, 'ticket');
  answers['admin-ticket-image'] = { image: PICTURE };
  await button(page, 'Screenshot anzeigen').click();
  await page.getByAltText('Vom Nutzer beigefügter Screenshot').waitFor();

  await dialog.locator('textarea').fill('Geht mit 0.44.13 mit.');
  // Closed by mistake, the dialogue has the typed words again, and no other ticket's dialogue does.
  for (const [at, note] of [OLD.note, 'Geht mit 0.44.13 mit.'].entries()) {
    await page.keyboard.press('Escape');
    await page.waitForSelector('dialog', { state: 'detached' });
    await button(page, 'Öffnen').nth(at).click();
    assert.equal(await dialog.locator('textarea').inputValue(), note);
  }
  await dialog.getByText('Gespeichert sind sie nicht.').waitFor();
  await dialog.locator('select').selectOption('resolved');
  answers['admin-ticket-update'] = { ok: false, status: 500, error: 'Serverfehler' };
  await button(page, 'Speichern').click();
  await dialog.getByText('Serverfehler').waitFor();
  assert.equal(await dialog.locator('textarea').inputValue(), 'Geht mit 0.44.13 mit.');
  // Another operator has saved something meanwhile.
  answers['admin-ticket-update'] = { ok: false, status: 409, error: 'Geändert.' };
  const theirs = { status: 'open', note: 'Wer kann das nachstellen?' } as const;
  answers['admin-tickets'] = { ...LIST, items: [OLD, ticket('1', theirs), DONE] };
  await button(page, 'Speichern').click();
  await dialog.getByText('Inzwischen „Offen“ · Wer kann das nachstellen?').waitFor();
  answers['admin-ticket-update'] = {};
  const loads = all('admin-tickets').length;
  await button(page, 'Speichern').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  await until(() => all('admin-tickets').length > loads);
  const saved = { kind: 'feedback', id: '1'.repeat(24), status: 'resolved', note: 'Geht mit 0.44.13 mit.' };
  assert.deepEqual(all('admin-ticket-update').at(-1), { ...saved, seen: theirs });

  // The dialogue says what nobody knows, and shows what somebody wrote as text, not as markup.
  answers['admin-ticket-detail'] = { ok: false, status: 500, error: 'Verlauf fehlt' };
  await button(page, 'Öffnen').first().click();
  for (const words of [
    '<b>Schief</b>',
    'Die serverseitige Vorprüfung steht noch aus.',
    'Nicht erfasst',
    'Verlauf fehlt',
  ]) {
    await dialog.getByText(words).waitFor();
  }
  assert.equal(await dialog.getByText('Technische Angaben').count(), 0);
});

test('another state loads nothing until somebody searches, and then from the beginning', async (t) => {
  const console = await open('moderator');
  t.after(console.close);
  const { page, all } = console;
  await button(page, 'Weitere →').click();
  await until(() => all('admin-tickets').at(-1)?.offset === 25);
  await page.selectOption('select[name=status]', 'open');
  await page.fill('.filters input', 'Liste');
  await page.locator('.filters button').click();
  await until(() => all('admin-tickets').at(-1)?.offset === 0);
  const asked = all('admin-tickets').filter(({ status, search }) => status === 'open' || search);
  assert.deepEqual(asked[0], { search: 'Liste', status: 'open', offset: 0 });

  // Moderators can read a ticket, and nothing more.
  await button(page, 'Öffnen').nth(1).click();
  const dialog = page.locator('dialog');
  await dialog.getByText('Kontakt: h.baumgartner').waitFor();
  assert.deepEqual(await dialog.locator('footer button').allTextContents(), ['Schließen']);
  await dialog.getByText('Nachgestellt, auch im Einzelraum.').waitFor();
  assert.equal(await dialog.locator('select, textarea, .part, .from button').count(), 0);
  await inspect(console, 'ticket-read');
  assert.equal(all('admin-ticket-detail').length, 0);
});

test('what a member reports waits in the overview until an operator has seen its picture and finished it', async (t) => {
  const server = await startProductServer({ dataDir: temporary(), roles: ['Mira=admin'] });
  t.after(() => server.close());
  const ask = askAs(server, (await layAccount(server, 'Mira')).id);
  const form = new FormData();
  const report = {
    category: 'chat',
    text: 'Mein Entwurf ist verschwunden.',
    email: 'jonas@post.example',
    version: '0.44.2',
  };
  const rest = { requestId: 'a'.repeat(32), receipt: '1', diagnostics: '{"os":"linux"}', diagnosticsConsent: '1' };
  for (const [name, value] of Object.entries({ ...report, ...rest })) form.set(name, value);
  const png = Buffer.from(PICTURE.split(',')[1] ?? '', 'base64');
  form.set('screenshot', new File([png], 'screenshot.png', { type: 'image/png' }));
  const sent = new Response(form);
  const headers = { 'Content-Type': sent.headers.get('content-type') ?? '' };
  const url = `https://${PRODUCT_HOST}/feedback.php`;
  const body = await sent.bytes();
  await createFetch(server.mapping)({ url, method: 'POST', headers, body, timeout: 60_000, limit: 10_000 });
  // The ticket's dialogue shows how things were when it opened, so the server has to be done before.
  await until(async () => {
    const { items } = await ask('admin-tickets', { search: '', status: 'all', offset: 0 });
    return items[0]?.receipt_state === 'sent' && items[0].analysis;
  });

  const names = ['admin-overview', 'admin-tickets', 'admin-ticket-detail', 'admin-ticket-image', 'admin-ticket-update'];
  const answers = Object.fromEntries(names.map((name) => [name, (fields: object) => ask(name, fields)]));
  const console = await openConsole({ page: 'overview', role: 'admin', answers });
  t.after(console.close);
  const { page } = console;
  const waiting = page.locator('[data-dashboard-key="moderation:feedback"] b');
  await until(async () => (await waiting.textContent()) === '1');
  await button(page, 'Feedback öffnen').click();
  await button(page, 'Öffnen').click();
  await page.getByText('Mailserver hat die E-Mail angenommen').waitFor();
  await page.getByText('Priorität: Hoch · prüfen').waitFor();
  await button(page, 'Screenshot anzeigen').click();
  await page.getByAltText('Vom Nutzer beigefügter Screenshot').waitFor();
  await page.selectOption('dialog select', 'resolved');
  await button(page, 'Speichern').click();
  await page.getByText('Offen: 0 · In Bearbeitung: 0 · Erledigt: 1').waitFor();
  await page.locator('nav').getByText('Betrieb').click();
  await page.locator('[data-page=overview]').click();
  await until(async () => (await waiting.textContent()) === '0');
});
