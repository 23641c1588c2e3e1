import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import type { ReportedContentItem } from '../../../../shared/console/reports-actions.ts';

const id = (letter: string) => letter.repeat(32);
const ROOM = 'e'.repeat(64);
const AT = 1_787_370_480;

const OSKAR = {
  id: id('a'),
  username: 'oskar.p',
  displayName: 'Oskar P.',
  role: 'user',
  blocked: true,
  joined: AT,
} as const;
const PAULA = {
  id: id('b'),
  username: 'paula_s',
  displayName: 'paula_s',
  role: 'user',
  blocked: false,
  joined: AT,
} as const;

const report = (letter: string, change: Partial<ReportedContentItem> = {}): ReportedContentItem => ({
  source: 'tivora',
  id: id(letter),
  version: 'one',
  status: 'open',
  category: 'spam',
  categoryLabel: 'Spam oder Werbung',
  created: AT,
  updated: AT,
  details: 'Steht wortgleich unter jeder zweiten Radroute.',
  kind: 'content',
  target: id('7'),
  author: OSKAR,
  reporter: PAULA,
  preview: {
    title: '4.000 € im Monat mit zwei Klicks',
    body: 'Ich war auch skeptisch.\nJetzt arbeite ich vom Gipfel aus.',
    bodyTruncated: true,
    snapshot: false,
    unavailable: false,
    context: { kind: 'Beitrag im Second Layer', id: id('7') },
    capturedAt: AT,
    files: [{ name: 'kontoauszug.png', mime: 'image/png', size: 412_600 }],
  },
  publicTarget: {
    kind: 'content',
    id: id('7'),
    title: '',
    moderationKind: 'content',
    moderationId: id('7'),
    unavailable: false,
  },
  canDelete: true,
  deleteAction: { action: 'admin-content-report-delete' },
  ...change,
});

const CHAT = report('1', {
  kind: 'chat',
  target: id('9'),
  details: '',
  preview: {
    title: '',
    body: 'Lernt Karten lesen oder bleibt zu Hause.',
    bodyTruncated: false,
    snapshot: false,
    unavailable: false,
    context: { kind: 'Chatnachricht', id: id('9') },
    capturedAt: AT,
    files: [],
  },
  publicTarget: { kind: 'chat', id: id('9'), title: 'Webseiten-Chat', room: ROOM, unavailable: false },
  canDelete: false,
  deletionReason: 'Chatnachrichten werden einzeln geprüft.',
  moderationReview: { action: 'admin-content-report-chat-detail', source: 'tivora', id: id('1'), version: 'one' },
});
/** A report by one of eight people. A colleague has decided about some of the other reports. */
const AGAIN = report('2', {
  category: 'violence',
  categoryLabel: 'Gewalt oder Bedrohung',
  others: {
    people: 8,
    waiting: 4,
    seen: '9-4-7',
    decided: [
      { status: 'dismissed', note: 'Harmlos: ein Zitat aus dem Film', at: AT, count: 1 },
      { status: 'dismissed', note: '', at: AT, count: 2 },
    ],
  },
});
const GONE = report('3', {
  status: 'working',
  staffNote: 'Konto ist seit gestern gesperrt.',
  author: { id: id('c'), unavailable: true },
  preview: { ...report('3').preview, snapshot: true, unavailable: true, files: [] },
  publicTarget: { kind: 'content', id: id('7'), title: '', unavailable: true },
  canDelete: false,
});
const PAGE = report('4', {
  kind: 'layer',
  publicTarget: {
    kind: 'layer',
    id: ROOM,
    title: 'Falkengrat',
    url: 'https://mira@hoehenweg.example/',
    unavailable: false,
  },
  canDelete: true,
  deleteAction: { action: 'moderation-delete' as never },
});

/** A report of one medium among several in a post. */
const MEDIUM = report('5', { kind: 'media', target: id('8') });

async function open(content: Partial<ConsoleContent> & Pick<ConsoleContent, 'page'>) {
  const console = await openConsole({
    ...content,
    answers: {
      'admin-content-reports': {
        items: [CHAT, AGAIN, GONE, PAGE, MEDIUM],
        categories: { spam: 'Spam oder Werbung' },
        summary: { available: true, count: 3, entries: 5 },
        nextCursor: '17',
      },
      ...content.answers,
    },
  });
  await console.page.waitForSelector('.rows > *, tbody tr');
  const all = (action: string) => console.asked.filter(([name]) => name === action).map(([, fields]) => fields);
  return { ...console, all };
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const card = (page: Page, at: number) => page.locator('.reported').nth(at);

test('reported content goes once, however often somebody presses, and a note outlives every refusal', async (t) => {
  const console = await open({ page: 'reports' });
  t.after(console.close);
  const { page, answers, all } = console;
  await inspect(console, 'reports');
  assert.equal(await card(page, 3).getByRole('link').count(), 0);
  for (const at of [0, 2, 3]) assert.equal(await card(page, at).locator('.bad').count(), 0);

  const remove = (at: number) => card(page, at).getByText('Inhalt löschen & Meldungen erledigen').click();
  await remove(4);
  const more = page.locator('dialog').getByText('Gelöscht wird der ganze Beitrag');
  await more.waitFor();
  // The dialogue shows the words: many posts have the same title.
  await page.locator('dialog').getByText('Jetzt arbeite ich vom Gipfel aus.').waitFor();
  await button(page, 'Abbrechen').click();
  answers['admin-content-report-delete'] = { ok: false, status: 500, error: 'Serverfehler' };
  await remove(1);
  assert.equal(await more.count(), 0);
  await page.fill('dialog textarea', 'Werbung für ein Schneeballsystem');
  for (const answer of [undefined, {}, { deleted: true }]) {
    if (answer) answers['admin-content-report-delete'] = answer;
    const before = all('admin-content-report-delete').length;
    await button(page, 'Inhalt für alle löschen').click();
    await until(() => all('admin-content-report-delete').length > before);
    if (!answer?.deleted) await page.locator('dialog').getByText('verwendet dieselbe Löschanfrage').waitFor();
  }
  await page.waitForSelector('dialog', { state: 'detached' });
  const sent = all('admin-content-report-delete');
  assert.equal(new Set(sent.map((fields) => JSON.stringify(fields))).size, 1);
  assert.equal(sent[0]?.staffNote, 'Werbung für ein Schneeballsystem');
  // Somebody else has changed the report meanwhile: opened anew, the question still has the reason that was typed.
  answers['admin-content-report-delete'] = { ok: false, status: 409, error: 'Geändert.' };
  await remove(1);
  await page.fill('dialog textarea', 'Schneeballsystem');
  await button(page, 'Inhalt für alle löschen').click();
  await page.locator('dialog').getByText('Deine Notiz bleibt erhalten').waitFor();
  await button(page, 'Abbrechen').click();
  answers['admin-content-report-delete'] = { deleted: true };
  await remove(1);
  assert.equal(await page.inputValue('dialog textarea'), 'Schneeballsystem');
  await button(page, 'Inhalt für alle löschen').click();
  await page.waitForSelector('dialog', { state: 'detached' });

  await card(page, 1).getByText('Von 8 Personen gemeldet').waitFor();
  await card(page, 1).getByText('Meldung bearbeiten').click();
  // The dialogue names its report: news may have moved another one below the pointer.
  for (const known of ['4.000 € im Monat mit zwei Klicks', 'Oskar P. · @oskar.p']) {
    await page.locator('dialog').getByText(known).waitFor();
  }
  await inspect(console, 'report');
  await page.getByLabel('auch den 4 anderen Meldungen').check();
  answers['admin-content-report-update'] = {};
  await button(page, 'Bearbeitung speichern').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.equal(all('admin-content-report-update').at(-1)?.others, '9-4-7');
  answers['admin-content-report-update'] = { ok: false, status: 409, error: 'Geändert.' };
  await card(page, 1).getByText('Meldung bearbeiten').click();
  await page.fill('dialog textarea', 'Schaue ich mir an');
  await button(page, 'Bearbeitung speichern').click();
  await page.locator('dialog').getByText('Deine Notiz bleibt erhalten').waitFor();
  assert.equal(await page.inputValue('dialog textarea'), 'Schaue ich mir an');
  await button(page, 'Abbrechen').click();
  await card(page, 1).getByText('Meldung bearbeiten').click();
  assert.match(await page.inputValue('dialog textarea'), /Schaue ich mir an$/);
  await button(page, 'Abbrechen').click();
  // Anyone who only chose another state has typed nothing that would have to come back.
  await card(page, 2).getByText('Meldung bearbeiten').click();
  await page.selectOption('dialog [name=status]', 'resolved');
  await button(page, 'Bearbeitung speichern').click();
  await page.locator('dialog').getByText('Deine Notiz bleibt erhalten').waitFor();
  await button(page, 'Abbrechen').click();
  await card(page, 2).getByText('Meldung bearbeiten').click();
  assert.equal(await page.inputValue('dialog textarea'), GONE.staffNote);
  await button(page, 'Abbrechen').click();

  // The failure is told above the page, and in sight from the page's end.
  await page.setViewportSize({ width: 1540, height: 480 });
  answers.profile = { ok: false, error: 'Gerade nicht.' };
  await card(page, 4).getByText('Profil öffnen').first().click();
  const reason = page.getByText('Gerade nicht.');
  await reason.waitFor();
  assert.ok(((await reason.boundingBox())?.y ?? 0) > 48);
});

test('a chat message goes in two confirmed steps, and only in the room that the report names', async (t) => {
  const chat = { id: id('9'), room: ROOM };
  const review = {
    item: { kind: 'chat', ...chat, title: 'Webseiten-Chat', body: 'Lernt Karten lesen.', snapshot: false },
    deleted: false,
    deleteAction: { action: 'moderation-delete', kind: 'chat', ...chat },
    chatModeration: { ready: true, reason: '' },
  };
  const console = await open({ page: 'reports' });
  t.after(console.close);
  const { page, answers, all } = console;
  answers['admin-content-report-chat-detail'] = { ...review, item: { ...review.item, room: 'f'.repeat(64) } };
  const look = () => button(page, 'Chatnachricht prüfen & moderieren').click();
  await look();
  await page.getByText('noch nicht bestätigt').first().waitFor();
  await button(page, 'Meldung neu laden').click();

  // While the state is being checked, the dialogue can be left; while something is deleted, it stays.
  const checked = Promise.withResolvers<object>();
  answers['admin-content-report-chat-detail'] = () => checked.promise;
  await look();
  await page.getByText('Chatstatus wird geprüft …').waitFor();
  await page.locator('dialog footer').getByRole('button', { name: 'Schließen' }).click();
  await page.waitForSelector('dialog', { state: 'detached' });
  checked.resolve(review);
  answers['admin-content-report-chat-detail'] = review;
  const refused = Promise.withResolvers<object>();
  answers['moderation-delete'] = () => refused.promise;
  await look();
  await button(page, 'Chatnachricht für alle löschen').click();
  await page.getByText('Der Schritt wird bestätigt …').waitFor();
  assert.equal(await page.getByText('Chatstatus wird geprüft …').count(), 0);
  refused.resolve({});
  await page.locator('dialog').getByText('keine Löschanfrage automatisch wiederholt').waitFor();
  await inspect(console, 'reports-chat');
  answers['moderation-delete'] = { deleted: true };
  await button(page, 'Chatnachricht für alle löschen').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(all('moderation-delete').at(-1), { kind: 'chat', ...chat });

  const resolve = { source: 'tivora', id: id('1'), room: ROOM };
  const resolveAction = { action: 'admin-content-report-chat-resolve', ...resolve };
  answers['admin-content-report-chat-detail'] = { ...review, deleted: true, resolveAction };
  answers['admin-content-report-chat-resolve'] = { deleted: true, resolved: true };
  await look();
  await button(page, 'Bestätigte Löschung: Meldungen abschließen').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(all('admin-content-report-chat-resolve'), [resolve]);
});

test('an appeal is answered, and its author let in again by a step of its own', async (t) => {
  const appeal = (status: string, letter: string) => ({
    id: id(letter),
    created: AT,
    name: 'wanderfalke',
    body: 'Das war keine Werbung,\nsondern ein Rezept.',
    status,
    response: '',
    // The other appeal's block was over when the page was loaded.
    ...(status === 'open' && { block: { reason: 'Werbung in 14 Chats' } }),
    peer: `u:${id('a')}`,
    revision: status,
  });
  const items = [appeal('open', '1'), appeal('rejected', '2')];
  const console = await open({ page: 'appeals', role: 'admin', answers: { 'admin-appeals': { items } } });
  t.after(console.close);
  const { page, all, answers } = console;
  await inspect(console, 'appeals');
  const state = async (at: number) => {
    await button(page, 'Bearbeiten').nth(at).click();
    return page.inputValue('dialog [name=status]');
  };
  const letIn = async () => {
    await button(page, 'Sperre aufheben').click();
    await page.locator('dialog').last().getByRole('button', { name: 'Sperre aufheben' }).click();
    await until(async () => (await page.locator('dialog').count()) === 1);
    await button(page, 'Sperre aufgehoben').waitFor();
  };
  assert.equal(await state(1), 'rejected');
  await letIn();
  await button(page, 'Abbrechen').click();
  assert.equal(await state(0), 'working');
  // The dialogue names the block's reason: nobody decides without knowing it.
  await page.locator('dialog').getByText('Werbung in 14 Chats · bis zur Aufhebung').waitFor();
  await inspect(console, 'appeal');
  await letIn();
  await page.fill('dialog textarea', 'Stimmt, das war ein Rezept.');
  await page.selectOption('dialog [name=status]', 'resolved');
  answers['admin-appeal-update'] = { ok: false, status: 409, error: 'Geändert.' };
  answers['admin-appeals'] = { items: [{ ...items[0], status: 'rejected', response: 'Nein.', revision: 'two' }] };
  await button(page, 'Antwort speichern').click();
  await page.getByText('Inzwischen „Abgelehnt“ · Nein.').waitFor();
  answers['admin-appeal-update'] = {};
  await button(page, 'Antwort speichern').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  const sent = { id: id('1'), response: 'Stimmt, das war ein Rezept.', status: 'resolved' };
  assert.deepEqual(
    [all('admin-restrict').map(({ seen }) => seen), all('admin-appeal-update')],
    [
      [null, { reason: 'Werbung in 14 Chats' }],
      [
        { ...sent, revision: 'open' },
        { ...sent, revision: 'two' },
      ],
    ],
  );

  // An answered appeal goes to the end, and the next one takes its place, where the focus stays.
  const [first, second] = [appeal('open', '3'), appeal('open', '4')];
  answers['admin-appeals'] = { items: [first, second] };
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await page.waitForSelector(`tr[data-dashboard-key="${second.id}"]`);
  answers['admin-appeal-update'] = () => {
    answers['admin-appeals'] = { items: [second, { ...first, status: 'resolved' }] };
    return {};
  };
  await button(page, 'Bearbeiten').first().click();
  await button(page, 'Antwort speichern').click();
  await until(async () => (await page.locator('tbody tr').last().getAttribute('data-dashboard-key')) === first.id);
  await page.locator(`tr[data-dashboard-key="${second.id}"] button:focus`).waitFor();
});

const file = (letter: string, mime: string) => ({
  id: id(letter),
  mime,
  kind: mime.startsWith('image/') ? 'image' : 'video',
  name: `${letter}.bin`,
  size: 412_600,
});
const item = (letter: string, change: object = {}) => ({
  id: id(letter),
  kind: 'content',
  type: 'post',
  title: 'Die ersten Tomaten, und das im vierten Stock',
  body: 'Drei Töpfe, kein Garten, zwei Liter Wasser am Tag.',
  bodyTruncated: false,
  username: 'balkonfee',
  publicAuthor: { id: id('f'), displayName: 'Balkonfee', username: 'balkonfee' },
  created: AT,
  context: 'Gartenblatt',
  url: 'https://gartenblatt.example/',
  ...change,
});
const CONTENTS = {
  items: [
    item('1', { files: [file('2', 'image/png'), file('3', 'image/jpeg'), file('4', 'application/pdf')] }),
    item('5', { kind: 'chat', type: 'chat', title: '', body: 'Mahlzeit', publicAuthor: undefined, username: 'Gast' }),
    item('6', { kind: 'rating', type: 'website', title: 'gartenblatt.example', body: '', created: undefined }),
  ],
  more: true,
  nextCursor: 'next',
  allowedKinds: ['all', 'content', 'chat', 'rating'],
  chatModeration: { ready: false, reason: 'Der Chat wird gerade gesichert.' },
  issues: ['Ein Bereich antwortet nicht.'],
};

test('public contents are found by kind and words, looked at and deleted; in the app no medium loads', async (t) => {
  const console = await open({ page: 'content', answers: { 'moderation-list': CONTENTS } });
  t.after(console.close);
  const { page, answers, all } = console;
  await inspect(console, 'contents');
  const entry = (at: number) => page.locator('.item').nth(at);
  assert.equal(await page.locator('img, video').count(), 0);
  await entry(0).getByText('Medium im geschützten Control Room ansehen').first().click();
  await until(() => all('protected').length === 1);
  assert.deepEqual(await entry(1).locator('.by button').count(), 0);
  assert.deepEqual(
    [await entry(1).locator('.bad').isDisabled(), await entry(0).locator('.bad').isDisabled()],
    [true, false],
  );

  // On a slow line people press twice, and go on by one page only.
  await button(page, 'Weiter →').dblclick();
  await page.getByText('Seite 2').waitFor();
  // After a lost answer they press again, and no page is passed over.
  answers['moderation-list'] = ({ cursor }: { cursor: string }) => ({ ...CONTENTS, nextCursor: `${cursor}+` });
  await button(page, 'Neueste anzeigen').click();
  for (const place of [1, 2]) {
    await page.getByText(`Seite ${place}`).waitFor();
    await button(page, 'Weiter →').click();
  }
  await page.getByText('Seite 3').waitFor();
  answers['moderation-list'] = { ok: false, status: 503, error: 'Gerade nicht erreichbar.' };
  const turned = all('moderation-list').length;
  for (const press of [1, 2]) {
    await page.locator('button:not([aria-disabled])', { hasText: '← Zurück' }).click();
    await until(() => all('moderation-list').length >= turned + press);
  }
  assert.equal(all('moderation-list').at(-1)?.cursor, '+');
  answers['moderation-list'] = CONTENTS;
  await page.fill('.filters input', 'Werbung');
  await page.selectOption('.filters select', 'chat');
  await page.getByText('Seite 1').waitFor();
  assert.deepEqual(all('moderation-list').at(-1), { kind: 'chat', search: '', cursor: '' });
  await page.fill('.filters input', 'Werbung');
  await page.press('.filters input', 'Enter');
  await until(() => all('moderation-list').at(-1)?.search === 'Werbung');
  // Somebody takes away the reader's right to the chosen kind.
  answers['moderation-list'] = ({ kind }: { kind: string }) =>
    kind === 'all' ? CONTENTS : { ok: false, status: 403, error: 'Dafür fehlt dir das Recht.' };
  await page.press('.filters input', 'Enter');
  await until(async () => (await page.inputValue('.filters select')) === 'all');
  await entry(0).waitFor();

  answers['moderation-list'] = (asked: { id?: string }) => (asked.id ? { ...CONTENTS, items: [] } : CONTENTS);
  await entry(0).getByText('Prüfen & Details').click();
  await page.locator('dialog').getByText('nicht mehr öffentlich verfügbar').waitFor();
  await page.locator('dialog .x').click();
  answers['moderation-list'] = CONTENTS;
  await entry(0).getByText('Prüfen & Details').click();
  await page.getByText('Inhaltskennung').waitFor();
  await inspect(console, 'content');
  await page.locator('dialog .x').click();

  answers['moderation-delete'] = { ok: false, status: 404, error: 'Dieser Inhalt ist nicht mehr da.' };
  await entry(0).locator('.bad').click();
  const looks = all('moderation-list').length;
  await button(page, 'Für alle löschen').click();
  await page.locator('dialog').getByText('nicht mehr da').waitFor();
  // Somebody else has deleted the content: the list doesn't offer it any longer.
  await until(() => all('moderation-list').length > looks);
  answers['moderation-delete'] = { deleted: true };
  await button(page, 'Für alle löschen').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(all('moderation-delete').at(-1), { kind: 'content', id: id('1') });
});

test('a console on the web shows what was published, and says where something is missing', async (t) => {
  const answers = { 'moderation-list': CONTENTS };
  const console = await open({ page: 'content', origin: 'https://tivora.example', answers });
  t.after(console.close);
  const figure = console.page.locator('.item figure').first();
  await figure.getByText('Medium nicht verfügbar.').waitFor();
  assert.equal(await figure.locator('img').getAttribute('src'), `/layers.php?file=${id('2')}`);
});
