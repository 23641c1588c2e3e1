import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import type { Page } from 'playwright-core';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { accessible } from '../../../../tests/pictures.ts';
import { until } from '../../../../tests/waiting.ts';
import { NO_ANSWER } from '../../../shared/user-error.ts';

const id = 'a'.repeat(32);
const account = { id, username: 'Mira' };
const message = (digit: string, accountId: string) => ({
  id: digit.repeat(32),
  room: 'a'.repeat(64),
  sender: digit,
  name: 'Mira',
  text: `Nachricht ${digit}`,
  at: Date.now(),
  accountId,
});
const state = someState({ account, messages: [message('1', id), message('2', 'b'.repeat(32))] } as never);
const link = `https://tivora.example/public-share.php?type=chat&id=${id}`;

let alone: AlonePage;
let page: Page;
before(async () => {
  alone = await openPage(state);
  page = alone.page;
});
after(() => alone.close());
beforeEach(async () => {
  await alone.push(state);
  alone.asked.length = 0;
});

test('a message is shared, reported once however often it is sent, and taken back', async () => {
  const { answers, asked } = alone;
  const requestsOf = (name: string) => asked.filter(([asking]) => asking === name).map(([, value]) => value);
  const replies: Record<string, unknown[]> = {
    'public-share-link': [{ ok: true, url: link, preview: { title: 'Nachricht' } }],
    'content-report': [
      { ok: false, error: 'Server nicht erreichbar.' },
      { ok: true, duplicate: true },
    ],
  };
  answers['layer-request'] = ({ action }: { action: string }) => replies[action]?.shift() ?? { ok: true, items: [] };
  const toast = page.locator('#toast');
  const choose = async (text: string, entry: string) => {
    const row = page.locator('#messages li', { hasText: text });
    await row.hover();
    await row.getByRole('button', { name: 'Beitragsaktionen' }).dblclick();
    await page.getByRole('menu', { name: 'Beitragsaktionen' }).getByRole('menuitem', { name: entry }).click();
  };

  // Neither the app nor the page can copy: the user does it.
  answers['copy-share-text'] = () => ({ ok: false });
  await page.evaluate(() => Object.defineProperty(navigator, 'clipboard', { value: undefined }));
  await choose('Nachricht 2', 'Link kopieren');
  const byHand = page.getByRole('dialog', { name: 'Öffentlichen Link kopieren' });
  assert.equal(await byHand.getByRole('textbox').inputValue(), link);
  await toast.getByText('Öffentlicher Link bereit.').waitFor();
  await page.keyboard.press('Escape');

  await choose('Nachricht 2', 'Inhalt melden');
  const report = page.getByRole('dialog', { name: 'Öffentlichen Inhalt melden' });
  await report.waitFor();
  await accessible(page, 'dialog:modal:last-of-type');
  await report.getByLabel('Grund').selectOption('spam');
  await report.getByLabel('Begründung').fill('   zu kurz   ');
  await report.getByRole('button', { name: 'Meldung senden' }).click();
  await report.getByText('Bitte beschreibe den Grund mit 10 bis 2.000 Zeichen.').waitFor();
  await report.getByLabel('Begründung').fill('Immer wieder dieselbe Werbung.');
  // The words are saved while they are typed, because the app may restart for an update.
  const draft = () => (requestsOf('save-draft').at(-1) as { value: { text: string } | null } | undefined)?.value;
  await until(() => draft()?.text === 'Immer wieder dieselbe Werbung.');
  await report.getByRole('button', { name: 'Meldung senden' }).click();
  await report.getByText('Server nicht erreichbar.').waitFor();
  await report.getByRole('button', { name: 'Meldung senden' }).click();
  await report.getByText('Deine Meldung zu diesem Ziel liegt bereits vor.').waitFor();
  await until(() => draft() === null);
  const reports = requestsOf('layer-request').filter(
    (value) => (value as { action: string }).action === 'content-report',
  );
  assert.equal(reports.length, 2);
  assert.deepEqual(reports[0], reports[1]);
  await report.getByRole('button', { name: 'Schließen' }).last().click();

  // A deletion goes on when nobody waits for it.
  const deleted = Promise.withResolvers<unknown>();
  answers['delete-message'] = () => deleted.promise;
  await choose('Nachricht 1', 'Eigene Nachricht löschen');
  const question = page.getByRole('dialog', { name: 'Eigene Nachricht löschen?' });
  // The focus begins at the way out, so a screen reader has to read the question's words with the dialogue.
  const told = await question.evaluate(
    (dialog) => document.getElementById(dialog.getAttribute('aria-describedby') ?? '')?.textContent,
  );
  assert.match(told ?? '', /Eine geschützte Kopie bleibt/);
  await question.getByRole('button', { name: 'Eigene Nachricht löschen' }).click();
  await question.getByText('Inhalt wird gelöscht …').waitFor();
  assert.ok(await question.getByRole('button', { name: 'Schließen' }).isDisabled());
  await page.keyboard.press('Escape');
  await question.waitFor({ state: 'detached' });
  deleted.resolve({ ok: true });
  await toast.getByText('Dein Inhalt wurde gelöscht.').waitFor();
  assert.deepEqual(requestsOf('delete-message'), [{ id: '1'.repeat(32), room: 'a'.repeat(64) }]);

  // What got no answer goes on by itself. Then it is done, and the first attempt's failure is no news any more.
  const attempts: object[] = [{ ok: false, status: NO_ANSWER, error: 'Chatserver nicht erreichbar.' }, { ok: true }];
  answers['delete-message'] = () => attempts.shift();
  await choose('Nachricht 1', 'Eigene Nachricht löschen');
  await question.getByRole('button', { name: 'Eigene Nachricht löschen' }).click();
  await question.getByText('Noch nicht angekommen.', { exact: false }).waitFor();
  await alone.push({ ...state, connected: false });
  await alone.push(state);
  await question.waitFor({ state: 'detached' });
  await toast.getByText('Dein Inhalt wurde gelöscht.').waitFor();
});

test('somebody who withdraws their stars for a page takes their words with them', async () => {
  const { answers, asked } = alone;
  const layer = 'a'.repeat(64);
  const rating = { count: 1, average: 4, dimensions: [], mine: { overall: 4 } };
  const review = { id, title: 'Schön', body: 'Gern wieder.' };
  answers['layer-request'] = () => ({ ok: true, items: [], rating, review, canRate: true, public: true });
  await page.evaluate((target) => {
    const { TivoraRatings } = globalThis as unknown as { TivoraRatings: { open(...given: string[]): unknown } };
    void TivoraRatings.open('website', target, 'Falkengrat');
  }, layer);
  const form = page.getByRole('dialog', { name: 'Falkengrat' });
  await form.getByRole('button', { name: 'Beitragsaktionen' }).click();
  const entries = ['Öffentlich teilen …', 'Link kopieren', 'In meiner Chronik teilen', 'Eigene Bewertung löschen'];
  assert.deepEqual(await form.getByRole('menuitem').allTextContents(), entries);
  await form.getByRole('menuitem', { name: 'Eigene Bewertung löschen' }).click();
  const question = page.getByRole('dialog', { name: 'Eigene Bewertung löschen?' });
  await question.getByRole('button', { name: 'Eigene Bewertung löschen' }).click();
  await form.waitFor({ state: 'detached' });
  const sent = asked.map(([, value]) => value as { action?: string } | undefined);
  assert.deepEqual(
    sent.find((value) => value?.action === 'rating-set'),
    { action: 'rating-set', kind: 'website', target: layer, values: {}, review: { title: 'Schön', body: '' } },
  );
});

test('a menu belongs to one reader, opens within what holds it, and comes once to a place', async () => {
  const { push } = alone;
  const made = await page.evaluate((own) => {
    const { TivoraContentActions: actions } = globalThis as unknown as {
      TivoraContentActions: Record<string, (...given: unknown[]) => unknown>;
    };
    const card = document.createElement('div');
    card.popover = 'manual';
    card.id = 'card';
    card.textContent = 'Ein Beitrag für Freunde';
    document.body.append(card);
    card.showPopover();
    const target = { kind: 'profile-post', id: own, audience: 'friends', canDelete: true, onDelete: async () => {} };
    const first = actions.decorate?.(card, target);
    const others = actions.decorate?.(document.createElement('div'), { ...target, canDelete: false });
    return [first === actions.decorate?.(card, target), card.children.length, others === undefined];
  }, id);
  assert.deepEqual(made, [true, 1, true]);
  const button = page.locator('#card').getByRole('button', { name: 'Beitragsaktionen' });
  const menu = page.locator('#card').getByRole('menu');
  await button.click();
  assert.deepEqual(await menu.getByRole('menuitem').allTextContents(), ['Eigenen Beitrag löschen']);
  await page.keyboard.press('Escape');
  assert.ok(await button.evaluate((element) => element === document.activeElement));
  // A press on the button of an open menu would only close it.
  await menu.waitFor({ state: 'detached' });

  await button.click();
  await menu.getByRole('menuitem').click();
  const question = page.getByRole('dialog', { name: 'Eigenen Beitrag löschen?' });
  await question.waitFor();
  await push({ ...state, account: { ...account, id: 'c'.repeat(32) } } as never);
  await question.waitFor({ state: 'detached' });
  await button.click();
  await page.locator('#toast').getByText('Öffne den Beitrag nach der Anmeldung erneut.').waitFor();
  assert.equal(await menu.count(), 0);

  // Reports are taken only from members who can be asked back.
  for (const [reader, text, buttons] of [
    [{ account: null }, 'Melde dich an, damit das Moderationsteam', ['Anmelden / Konto erstellen']],
    [{ account, anonymous: true }, 'Schalte den anonymen Lesemodus aus', []],
  ] as const) {
    await push({ ...state, ...reader } as never);
    await page.evaluate((user) => {
      const { TivoraContentActions: actions } = globalThis as unknown as {
        TivoraContentActions: { reportUser(id: string): unknown };
      };
      actions.reportUser(user);
    }, id);
    // A broken connection doesn't make another reader of them, and closes nothing.
    await push({ ...state, ...reader, connected: false, selfId: '' } as never);
    const report = page.getByRole('dialog', { name: 'Profil melden' });
    await report.getByText(text).waitFor();
    assert.deepEqual(await report.locator('footer button').allTextContents(), buttons);
    await page.keyboard.press('Escape');
    await report.waitFor({ state: 'detached' });
  }
});
