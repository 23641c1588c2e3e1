import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import { type ArchiveItem, archiveMediaPath } from '../../../../shared/console/archive-actions.ts';

const id = (letter: string) => letter.repeat(32);
const AT = 1_787_370_480;
const WEB = 'https://tivora.example';

const archived = (letter: string, change: Partial<ArchiveItem> = {}): ArchiveItem => ({
  id: id(letter),
  kind: 'content',
  preview: { title: 'So sah es heute um halb sechs aus', body: 'Sonnenaufgang\nam Falkengrat.', bodyTruncated: false },
  author: { id: id('a'), username: 'aylin.demir' },
  deletedBy: { id: id('b'), username: 'kerstin.vogt' },
  deletedAt: AT,
  reason: 'Vermutete Werbung für eine Wander-App',
  case: { status: 'pending', appeal: 'requested', note: 'Kein Link, kein Rabattcode.', decision: '' },
  context: { label: 'Falkengrat: Rundweg mit Aussicht' },
  files: [
    {
      id: id('c'),
      name: 'grat.jpg',
      mime: 'image/jpeg',
      size: 2_184_193,
      available: true,
      verification: 'verified',
      previewAction: { action: 'admin-archive-file', id: id(letter), file: id('c') },
      url: archiveMediaPath(id(letter), id('c')),
    },
  ],
  version: 'one',
  canRestore: true,
  currentStateSHA: 'd'.repeat(64),
  ...change,
});
const ERASED = archived('2', {
  accountErased: true,
  case: { status: 'pending', appeal: 'none', note: '', decision: '' },
});
const BACK = archived('5', { restoredAt: AT + 60, case: { ...ERASED.case } });
const CHAT = archived('3', { kind: 'chat', publicContext: { verified: true, kind: 'global' } });
const UNPROVEN = archived('4', { kind: 'chat' });

async function open(content: Partial<ConsoleContent> = {}) {
  const console = await openConsole({
    page: 'archive',
    ...content,
    answers: {
      'admin-archive': {
        items: [archived('1'), ERASED, CHAT, UNPROVEN, BACK],
        privateMessagesIncluded: false,
        nextCursor: null,
      },
      'admin-archive-detail': { item: archived('1') },
      ...content.answers,
    },
  });
  await console.page.locator('.area, .notice, [role=alert]').first().waitFor();
  const all = (action: string) => console.asked.filter(([name]) => name === action).map(([, fields]) => fields);
  return { ...console, all };
}
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const look = (page: Page) => button(page, 'Inhalt & Prüfung öffnen').first().click();

test('a deletion is reviewed, and the thing put back: asked for once, after any failure anew', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, answers, all } = console;
  await page.getByText('Seite 1 · 4 öffentliche Vorgänge').waitFor();
  assert.match((await page.locator('.case').last().textContent()) ?? '', /Wiederhergestellt/);
  // The list goes on showing what was chosen in the filter, also after the next answer.
  const chosen = page.getByLabel('Prüfstand');
  await chosen.selectOption('reviewing');
  await button(page, 'Anzeigen').click();
  await until(() => all('admin-archive').at(-1)?.status === 'reviewing');
  await page.locator('.case').first().waitFor();
  assert.equal(await chosen.inputValue(), 'reviewing');
  await inspect(console, 'archive');
  await look(page);
  await page.getByText('Kein Link, kein Rabattcode.').waitFor();
  await inspect(console, 'archive-case');

  answers['admin-archive-case-save'] = { ok: false, status: 409, error: 'Geändert.' };
  await button(page, 'Prüfung & Einspruch bearbeiten').click();
  await page.selectOption('[name=appeal]', 'accepted');
  await page.fill('[name=decision]', 'Das war keine Werbung.');
  const save = button(page, 'Entscheidung speichern');
  await save.click();
  await page.locator('dialog').getByText('Deine Eingaben bleiben erhalten').waitFor();
  // After a conflict, one's own words stay, beside what somebody else has saved.
  const saved = { status: 'reviewing', appeal: 'reviewing', note: 'Ich frage nach.', decision: '' } as const;
  answers['admin-archive-detail'] = { item: archived('1', { version: 'two', case: saved }) };
  await button(page, 'Aktuellen Stand laden').click();
  await page.getByText('Inzwischen: In Prüfung · Einspruch in Prüfung · Ich frage nach.').waitFor();
  answers['admin-archive-case-save'] = {};
  await save.click();
  await save.waitFor({ state: 'detached' });
  const saves = all('admin-archive-case-save');
  const own = { requestId: saves[0]?.requestId, appeal: 'accepted', decision: 'Das war keine Werbung.' };
  assert.deepEqual([saves.length, saves[1]], [2, { id: id('1'), version: 'two', ...saved, ...own }]);

  const restore = button(page, 'Wiederherstellung bestätigen');
  answers['admin-archive-restore'] = {};
  await button(page, 'Wiederherstellung prüfen').click();
  await restore.click();
  await page.locator('dialog').getByText('Es wird nichts automatisch wiederholt').waitFor();
  assert.equal(await restore.count(), 0);
  await button(page, 'Nur Status prüfen').click();
  answers['admin-archive-restore'] = { restored: true };
  const reads = all('admin-archive-detail').length;
  await button(page, 'Wiederherstellung prüfen').click();
  await inspect(console, 'archive-restore');
  await restore.click();
  await restore.waitFor({ state: 'detached' });
  await until(() => all('admin-archive-detail').length > reads);
  const [first, second] = all('admin-archive-restore');
  assert.equal(second?.expectedStateSHA, 'd'.repeat(64));
  assert.notEqual(first?.requestId, second?.requestId);
});

test('nothing shows that the server hasn’t confirmed as public', async (t) => {
  const unsure = await open({ answers: { 'admin-archive': { items: [archived('1')], nextCursor: null } } });
  t.after(unsure.close);
  await unsure.page.getByText('Der öffentliche Archivbereich wurde nicht bestätigt.').first().waitFor();
  assert.equal(await unsure.page.locator('.case').count(), 0);

  const { page, answers, close } = await open({ rights: { 'admin-content-report-chat-detail': false } });
  t.after(close);
  await page.getByText('Seite 1 · 3 öffentliche Vorgänge').waitFor();
  assert.equal(await page.locator('option', { hasText: 'chats' }).count(), 0);
  answers['admin-archive-detail'] = { item: CHAT };
  await look(page);
  await page.locator('dialog').getByText('nicht zum erlaubten öffentlichen Prüfarchiv').waitFor();
  await page.locator('dialog .x').click();
  answers['admin-archive-detail'] = { item: ERASED };
  await look(page);
  await page.getByText('Dieser inhaltfreie Prüfvermerk').waitFor();
  assert.deepEqual(await page.locator('dialog footer button').allTextContents(), ['Status neu laden', 'Schließen']);
});

test('a file opens on the web alone, and only if it is the one that was asked for', async (t) => {
  const inApp = await open();
  t.after(inApp.close);
  await look(inApp.page);
  await inApp.page.getByText('Medium im geschützten Control Room ansehen').click();
  await until(() => inApp.all('protected').length === 1);
  assert.deepEqual(inApp.all('protected'), [{ page: 'archive' }]);

  const { page, answers, close } = await open({ origin: WEB });
  t.after(close);
  await look(page);
  const file = { mime: 'image/jpeg', url: archiveMediaPath(id('1'), id('c')), size: 9, name: 'grat.jpg' };
  const wrong = [{ url: archiveMediaPath(id('1'), id('e')) }, { mime: 'image/svg+xml' }, { size: 0 }];
  const media = page.locator('dialog img');
  for (const change of wrong) {
    answers['admin-archive-file'] = { file: { ...file, ...change } };
    await button(page, 'Geschützte Vorschau').click();
    await page.getByText('nicht vollständig bestätigt').waitFor();
    assert.equal(await media.count(), 0);
  }
  answers['admin-archive-file'] = { file };
  await button(page, 'Geschützte Vorschau').click();
  // The server has no file at this address.
  await page.getByText('Die geschützte Mediendatei ist nicht verfügbar.').waitFor();
  assert.equal(await media.getAttribute('src'), WEB + file.url);
});
