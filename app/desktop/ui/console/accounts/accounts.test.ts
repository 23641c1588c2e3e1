import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import { type ConsoleContent, inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';

const NAMES = ['mira.w', 'aylin.demir', 'jonas_brandt', 'werbung4711'];
const account = (username: string, change: object = {}) => ({
  id: String(NAMES.indexOf(username)).repeat(32),
  username,
  email: `${username}@elbpost.example`,
  role: username === 'mira.w' ? 'owner' : 'user',
  blocked: username === 'werbung4711',
  online: username !== 'jonas_brandt',
  revision: 'one',
  ...(username !== 'jonas_brandt' && { progress: { level: 12, points: 29_480, color: '#8658bb' } }),
  ...change,
});
const AYLIN = account('aylin.demir');
const DETAIL = {
  user: { ...AYLIN, created_at: 1_741_972_920 },
  activePublishingDays: 13,
  moderatorApplication: { motivation: 'Ich bin jeden Abend da.\nUnd gern.', submittedAt: '2026-08-20T19:14:00Z' },
  counts: { posts: 86, reviews: 31, photos: 212, videos: 9, comments: 1048, profilePosts: 27, ratings: 164 },
  days: Array.from({ length: 30 }, (_, at) => ({ day: `${at + 1}.8.`, count: [0, 2, 1, 0, 5][at % 5] ?? 0 })),
  recent: [{ created: 1_787_370_480, type: 'Beitrag', title: 'Falkengrat', body: 'So sah es heute aus.' }],
  ratings: [{ updated: null, kind: 'Webseite', target: 'hoehenweg.example', stars: 5 }],
};
const GUESTS = {
  items: [
    { id: 'g-1', name: 'Wanderfalke', seen: 1_787_370_480, blocked: false, online: true, restrictionPeer: 'lift-1' },
    {
      ...{ id: 'g-2', name: 'kaufe_follower', seen: 0, blocked: true, online: true, restrictionPeer: 'lift-2' },
      block: { reason: 'Werbung' },
    },
  ],
  more: false,
  policy: { enabled: true, inactiveAfterDays: 90, retention: '' },
  counts: { active: 1842, inactive: 9317 },
};

async function open(content: Partial<ConsoleContent> = {}) {
  const answers = {
    'admin-users': { items: NAMES.map((name) => account(name)), more: true },
    'admin-user-detail': DETAIL,
    'admin-guests': GUESTS,
    ...content.answers,
  };
  const console = await openConsole({ page: 'users', ...content, answers });
  await console.page.waitForSelector('tbody tr');
  const last = (action: string) => console.asked.filter(([name]) => name === action).at(-1)?.[1];
  return { ...console, last };
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const deedOf = (page: Page, name: string) => page.locator('tr', { hasText: name }).locator('td:last-child button');

test('an operator finds an account, reads what it published, and gives it a role while somebody else changes it', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, answers, last } = console;
  await inspect(console, 'users');
  await page.fill('.filters input', 'aylin');
  await button(page, 'Online').click();
  await until(() => last('admin-users')?.filter === 'online');
  assert.deepEqual(last('admin-users'), { search: 'aylin', filter: 'online', offset: 0 });

  await button(page, 'aylin.demir').click();
  await page.getByText('Ich bin jeden Abend da.').waitFor();
  await inspect(console, 'user');
  await button(page, 'Rolle / Sperre verwalten').click();
  await page.selectOption('[name=role]', 'moderator');
  answers['admin-user-update'] = { ok: false, status: 409, error: 'Das Konto wurde inzwischen von deniz geändert.' };
  answers['admin-user-detail'] = { ...DETAIL, user: { ...DETAIL.user, role: 'admin', revision: 'two' } };
  for (let tries = 0; tries < 2; tries++) {
    await button(page, 'Änderungen speichern').click();
    await until(() => console.asked.filter(([name]) => name === 'admin-user-update').length > tries);
  }
  const refusal = page.locator('dialog .status');
  await until(async () => (await refusal.textContent())?.match(/^Das Konto .* Keine Änderung überschrieben\. .*\.$/));
  assert.equal((await refusal.textContent())?.split('Keine Änderung').length, 2);
  assert.equal(await page.inputValue('[name=role]'), 'moderator');
  await inspect(console, 'edit');
  await button(page, 'Aktuellen Kontostand laden').click();
  await until(async () => (await page.inputValue('[name=role]')) === 'admin');
  answers['admin-user-update'] = {};
  await page.selectOption('[name=role]', 'moderator');
  await button(page, 'Änderungen speichern').click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(last('admin-user-update'), {
    user: AYLIN.id,
    revision: 'two',
    role: 'moderator',
    blocked: false,
  });
});

test('somebody is kept out with a reason, and let in again without one', async (t) => {
  const console = await open({
    page: 'guests',
    answers: { 'admin-restrict': { ok: false, status: 500, error: 'Geht nicht.' } },
  });
  t.after(console.close);
  const { page, answers, last } = console;
  assert.match(
    (await page.textContent('.filters .note')) ?? '',
    /1\.842 aktive .* 9\.317 archivierte .* bleiben erhalten\.$/,
  );
  await deedOf(page, 'Wanderfalke').click();
  await page.fill('[name=reason]', 'Werbung in 14 Chats');
  await inspect(console, 'block');
  assert.equal(await page.locator('#admin-help-tip:popover-open').count(), 0, 'an explanation covers what comes next');
  // The browser cuts off pasted text that is too long, and the blocked person would read half a reason.
  await page.locator('[name=reason]').evaluate((field) => {
    const clipboardData = new DataTransfer();
    clipboardData.setData('text/plain', 'Lang '.repeat(300));
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }));
  });
  await page.getByText(/Nur die ersten 981 Zeichen/).waitFor();
  await button(page, 'Sperren').last().click();
  await page.locator('dialog').getByText('Geht nicht.').waitFor();
  assert.equal(await page.inputValue('[name=reason]'), 'Werbung in 14 Chats');
  // The page is marked until it has worked.
  const marked = (health: string) => page.waitForSelector(`nav [data-page=guests][data-health=${health}]`);
  await marked('critical');
  answers['admin-restrict'] = {};
  await button(page, 'Sperren').last().click();
  await page.waitForSelector('dialog', { state: 'detached' });
  await marked('ok');
  const usual = { duration: 'week', network: false };
  assert.deepEqual(last('admin-restrict'), { peer: 'g-1', blocked: true, reason: 'Werbung in 14 Chats', ...usual });
  await deedOf(page, 'kaufe_follower').click();
  // Meanwhile a colleague has shut them out for another reason. Whoever has read that may lift this block, too.
  const lift = { peer: 'lift-2', blocked: false, reason: '', ...usual };
  answers['admin-restrict'] = { ok: false, status: 409, error: 'Inzwischen gilt hier eine andere Sperre: Drohungen.' };
  await page.locator('dialog').getByRole('button', { name: 'Sperre aufheben' }).click();
  await page
    .locator('dialog')
    .getByText(/Drohungen\. Nichts wurde aufgehoben\./)
    .waitFor();
  assert.deepEqual(last('admin-restrict'), { ...lift, seen: { reason: 'Werbung' } });
  answers['admin-restrict'] = {};
  await page.locator('dialog').getByRole('button', { name: 'Sperre aufheben' }).click();
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(last('admin-restrict'), lift);
});

test('nobody sees a button for what they may not do', async (t) => {
  const moderator = await open({ role: 'moderator' });
  t.after(moderator.close);
  assert.equal(await moderator.page.getByText('Nur Ansicht').count(), NAMES.length);
  assert.equal(await button(moderator.page, 'Moderationsbewerbungen').count(), 0);
  await button(moderator.page, 'aylin.demir').click();
  await button(moderator.page, 'Öffentliches Profil öffnen').waitFor();
  assert.equal(await button(moderator.page, 'Rolle / Sperre verwalten').count(), 0);
  assert.equal(await moderator.page.getByText('Bewerbung für die Moderation').count(), 0);

  const admin = await open({ role: 'admin' });
  t.after(admin.close);
  for (const [name, deeds] of [
    ['aylin.demir', ['Zugang sperren', 'Schließen']],
    ['werbung4711', ['Sperre aufheben', 'Schließen']],
    ['mira.w', ['Schließen']],
  ] as const) {
    await deedOf(admin.page, name).click();
    assert.deepEqual(await admin.page.locator('dialog footer button').allTextContents(), deeds);
    assert.equal(await admin.page.isDisabled('[name=role]'), true);
    await button(admin.page, 'Schließen').last().click();
  }
  await deedOf(admin.page, 'aylin.demir').click();
  await button(admin.page, 'Zugang sperren').click();
  admin.answers['admin-user-detail'] = { ...DETAIL, user: { ...DETAIL.user, blocked: true, revision: 'two' } };
  await button(admin.page, 'Sperren').last().click();
  await button(admin.page, 'Sperre aufheben').waitFor();
  assert.equal(await admin.page.isChecked('[name=blocked]'), true);
  await button(admin.page, 'Schließen').last().click();
  admin.answers['admin-users'] = { items: [], more: false };
  await admin.page.locator('.filters input').press('Enter');
  await admin.page.getByText('Keine passenden Konten gefunden.').waitFor();
});
