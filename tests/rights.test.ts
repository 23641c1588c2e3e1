// Making somebody a moderator, and seeing that they may do exactly what they were given.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CONSOLE_ACTIONS } from '../app/shared/console/console-actions.ts';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { openLayers } from '../product-server/server-actions.ts';
import { layAccount } from './accounts.ts';
import { type ConsoleContent, openConsole } from './console.ts';
import { openAlone } from './endpoint.ts';
import { layContent } from './layers.ts';
import { giveFactor } from './second-factor.ts';
import { until } from './waiting.ts';

test('an owner makes a moderator, takes a function from them, gives another by a group, and finds each step in the log', async (t) => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner']);
  const { accounts, ask } = server;
  const mira = await layAccount(server, 'Mira');
  const kerstin = await layAccount(server, 'Kerstin');
  const { token } = accounts.signIn(kerstin.id);
  const post = layContent(server, mira, 'https://falkengrat.example/', { title: 'Falkengrat', body: 'Heute früh' });
  /** Opens the console with the real server's answers for the account with this token. */
  const openAs = async (token: string, page: ConsoleContent['page']) => {
    const answer = (action: string) => async (fields: object) => {
      const { status, ...reply } = await ask(action as keyof ServerActions, fields, token);
      return { ok: status === 200, status, ...reply };
    };
    const answers = Object.fromEntries(Object.keys(CONSOLE_ACTIONS).map((action) => [action, answer(action)]));
    const console = await openConsole({ page, answers });
    t.after(console.close);
    return console.page;
  };
  const deletes = async () => (await ask('moderation-status', {}, token)).allowed;

  const page = await openAs(accounts.signIn(mira.id).token, 'access');
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  const save = async (words = 'Änderungen speichern') => {
    await press(words);
    await page.waitForSelector('dialog', { state: 'detached' });
  };
  await page.getByLabel('Rollenfilter').selectOption('all');
  await page.locator('.stack tr', { hasText: 'Kerstin' }).getByRole('button').click();
  await page.getByLabel('Neue Rolle').selectOption('moderator');
  assert.equal(await deletes(), false);
  await save('Rolle speichern');
  assert.equal(await deletes(), true);

  const edit = () => page.locator('.tab tr', { hasText: 'Kerstin' }).getByText('Gruppen & Ausnahmen').click();
  await edit();
  await page.getByLabel('Öffentliche Inhalte löschen · persönliche Ausnahme').selectOption('deny');
  await save();
  // Kerstin may have the question on her screen already, and is refused all the same.
  assert.equal((await ask('moderation-delete', { kind: 'content', id: post }, token)).status, 403);
  assert.deepEqual([await deletes(), server.layers.contents.find(post).author], [false, mira.id]);

  const pagesOf = async () => (await ask('admin-status', {}, token)).pages as string[];
  const pagesBefore = await pagesOf();
  await page.getByRole('tab', { name: 'Gruppen' }).click();
  await press('Neue Gruppe');
  await page.getByLabel('Gruppenname').fill('Nachlesen');
  await page.getByRole('checkbox', { name: 'Änderungsprotokoll lesen' }).check();
  await save();
  await page.getByRole('tab', { name: 'Konten' }).click();
  await edit();
  await page.getByRole('checkbox', { name: 'Nachlesen' }).check();
  await save();
  const added = (await pagesOf()).filter((each) => !pagesBefore.includes(each));
  assert.deepEqual(added, ['activity']);
  giveFactor(server, kerstin.id, token);
  const theirs = await openAs(token, 'activity');
  await theirs.getByText('moderation-delete').waitFor();

  await page.evaluate(() => (location.hash = 'activity'));
  await until(async () => (await page.locator('tbody tr').count()) === 5);
  const steps = (await page.locator('tbody code').allTextContents()).reverse();
  const given = 'admin-access-user-save';
  assert.deepEqual(steps, ['admin-user-update', given, 'moderation-delete', 'admin-access-group-save', given]);
  await page.locator('tbody tr').first().getByRole('button').click();
  await page.locator('dialog mark', { hasText: 'Nachlesen' }).waitFor();
  await press('Schließen');
  await press('JSON-Ausschnitt exportieren');
  const saving = page.waitForEvent('download');
  await page.getByRole('link', { name: 'Geprüften JSON-Ausschnitt speichern' }).click();
  const file = JSON.parse(Buffer.concat(await (await (await saving).createReadStream()).toArray()).toString());
  assert.deepEqual(
    file.items.map(({ outcome }: { readonly outcome: string }) => outcome),
    ['ok', 'ok', 'denied', 'ok', 'ok'],
  );
});
