import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inspect, openConsole } from '../../../../../tests/console.ts';

test('all blocks are readable in every width and design, and do what their names say', async (t) => {
  const console = await openConsole({ page: 'users', area: 'app/desktop/ui/console/blocks/board.ts' });
  t.after(console.close);
  const { page } = console;
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
  await page.waitForSelector('.panel');
  await inspect(console, 'blocks');

  // A pressed filter takes the typed text along.
  const pressed = () => page.locator('.pills [aria-pressed=true]').textContent();
  await page.fill('.filters input', 'aylin');
  await press('Online');
  assert.deepEqual([await pressed(), await page.inputValue('.filters input')], ['Online', 'aylin']);

  for (const [name, answer] of [
    ['Ansehen', 'Schließen'],
    ['Bearbeiten', 'Änderungen speichern'],
    ['Löschen', 'Abbrechen'],
  ] as const) {
    await press(name);
    await page.waitForSelector('dialog[open]');
    await inspect(console, `blocks-${name.toLowerCase()}`);
    await page.locator('dialog').getByRole('button', { name: answer, exact: true }).first().click();
    await page.waitForSelector('dialog', { state: 'detached' });
  }
  // A dialogue shows all that a panel says: by pointer from anywhere in the panel, by key from its name.
  await page.getByRole('button', { name: 'Details · Projekt' }).press('Enter');
  assert.match((await page.textContent('dialog')) ?? '', /Prüfsumme nicht bestätigt/);
});
