import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Request } from 'playwright-core';
import { inspect, openConsole } from '../../../../../tests/console.ts';
import { until } from '../../../../../tests/waiting.ts';

const AT = 1_787_370_480;
const base64 = (text: string) => Buffer.from(text).toString('base64');
const HTML =
  '<h1>Anleitung</h1><img src="https://elsewhere.example/x.png"><script>document.body.textContent = "ran"</script>';

test('documents are found by area and name, and open without running or loading anything', async (t) => {
  const item = { at: AT, bytes: 90_425, category: 'Dokumente' };
  const console = await openConsole({
    page: 'library',
    answers: {
      'admin-library': {
        summary: {
          Dokumente: { bytes: 97_000, count: 2, versions: ['1.8.0', '1.9.0'] },
          Protokolle: { bytes: 5000, count: 1, versions: [] },
        },
        items: [
          { ...item, id: 'guide', name: 'Anleitung', readable: true },
          { ...item, id: 'log', name: 'Protokoll', readable: true },
          { ...item, id: 'pdf', name: 'Vertrag.pdf', readable: true },
          { ...item, id: 'database', name: 'server.sqlite', readable: false },
        ],
        more: true,
      },
      'admin-document': ({ id }: { readonly id: string }) =>
        ({
          guide: { name: 'Anleitung', mime: 'text/html', content: base64(HTML), tail: false },
          log: { name: 'Protokoll', mime: 'text/plain', content: base64('größer <b>'), tail: true },
          pdf: { name: 'Vertrag.pdf', mime: 'application/pdf', content: base64('%PDF'), tail: false },
        })[id],
    },
  });
  t.after(console.close);
  const { page, asked } = console;
  const outside: Request[] = [];
  page.on('request', (request) => request.url().includes('elsewhere') && outside.push(request));
  await page.getByText('2 Dateien · 2 Versionen: 1.8.0, 1.9.0').waitFor();
  await inspect(console, 'library');

  const last = () => asked.findLast(([name]) => name === 'admin-library')?.[1];
  const search = page.getByLabel('Dokumente suchen');
  await search.fill('anleitung');
  await search.press('Enter');
  await until(() => last()?.search === 'anleitung');
  // Typed words that weren't sent don't count: another area is searched for the same as before.
  await search.fill('lizenz');
  await page.getByLabel('Bereich', { exact: true }).selectOption('Dokumente');
  await until(() => last()?.category === 'Dokumente');
  assert.deepEqual(last(), { category: 'Dokumente', search: 'anleitung', offset: 0 });
  await page.getByRole('button', { name: 'Weitere →' }).click();
  await until(() => last()?.offset === 50);
  // Like the field's cross, Escape empties it and shows all documents: nobody is to take what was found for all there
  // is.
  await search.press('Escape');
  await until(() => last()?.search === '');

  const open = (name: string) => page.getByRole('button', { name: `${name}: Öffnen` }).click();
  const close = async () => {
    await page.getByRole('button', { name: 'Schließen' }).last().click();
    await page.waitForSelector('dialog', { state: 'detached' });
  };
  await open('Anleitung');
  assert.equal(await page.frameLocator('dialog iframe').locator('h1').textContent(), 'Anleitung');
  // Some browsers report requests that the policy has stopped, and some do so moments later.
  await until(() => outside.every((request) => request.failure()?.errorText === 'csp'));
  await close();
  await open('Protokoll');
  await page.locator('dialog', { hasText: 'Es werden die letzten 128 KiB des Protokolls gezeigt.' }).waitFor();
  assert.equal(await page.locator('dialog pre').textContent(), 'größer <b>');
  await close();
  await open('Vertrag.pdf');
  const saving = page.waitForEvent('download');
  await page.getByRole('link', { name: 'PDF herunterladen' }).click();
  assert.equal((await saving).suggestedFilename(), 'Vertrag.pdf');
});
