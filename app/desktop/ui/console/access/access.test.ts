import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type ConsoleContent, inspect, openConsole, published } from '../../../../../tests/console.ts';
import { accessible } from '../../../../../tests/pictures.ts';
import { until } from '../../../../../tests/waiting.ts';
import type { AccessModel, PermissionGroup } from '../../../../shared/console/access-actions.ts';
import type { Role } from '../../../../shared/console/roles.ts';

const REVISION = '9f3c1a7be204'.padEnd(64, '0');
const CAPABILITIES = [
  ['moderation-delete', 'moderation'],
  ['moderation-media', 'moderation'],
  ['admin-content-report-chat-detail', 'moderation'],
  ['admin-restrict', 'users'],
  ['admin-users', 'users'],
  ['admin-activity', 'activity'],
  ['admin-access-group-save', 'access'],
  ['admin-access-user-save', 'access'],
  ['admin-project-chat', 'development'],
  ['admin-user-update', 'users'],
].map(([id = '', category = '']) => ({ id, label: id, category, delegable: id !== 'admin-user-update' }));
const ALL = Object.fromEntries(CAPABILITIES.map(({ id }) => [id, true]));

const group = (digit: number, name: string, change: Partial<PermissionGroup> = {}): PermissionGroup => ({
  id: `group-${String(digit).repeat(32)}`,
  name,
  mode: 'additional',
  grants: ['moderation-delete', 'moderation-media', 'admin-project-chat'],
  builtin: false,
  canEdit: true,
  canChangeMode: true,
  ...change,
});
const EVENING = group(1, 'Abendmoderation');
const BOOKS = group(2, 'Buchhaltung', { mode: 'base', canEdit: false });
const PRESET = group(3, 'Moderation', { id: 'preset-moderator', builtin: true, roles: ['moderator'] });

const record = {
  reasons: { 'admin-users': 'Rollenvorlage Moderator' },
  policyRevision: REVISION,
  additionalGroups: [],
};
const account = (digit: number, username: string, role: Role, groupIds: string[] = []) => ({
  id: String(digit).repeat(32),
  username,
  role,
  ...(role === 'admin' && { adminMode: groupIds.length > 0 ? 'restricted' : 'full' }),
  groupIds,
  overrides: { 'admin-users': 'deny' },
  canEdit: role !== 'owner',
  permissions: { role, effective: { 'admin-users': true }, ...record, usesLegacyPreset: true, baseGroups: [] },
});
const KERSTIN = account(5, 'kerstin.vogt', 'moderator', [EVENING.id]);
const MODEL = {
  revision: REVISION,
  permissions: {
    role: 'owner',
    effective: ALL,
    ...record,
    usesLegacyPreset: true,
    baseGroups: [],
    canCreateBaseGroup: true,
  },
  capabilities: CAPABILITIES,
  groups: [PRESET, EVENING, BOOKS],
  users: [
    account(1, 'mira.w', 'owner'),
    account(2, 'deniz', 'admin'),
    account(3, 'ruth.ohm', 'admin', [BOOKS.id]),
    KERSTIN,
  ],
  activation: { ready: true, reason: '' },
} satisfies Record<keyof AccessModel, unknown>;

const ROW = { email: '', online: true, blocked: true, revision: 'two' };
const ADMINS = { items: [{ ...ROW, id: '2'.repeat(32), username: 'deniz', role: 'admin' }], more: false };

async function open(content: Partial<ConsoleContent> = {}) {
  const answers = { 'admin-access': MODEL, 'admin-users': ADMINS, inline: {}, ...content.answers };
  const console = await openConsole({ page: 'access', rights: ALL, ...content, answers });
  await console.page.getByRole('tab', { name: 'Konten' }).waitFor();
  const { page } = console;
  const last = (action: string) => console.asked.filter(([name]) => name === action).at(-1)?.[1];
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  return { ...console, last, press };
}

test('an owner reads who may do what, gathers functions in a group, and makes an exception', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, answers, last, press } = console;
  await page.getByText('deniz · 2222').waitFor();
  await inspect(console, 'access');
  assert.deepEqual(last('admin-users'), { search: '', filter: 'admin', offset: 0 });
  await page.locator('tr', { hasText: 'kerstin' }).getByRole('button', { name: 'Wirksame Rechte' }).click();
  const rights = page.locator('dialog tr', { hasText: 'Nutzerkonten ansehen' });
  assert.match((await rights.textContent()) ?? '', /Erlaubt.*Rollenvorlage Moderator/);
  assert.equal(await page.locator('dialog tr', { hasText: 'project-chat' }).count(), 0);
  await press('Schließen');

  await page.getByRole('tab', { name: 'Gruppen' }).click();
  assert.deepEqual(await page.locator('.tab tbody td:nth-child(2)').allTextContents(), ['2', '2', '2']);
  await press('Gruppe bearbeiten');
  await page.fill('dialog [type=search]', 'nutzer');
  await page.press('dialog [type=search]', 'Enter');
  await page.getByText('2 von 8 Funktionen').waitFor();
  await press('Sichtbare Funktionen auswählen');
  assert.equal(last('admin-access-group-save'), undefined);
  await page.fill('dialog [type=search]', '');
  await accessible(page, 'dialog');
  answers['admin-access-group-save'] = { ok: false, status: 409, error: 'Inzwischen geändert.' };
  await press('Änderungen speichern');
  await page.getByText('Deine Eingaben bleiben erhalten.').waitFor();
  // A colleague has given the group another name and one more right: both are there, and so are one's own choices.
  const renamed = { ...EVENING, name: 'Nachtmoderation', grants: [...EVENING.grants, 'admin-activity'] };
  answers['admin-access'] = { ...MODEL, groups: [PRESET, renamed, BOOKS] };
  await page.getByRole('checkbox', { name: 'Öffentliche Inhalte löschen' }).uncheck();
  await press('Aktuellen Stand laden');
  await page.getByText('Deine Änderungen sind wieder eingetragen, aber noch nicht gespeichert.').waitFor();
  await page.locator('dialog [data-unsaved]', { hasText: 'Öffentliche Inhalte löschen' }).waitFor();
  await inspect(console, 'access-conflict');
  answers['admin-access-group-save'] = {};
  await press('Änderungen speichern');
  await page.waitForSelector('dialog', { state: 'detached' });
  assert.deepEqual(last('admin-access-group-save'), {
    id: EVENING.id,
    name: renamed.name,
    mode: 'additional',
    grants: ['moderation-media', 'admin-restrict', 'admin-users', 'admin-activity'],
    revision: REVISION,
  });

  await page.getByRole('tab', { name: 'Gruppen' }).press('ArrowLeft');
  await page.locator('tr', { hasText: 'kerstin' }).getByRole('button', { name: 'Gruppen & Ausnahmen' }).click();
  const preset = page.locator('dialog label', { hasText: 'Geschützte Rollenvorlage' }).locator('input');
  assert.equal(await preset.isChecked(), true);
  await page.getByRole('checkbox', { name: 'Buchhaltung' }).check();
  await page.getByText('Geplante Grundrechte nach dem Speichern: Buchhaltung.').waitFor();
  assert.equal(await preset.isChecked(), false);
  await page.getByLabel('Öffentliche Inhalte löschen · persönliche Ausnahme').selectOption('deny');
  await accessible(page, 'dialog');
  await press('Änderungen speichern');
  await page.waitForSelector('dialog', { state: 'detached' });
  const { overrides, ...sent } = last('admin-access-user-save') as { readonly overrides: Record<string, string> };
  assert.deepEqual(sent, { id: KERSTIN.id, groupIds: [EVENING.id, BOOKS.id], revision: REVISION });
  assert.deepEqual(
    [Object.keys(overrides).length, overrides['moderation-delete'], overrides['admin-users']],
    [8, 'deny', 'deny'],
  );
});

test('once the server answers again, the accounts come back by themselves', async (t) => {
  const away = { ok: false, error: 'Server nicht erreichbar.' };
  const console = await open({ answers: { 'admin-users': away } });
  t.after(console.close);
  const { page, answers } = console;
  await page.getByText('Server nicht erreichbar.').first().waitFor();
  answers['admin-users'] = ADMINS;
  // The next answer of the page brings the accounts back.
  await page.getByRole('button', { name: 'Aktuellen Stand laden' }).click();
  await page.getByRole('button', { name: 'Rolle einstellen' }).waitFor();
});

test('a lost answer takes away what the server said, and leaves the words in the search field', async (t) => {
  const console = await open();
  t.after(console.close);
  const { page, answers, last, press } = console;
  const role = page.getByRole('button', { name: 'Rolle einstellen' });
  await role.click();
  await page.selectOption('dialog select', 'moderator');
  await press('Rolle speichern');
  await page.waitForSelector('dialog', { state: 'detached' });
  const { id } = ADMINS.items[0] ?? {};
  assert.deepEqual(last('admin-user-update'), { user: id, revision: 'two', role: 'moderator', blocked: true });

  const search = page.getByLabel('Zugriffsverwaltung durchsuchen');
  await search.fill('Kerstin ');
  answers['admin-access'] = { ...MODEL, revision: REVISION.toUpperCase() };
  await press('Aktuellen Stand laden');
  await page.locator('.tab:empty, .tab:not(:has(table))').waitFor({ state: 'attached' });
  await page.getByText('Nur Inhaber kann Rollen ändern').waitFor();
  assert.equal(await search.inputValue(), 'Kerstin ');
  answers['admin-access'] = { ...MODEL, activation: { ready: false, reason: 'Der Server wird erneuert.' } };
  await press('Aktuellen Stand laden');
  await page.getByText('kerstin.vogt').waitFor();
  const edits = page.getByRole('button', { name: 'Gruppen & Ausnahmen' });
  assert.deepEqual([await edits.first().isDisabled(), await role.count()], [true, 0]);
  assert.equal(await edits.first().getAttribute('title'), 'Der Server wird erneuert.');
  answers['admin-access'] = MODEL;
  await press('Aktuellen Stand laden');
  await role.waitFor();
  await search.press('Enter');
  await until(async () => (await edits.count()) === 1);

  answers.inline = { ok: false, error: 'Nicht gespeichert.' };
  const tick = page.getByLabel('Löschsymbole');
  await tick.click();
  await page.getByText('Nicht gespeichert.').waitFor();
  assert.equal(await tick.isChecked(), true);

  // Other programs draw the page's parts one by one.
  await published(page, 'TivoraRoleSettings');
  const drawn = await page.evaluate(async (items) => {
    const here = globalThis as unknown as Record<string, { render(place: Element, kit: object): unknown } | undefined>;
    const place = document.createElement('main');
    here.TivoraRoleSettings?.render(place, { request: async () => ({ items, more: false }), role: 'owner' });
    while (!place.querySelector('td')) await new Promise((done) => setTimeout(done, 20));
    return [place.querySelectorAll('.panel').length, typeof here.TivoraAdminAccess?.render];
  }, ADMINS.items);
  assert.deepEqual(drawn, [2, 'function']);
});
