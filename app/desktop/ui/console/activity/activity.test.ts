import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { accessible } from '../../../../../tests/pictures.ts';
import { until } from '../../../../../tests/waiting.ts';

const entry = (at: number, change: object = {}) => ({
  at: 1_787_370_480 - at * 600,
  actor: { id: '5'.repeat(32), username: 'kerstin.vogt' },
  action: 'admin-restrict',
  target: `Gast · kaufe_follower · g:${'2'.repeat(32)}`,
  outcome: 'ok',
  correlationId: String(at).padStart(32, '0'),
  permissionRevision: 'a',
  ...change,
});
const CHANGED = entry(1, {
  action: 'admin-access-group-save',
  target: 'Gruppe · Abendmoderation',
  before: { name: 'Abendmoderation', grants: ['moderation-delete'] },
  after: { name: 'Abendmoderation', grants: ['moderation-delete', 'admin-users'], apiKey: 'geheim' },
});
const OLD = { ...entry(2), action: 'admin-Chat-note', actor: {}, outcome: 'denied', before: 'geheim' };
const { correlationId: _, permissionRevision: __, ...BASE } = OLD;
const ITEMS = [entry(0), CHANGED, BASE, entry(3, { outcome: 'failed' }), entry(4, { outcome: 'unknown' })];

test('operators filter what was changed, go on by pages, read one change, and save a part of it', async (t) => {
  const console = await openConsole({
    page: 'activity',
    role: 'admin',
    answers: { 'admin-activity': { items: ITEMS, more: true, cursor: 'older' } },
  });
  t.after(console.close);
  const { page, answers, asked } = console;
  const last = () => asked.filter(([name]) => name === 'admin-activity').at(-1)?.[1];
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await page.getByText('Gelöschtes Konto · —').waitFor();
  assert.deepEqual(asked[0], ['admin-activity', { limit: 50 }]);
  await inspect(console, 'activity');

  await press('Weitere Änderungen →');
  await page.getByText(/^Seite 2 · 5 Einträge/).waitFor();
  assert.deepEqual(last(), { cursor: 'older', limit: 50 });
  answers['admin-activity'] = { items: ITEMS, more: true };
  await page.selectOption('[name=outcome]', 'denied');
  await press('Filtern');
  await page.getByText(/^Seite 1 · 5 Einträge/).waitFor();
  assert.deepEqual(last(), { query: '', actor: '', eventAction: '', outcome: 'denied', limit: 50 });
  assert.equal(await page.inputValue('[name=outcome]'), 'denied');
  const next = page.getByRole('button', { name: 'Weitere Änderungen →' });
  await until(() => next.isDisabled());
  // Pressed once too often, it doesn't open the panel's details.
  await next.click({ force: true });
  assert.equal(await page.locator('dialog').count(), 0);

  const row = (name: string) => page.locator('tr', { hasText: name }).getByRole('button').click();
  const read = async () => (await page.textContent('dialog')) ?? '';
  await row('Abendmoderation');
  await page.locator('dialog mark').first().waitFor();
  assert.match(await read(), /"apiKey": "Geschützt"/);
  await accessible(page, 'dialog');
  await page.keyboard.press('Escape');
  await row('admin-Chat-note');
  await page.getByText('Kommunikationsinhalte sind').waitFor();
  assert.match(await read(), /Vorgangskennung: Historischer Basiseintrag/);
  assert.doesNotMatch(await read(), /geheim/);
  await page.keyboard.press('Escape');

  const exported = (count: number) => ({ format: 'json', items: Array(count).fill(BASE), truncated: true });
  answers['admin-activity-export'] = exported(1001);
  await press('JSON-Ausschnitt exportieren');
  await page.getByText('Der begrenzte Export wurde nicht bestätigt.').waitFor();
  answers['admin-activity-export'] = exported(1000);
  await press('JSON-Ausschnitt exportieren');
  await page.getByText('1000 freigegebene Einträge · weitere Einträge').waitFor();
  const saving = page.waitForEvent('download');
  await page.getByRole('link', { name: 'Geprüften JSON-Ausschnitt speichern' }).click();
  const file = await saving;
  assert.equal(file.suggestedFilename(), 'Tivora-Aktivitaet.json');
  const { items, ...rest } = JSON.parse(Buffer.concat(await (await file.createReadStream()).toArray()).toString());
  assert.deepEqual(rest, { format: 'json', truncated: true, nextCursor: null });
  assert.deepEqual([items.length, items[0].before, items[0].after], [1000, {}, {}]);
});
