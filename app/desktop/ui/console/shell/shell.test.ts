import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { rest } from '../../../../../tests/at-rest.ts';
import { type ConsoleContent, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';
import { MAKER_HOST } from '../../../../shared/build-settings.ts';

const account = (username: string) => ({
  id: username.padEnd(32, '0'),
  username,
  email: `${username}@post.example`,
  role: 'user',
  blocked: false,
  online: true,
  revision: 'one',
});
const ACCOUNTS = { items: [account('aylin')], more: true };
/** Accounts in another order each time. */
const moving = (turn: number) =>
  Array.from({ length: 45 }, (_, at) => account(at === (turn % 3) + 40 ? 'aylin' : `user${(at + turn) % 44}`));
const GUESTS = { items: [], more: false, counts: { active: 1, inactive: 2 } };
const LOCKED = { ok: false, status: 428, error: 'Bitte bestätige deinen Authenticator-Code.' };
const status = (change: object = {}) => ({
  role: 'owner',
  permissions: { effective: { 'admin-users': true, 'admin-restrict': true, 'admin-user-update': true }, revision: 'a' },
  pages: ['users', 'guests'],
  twoFactor: { required: false, setupRequired: false },
  displaySettings: { pollMs: 60_000 },
  ...change,
});

async function open(content: Partial<ConsoleContent> = {}) {
  const answers = { 'admin-status': status(), 'admin-users': ACCOUNTS, 'admin-guests': GUESTS, ...content.answers };
  const console = await openConsole({ page: 'users', ...content, answers });
  const times = (action: string) => console.asked.filter(([name]) => name === action).length;
  return { ...console, times };
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/** Comes back to the window: news load, unless they would disturb. */
const look = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
const heading = (page: Page) => page.textContent('.heading h1');
/** Asks the page what the app asks before it opens another window in its place. */
const mayClose = (page: Page) =>
  page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-may-close', { cancelable: true })));

test('a lock covers a half-written form, and takes away nothing of it', async (t) => {
  const { page, answers, times, close } = await open({ answers: { 'admin-restrict': LOCKED } });
  t.after(close);
  await page.fill('.filters input', 'aylin');
  await button(page, 'Verwalten').click();
  await button(page, 'Zugang sperren').click();
  assert.equal(await mayClose(page), true);
  await page.fill('[name=reason]', 'Werbung in 14 Chats');
  const required = { required: true, setupRequired: false };
  answers['admin-twofactor-status'] = { twoFactor: { enabled: true, required: true, recoveryRemaining: 8 } };
  answers['admin-status'] = status({ twoFactor: required });
  await button(page, 'Sperren').click();
  await page.getByRole('heading', { name: 'Control Room entsperren', level: 1 }).waitFor();
  // Other parts that hear of the lock meanwhile make no second one.
  await page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-twofactor-required')));
  assert.equal(times('admin-status'), 2);
  for (let presses = 0; presses < 3; presses++) await page.keyboard.press('Escape');
  const cover = await page.locator('.door').evaluate((door) => {
    const { width, height } = door.getBoundingClientRect();
    return [width, height, door.matches(':modal'), getComputedStyle(door).opacity];
  });
  assert.deepEqual(cover, [1540, 980, true, '1']);
  assert.equal(await mayClose(page), false);

  answers['admin-status'] = status();
  answers['admin-restrict'] = {};
  answers['admin-twofactor-verify'] = { twoFactor: { required: false } };
  await page.locator('.door [name=code]').pressSequentially('471082');
  await page.waitForSelector('.door', { state: 'detached' });
  assert.equal(await page.inputValue('[name=reason]'), 'Werbung in 14 Chats');
  await page.locator('dialog').getByText('Bitte sende es noch einmal.').waitFor();
  await button(page, 'Sperren').click();
  await until(() => times('admin-restrict') === 2);
});

test('what somebody wanted to read is there once they have unlocked, and buttons come and go with the right to them', async (t) => {
  const effective = {
    'admin-users': true,
    'admin-restrict': true,
    'admin-user-update': true,
    'admin-user-detail': true,
  };
  const unlocked = status({ permissions: { effective, revision: 'a' } });
  const { page, answers, close } = await open({ answers: { 'admin-status': unlocked, 'admin-user-detail': LOCKED } });
  t.after(close);
  answers['admin-status'] = status({ twoFactor: { required: true, setupRequired: false } });
  answers['admin-twofactor-status'] = { twoFactor: { enabled: true, required: true, recoveryRemaining: 8 } };
  await button(page, 'aylin').click();
  const code = page.locator('.door [name=code]');
  await code.waitFor();
  answers['admin-status'] = unlocked;
  answers['admin-twofactor-verify'] = { twoFactor: { required: false } };
  const user = { ...account('aylin'), created_at: 1 };
  answers['admin-user-detail'] = { user, activePublishingDays: 3, counts: {}, days: [], recent: [], ratings: [] };
  await code.pressSequentially('471082');
  await page.locator('dialog').getByText('3 Tage mit Veröffentlichungen').waitFor();

  await page.keyboard.press('Escape');
  await page.locator('[data-page=guests]').click();
  answers['admin-guests'] = { ...GUESTS, items: [{ id: 'g-1', name: 'Paula', seen: 1, blocked: false, online: true }] };
  await look(page);
  await button(page, 'Sperren').click();
  answers['admin-restrict'] = { ok: false, status: 403, error: 'Dafür fehlen dir die Rechte.' };
  const less = { ...effective, 'admin-restrict': false };
  answers['admin-status'] = status({ permissions: { effective: less, revision: 'b' } });
  await page.locator('dialog').getByRole('button', { name: 'Sperren' }).click();
  // The page is drawn anew behind the dialogue, which still tells why.
  await page.locator('tbody').getByText('Nur Ansicht').waitFor();
  await page.locator('dialog').getByText('Dafür fehlen dir die Rechte.').waitFor();

  // Nothing refuses what a new right lets them do: it is there when they come back to the window.
  await page.keyboard.press('Escape');
  answers['admin-status'] = status({ permissions: { effective, revision: 'c' } });
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.locator('tbody').getByRole('button', { name: 'Sperren' }).waitFor();
});

test('how something ends once its dialogue is closed is told, and leaves all else standing', async (t) => {
  const { page, answers, times, close } = await open();
  t.after(close);
  const refuse: (() => void)[] = [];
  answers['admin-restrict'] = () =>
    new Promise((done) => refuse.push(() => done({ ok: false, status: 409, error: 'Schon länger gesperrt.' })));
  await button(page, 'Verwalten').click();
  const message = page.locator('#toast:popover-open', { hasText: 'Schon länger gesperrt.' });
  for (const time of [1, 2]) {
    await button(page, 'Zugang sperren').click();
    await button(page, 'Sperren').click();
    await until(() => times('admin-restrict') === time);
    // The way out would promise to undo what is under way.
    assert.equal(await button(page, 'Abbrechen').isDisabled(), true);
    await page.keyboard.press('Escape');
    // The message stands in the dialogue below, where the second one finds its place already.
    refuse.pop()?.();
    await message.waitFor();
    await until(async () => (await page.locator('dialog').count()) === 1);
  }
  // A success is told as well.
  let block = () => {};
  answers['admin-restrict'] = () => new Promise((done) => (block = () => done({})));
  await button(page, 'Zugang sperren').click();
  await button(page, 'Sperren').click();
  await until(() => times('admin-restrict') === 3);
  await page.keyboard.press('Escape');
  block();
  await page.locator('#toast:popover-open', { hasText: 'Erledigt: Zugang sperren · aylin' }).waitFor();
  // Nobody has to wait for an answer that may never come.
  await page.waitForSelector('dialog', { state: 'detached' });
  await page.clock.install();
  await button(page, 'Verwalten').click();
  await button(page, 'Zugang sperren').click();
  await button(page, 'Sperren').click();
  await until(() => times('admin-restrict') === 4);
  await page.clock.runFor(10_000);
  await page.getByRole('dialog', { name: 'Zugang sperren · aylin' }).locator('.out', { hasText: 'Schließen' }).click();
  assert.equal(await page.locator('dialog').count(), 1);
  await page.keyboard.press('Escape');
  await page.locator('[data-page=guests]').click();
  await page.getByText('Gäste · stabile Kennungen').waitFor();
});

test('somebody who has no business here, and whoever the server can’t answer, stands before a door with a way back', async (t) => {
  const { page, answers, times, close } = await open({ answers: { 'admin-status': status({ role: 'user' }) } });
  t.after(close);
  await page.getByText('Nur Administratoren haben Zugriff auf diesen Bereich.').waitFor();
  assert.equal(await page.locator('nav li:visible').count(), 0);
  answers['admin-status'] = { ok: false, status: 401, error: 'Deine Anmeldung ist abgelaufen.' };
  await button(page, 'Anmeldung und Sicherheitsstatus erneut prüfen').click();
  await page.getByRole('heading', { name: 'Erneut anmelden' }).waitFor();
  const signIn = page.getByRole('link', { name: 'Zur sicheren Anmeldung' });
  assert.equal(await signIn.getAttribute('href'), `https://${MAKER_HOST}/control-login.html?page=users`);
  answers.protected = {};
  await button(page, 'Geschützten Control Room in der App öffnen').click();
  await until(() => times('protected') === 1);
  // Anyone who has signed in elsewhere is let in as soon as they come back.
  answers['admin-status'] = status();
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await button(page, 'Verwalten').waitFor();

  // The page's key belongs to the earlier sign-in, and no longer works, not even to ask for its rights.
  answers['admin-users'] = { ok: false, status: 403, error: 'Nicht erlaubt.' };
  const known = times('state');
  answers['admin-status'] = () => (times('state') > known ? status() : { ok: false, status: 403, error: 'Geändert.' });
  answers.state = { username: 'mira.w', version: '1' };
  await look(page);
  await until(() => times('state') > known);
  answers['admin-users'] = { ok: false, status: 401, error: 'Deine Anmeldung ist abgelaufen.' };
  await look(page);
  await page.getByRole('heading', { name: 'Erneut anmelden' }).waitFor();
  answers['admin-users'] = ACCOUNTS;
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.getByRole('heading', { name: 'Erneut anmelden' }).waitFor({ state: 'detached' });
  await button(page, 'Verwalten').waitFor();

  // The way back stands above what is half-written in a dialogue, which waits.
  await button(page, 'Verwalten').click();
  await button(page, 'Zugang sperren').click();
  await page.fill('[name=reason]', 'Werbung');
  answers['admin-restrict'] = { ok: false, status: 401, error: 'Deine Anmeldung ist abgelaufen.' };
  await button(page, 'Sperren').last().click();
  await page.locator('.door').getByRole('link', { name: 'Zur sicheren Anmeldung' }).click({ trial: true });
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await page.locator('.door').waitFor({ state: 'detached' });
  assert.equal(await page.inputValue('[name=reason]'), 'Werbung');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await page.waitForSelector('dialog', { state: 'detached' });

  // A lost answer while rights are read anew is no dead end either.
  answers['admin-users'] = { ok: false, status: 403, error: 'Nicht erlaubt.' };
  answers['admin-status'] = { ok: false, status: 500, error: 'Der Server antwortet nicht.' };
  await look(page);
  await page.getByText('Der Server antwortet nicht.').waitFor();
  answers['admin-status'] = status({ pages: ['guests'], permissions: { effective: {}, revision: 'b' } });
  await button(page, 'Anmeldung und Sicherheitsstatus erneut prüfen').click();
  await page.getByText('Gäste · stabile Kennungen').waitFor();
  await page.getByText('„Nutzerverwaltung“ ist für dich nicht mehr freigegeben.').waitFor();
  assert.equal(await page.locator('nav li:visible').count(), 1);

  // Somebody else has signed in: nothing of the first reader is left.
  answers.state = { username: 'deniz', version: '1' };
  answers['admin-status'] = status();
  await page.evaluate(() => window.dispatchEvent(new Event('tivora-admin-twofactor-required')));
  await page.getByText('deniz · Inhaber').first().waitFor();
});

test('news disturb nobody who types or reads, and a page that is opened again has what was typed', async (t) => {
  const { page, asked, answers, times, close } = await open();
  t.after(close);
  await button(page, 'Verwalten').waitFor();
  const search = page.locator('.filters input');
  await search.fill('mond');
  await look(page);
  assert.equal(times('admin-users'), 1, 'asked although somebody types');
  await page.locator('h1').click();
  answers['admin-users'] = { items: [account('kerstin'), account('aylin')], more: true };
  const row = await page.locator('tbody tr').elementHandle();
  await look(page);
  await page.getByText('kerstin', { exact: true }).waitFor();
  assert.deepEqual(
    [await search.inputValue(), await row?.textContent()],
    ['mond', await page.locator('tbody tr').nth(1).textContent()],
  );

  // Anyone who reads a long list stays where they are, with the focus on the same row.
  answers['admin-users'] = () => ({ items: moving(times('admin-users')), more: true });
  const aylin = page.locator('tr', { hasText: 'aylin' }).getByRole('button', { name: 'Verwalten' });
  await look(page);
  await until(async () => (await page.locator('tbody tr').count()) > 40);
  await aylin.focus();
  const place = () => page.evaluate(() => [document.activeElement?.closest('tr')?.dataset.dashboardKey, scrollY]);
  const before = await place();
  await page.evaluate(async () => {
    const line = document.querySelector<HTMLElement>('.heading time');
    for (let polls = 0; polls < 100; polls++) {
      const at = line?.dataset.updated;
      // Two answers may come within the same millisecond.
      while (line?.dataset.updated === at) {
        document.dispatchEvent(new Event('visibilitychange'));
        await new Promise((done) => setTimeout(done));
      }
    }
  });
  assert.deepEqual(await place(), before);

  // News may come at any moment, and there is still a next page then.
  answers['admin-users'] = ({ offset }: { offset: number }) =>
    offset ? { items: [account('kerstin')], more: false } : { items: moving(0), more: true };
  await button(page, 'Weitere →').click();
  await page.locator('button:focus', { hasText: '← Zurück' }).waitFor();
  const loads = times('admin-users');
  await page.locator('[data-page=users]').click();
  assert.equal(times('admin-users'), loads, 'the entry of the page shown loaded it again');
  await page.locator('[data-page=guests]').click();
  await page.getByText('Gäste · stabile Kennungen').waitFor();
  // The app sends this event where another of its windows leads here.
  await page.evaluate(() => window.dispatchEvent(new CustomEvent('tivora-admin-show', { detail: { page: 'users' } })));
  await button(page, 'Verwalten').first().waitFor();
  assert.equal(await search.inputValue(), 'mond');
  assert.deepEqual(asked.filter(([name]) => name === 'admin-users').at(-1)?.[1], {
    search: '',
    filter: 'all',
    offset: 0,
  });

  // The search in the header shows in the page's own field.
  await page.locator('.top input').fill('tomek');
  await page.locator('.top input').press('Enter');
  await until(async () => (await search.inputValue()) === 'tomek');
  assert.equal(await heading(page), 'Nutzerverwaltung');
});

test('a press just after the rows have moved opens nobody else', async (t) => {
  const { page, answers, close } = await open();
  t.after(close);
  const manage = button(page, 'Verwalten');
  await manage.waitFor();
  await page.clock.install();
  await page.clock.pauseAt(Date.now() + 10_000);
  await rest(manage);
  answers['admin-users'] = { items: [account('kerstin'), account('aylin')], more: true };
  await look(page);
  await page.getByText('kerstin', { exact: true }).waitFor();
  const press = async () => {
    await page.mouse.down();
    await page.mouse.up();
  };
  await press();
  assert.equal(await page.locator('dialog').count(), 0);
  await press();
  await page.getByRole('dialog', { name: 'Konto verwalten · kerstin' }).waitFor();
  await page.keyboard.press('Escape');

  // Whoever has had the time to see the button means it.
  await look(page);
  answers['admin-users'] = { items: [account('tomek'), account('kerstin')], more: true };
  await look(page);
  await page.getByText('tomek', { exact: true }).waitFor();
  await page.clock.runFor(400);
  await press();
  await page.getByRole('dialog', { name: 'Konto verwalten · tomek' }).waitFor();
});

test('what the server forbids by name isn’t even sent; what it doesn’t name is', async (t) => {
  const forbidden = status({ permissions: { effective: { 'admin-users': false }, revision: 'a' } });
  const { page, times, close } = await open({ answers: { 'admin-status': forbidden } });
  t.after(close);
  await page.getByText('Diese Funktion ist für deinen aktuellen Zugriff nicht freigegeben.').waitFor();
  await page.locator('[data-page=guests]').click();
  await page.getByText('Gäste · stabile Kennungen').waitFor();
  assert.deepEqual([times('admin-users'), times('admin-guests'), times('admin-status')], [0, 1, 1]);
});

test('in a browser neither its way back nor a sign-out takes anything half-written along unasked', async (t) => {
  const { page, times, close } = await open({ served: true });
  t.after(close);
  const asked: string[] = [];
  page.on('dialog', (dialog) => {
    asked.push(dialog.type());
    return dialog.dismiss();
  });
  await button(page, 'Verwalten').click();
  await button(page, 'Zugang sperren').click();
  await page.fill('[name=reason]', 'Werbung in 14 Chats');
  await page.evaluate(() => history.back());
  await until(() => asked.length > 0);
  assert.deepEqual(asked, ['beforeunload']);
  assert.equal(await page.inputValue('[name=reason]'), 'Werbung in 14 Chats');
  // The dialogue covers this button, but the door has the same one above all that is half-written.
  await page.locator('.top button', { hasText: 'Abmelden' }).dispatchEvent('click');
  const question = page.getByRole('dialog', { name: 'Mit ungespeicherten Eingaben abmelden?' });
  await question.getByRole('button', { name: 'Abbrechen' }).click();
  assert.deepEqual([times('sign-out'), await page.inputValue('[name=reason]')], [0, 'Werbung in 14 Chats']);
  await page.fill('[name=reason]', '');
  await page.evaluate(() => history.back());
  await page.waitForURL('about:blank');
});

test('a failed answer leaves the last one standing, says so, and marks the page', async (t) => {
  const { page, answers, asked, times, close } = await open();
  t.after(close);
  await button(page, 'Verwalten').waitFor();
  // A single lost answer moves nothing under anybody's pointer: the next one is asked for at once.
  await page.evaluate(() => {
    const look = () => {
      if (document.querySelector('.observability-transport-note')) document.title = 'moved';
    };
    new MutationObserver(look).observe(document.body, { childList: true, subtree: true });
  });
  const before = times('admin-users');
  answers['admin-users'] = () => {
    answers['admin-users'] = ACCOUNTS;
    return { ok: false, error: 'Server nicht erreichbar.' };
  };
  await look(page);
  await until(() => times('admin-users') === before + 2);
  assert.notEqual(await page.title(), 'moved');
  answers['admin-users'] = { ok: false, status: 503, error: 'Gerade nicht erreichbar.' };
  await look(page);
  await page.getByText('Gerade nicht erreichbar.').waitFor();
  assert.equal(await page.locator('[data-page=users]').getAttribute('aria-label'), 'Nutzerverwaltung · Fehler');
  assert.equal(await page.locator('tbody tr').count(), 1);
  // People press again after a lost answer, and still miss nobody in the list.
  const failed = times('admin-users');
  for (const press of [1, 2]) {
    await page.locator('button:not([aria-disabled])', { hasText: 'Weitere →' }).click();
    await until(() => times('admin-users') === failed + press);
  }
  assert.equal(asked.findLast(([name]) => name === 'admin-users')?.[1].offset, 50);
  answers['admin-users'] = ACCOUNTS;
  await look(page);
  await page.getByText('Gerade nicht erreichbar.').waitFor({ state: 'detached' });

  answers['admin-guests'] = { more: false };
  await page.locator('[data-page=guests]').click();
  await page.getByText('Die Ansicht konnte nicht geladen werden.').waitFor();
  answers['admin-guests'] = GUESTS;
  await button(page, 'Erneut versuchen').click();
  await page.getByText('Gäste · stabile Kennungen').waitFor();

  // Behind a lock, nothing counts as out of date: only its reader has to show who they are.
  Object.assign(answers, {
    'admin-guests': LOCKED,
    'admin-status': status({ twoFactor: { required: true, setupRequired: false } }),
  });
  await look(page);
  await page.getByRole('heading', { name: 'Control Room entsperren', level: 1 }).waitFor();
  assert.equal(await page.locator('.observability-transport-note').count(), 0);
});

test('a computer’s clock that is set back stops no page', async (t) => {
  const { page, times, close } = await open();
  t.after(close);
  await page.clock.install();
  await page.reload();
  await button(page, 'Verwalten').waitFor();
  const before = times('admin-users');
  await page.evaluate(() => {
    const { now } = Date;
    Date.now = () => now() - 3_600_000;
  });
  await page.clock.runFor(61_000);
  await until(() => times('admin-users') > before);
});

test('a page that couldn’t come without a network comes by itself once there is one', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, answers } = console;
  answers['admin-guests'] = GUESTS;
  const part = '**/chunks/guests-*.js';
  await page.route(part, (route) => route.abort('internetdisconnected'));
  await page.reload();
  await page.locator('[data-page=guests]').click();
  await page.getByText('Die Ansicht konnte nicht geladen werden.').waitFor();
  await page.unroute(part);
  await look(page);
  await page.getByText('Gäste · stabile Kennungen').waitFor();
});

test('whoever has an older console open than the server has loads it anew', async (t) => {
  const { page, close } = await open();
  t.after(close);
  const part = '**/chunks/guests-*.js';
  await page.route(part, (route) => route.fulfill({ status: 404 }));
  await page.reload();
  await page.locator('[data-page=guests]').click();
  await button(page, 'Control Room neu laden').waitFor();
  await page.unroute(part);
  await button(page, 'Control Room neu laden').click();
  await page.getByText('Gäste · stabile Kennungen').waitFor();
});

test('all pages are read anew at once: which of them failed is told, and nothing unsaved is drawn over', async (t) => {
  const effective = { 'admin-users': true, 'admin-refresh-all': true };
  const at = 1_787_420_472;
  const { page, answers, times, close } = await open({
    answers: {
      'admin-status': status({ permissions: { effective, revision: 'a' }, pages: ['users', 'guests', 'appeals'] }),
      'admin-refresh-all': {
        views: {},
        errors: { guests: 'Serverfehler', appeals: 'Serverfehler' },
        at: Date.now() / 1000,
      },
    },
  });
  t.after(close);
  await button(page, 'Verwalten').waitFor();
  const all = button(page, 'Alles aktualisieren');
  await all.click();
  await page.getByText('Aktualisiert · nicht erreichbar: Gäste, Einsprüche').waitFor();
  assert.equal(times('admin-users'), 2);
  for (const key of ['guests', 'appeals']) {
    assert.equal(await page.locator(`[data-page=${key}]`).getAttribute('data-health'), 'attention', key);
  }

  answers['admin-refresh-all'] = { views: {}, errors: {}, at };
  await page.locator('.filters').evaluate((part) => (part.dataset.unsaved = 'true'));
  await all.click();
  await page
    .getByText(/^Alle verfügbaren Verwaltungsdaten neu abgerufen · .* · offene Eingaben bleiben erhalten\.$/)
    .waitFor();
  assert.deepEqual([times('admin-users'), await all.getAttribute('data-updated')], [2, String(at)]);

  // While pages fail, reading all anew fails as well, and nobody is left waiting for it.
  answers['admin-users'] = answers['admin-refresh-all'] = { ok: false, status: 503, error: 'Gerade nicht erreichbar.' };
  await page.locator('.filters').evaluate((part) => delete part.dataset.unsaved);
  await look(page);
  await page.locator('.observability-transport-note').waitFor();
  await all.click();
  await page.locator('.status', { hasText: 'Gerade nicht erreichbar.' }).waitFor();
  answers['admin-refresh-all'] = LOCKED;
  await all.click();
  await page.locator('.status').waitFor({ state: 'detached' });
});

test('what was half-written in a dialogue when a sign-in ended stands in the next window', async () => {
  const before = await open();
  const write = async ({ page }: typeof before) => {
    await button(page, 'Verwalten').first().click();
    await button(page, 'Zugang sperren').click();
  };
  await write(before);
  await before.page.fill('[name=reason]', 'Werbung in 14 Chats');
  const writtenBy = (of: string, { page } = before) =>
    page.evaluate((of) => {
      const detail: { of: string; written?: unknown } = { of };
      window.dispatchEvent(new CustomEvent('tivora-admin-words', { detail }));
      return detail.written;
    }, of);
  const written = await writtenBy('mira.w');
  assert.equal(await writtenBy('jonas'), undefined, 'who is signed in to the app, and didn’t write it');
  await before.close();
  assert.match(JSON.stringify(written), /Werbung in 14 Chats/);

  // The app gives half-written words only once, and the server may not answer at that moment.
  const inAnotherWindow = { dialogues: [['Notiz', [['note', { given: '', typed: 'Erledigt?' }]]]] };
  const given = [written, inAnotherWindow];
  const state = () => ({ username: 'mira.w', version: '0.44.2', inline: true, words: given.splice(0) });
  const after = await open({ answers: { state, 'admin-status': { ok: false, error: 'Der Server antwortet nicht.' } } });
  await after.page.getByText('Der Server antwortet nicht.').waitFor();
  assert.match(JSON.stringify(await writtenBy('mira.w', after)), /Werbung in 14 Chats.*Erledigt\?/, 'if it closes now');
  after.answers['admin-status'] = status();
  await button(after.page, 'Anmeldung und Sicherheitsstatus erneut prüfen').click();
  await write(after);
  assert.equal(await after.page.inputValue('[name=reason]'), 'Werbung in 14 Chats');
  await after.close();
});
