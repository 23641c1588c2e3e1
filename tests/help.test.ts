// A newcomer asks in their own words: how something is done, with the way into the guide, and what others wrote.
import assert from 'node:assert/strict';
import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { layAccount } from './accounts.ts';
import { startApp } from './app.ts';
import { layContent } from './layers.ts';
import { openApp, through } from './memory-app.ts';
import { openedByApp, openSite } from './own-browser.ts';
import { accessible } from './pictures.ts';
import { askFrom } from './saved-pages.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

/** Takes the place of the program that opens files here, and notes which file it was. */
function openerIn(folder: string): () => string {
  const program = join(folder, process.platform === 'darwin' ? 'open' : 'xdg-open');
  const seen = join(folder, 'opened');
  writeFileSync(program, `#!/bin/sh\nprintf %s "$1" > '${seen}'\n`);
  chmodSync(program, 0o755);
  return () => (existsSync(seen) ? readFileSync(seen, 'utf8') : '');
}

test('somebody asks in Spanish how to hide a tab, follows the link, and reads what others wrote until it goes', async (t) => {
  const server = await openSite(t);
  const mira = await layAccount(server, 'Mira');
  const post = layContent(server, mira, 'https://mondlicht.example/', {
    title: 'Eclipse sobre el lago',
    body: 'Precioso.',
  });
  const [dataDir, programs] = [temporary(), temporary()];
  const opened = openerIn(programs);
  const app = await startApp({ dataDir, mapping: server.mapping, language: 'es', programs });
  t.after(app.quit);
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });

  await page.click('#tivora-help-open');
  await page.waitForSelector('#tivora-help-dialog form .btn.main:enabled');
  const ask = async (question: string) => {
    await page.fill('#tivora-help-dialog textarea:enabled', question);
    await page.keyboard.press('Enter');
  };
  await ask('¿Cómo puedo esconder una pestaña?');
  await page.locator('.help-answer', { hasText: 'Haz clic en el ojo: Ocultar.' }).waitFor();
  await page.getByRole('link', { name: 'Ocultar páginas sueltas' }).click();
  const guide = await openedByApp(dataDir, /ANLEITUNG\.es\.html#seiten-verstecken$/);
  await guide.getByRole('heading', { name: 'Ocultar páginas sueltas' }).waitFor();
  await accessible(guide);

  await ask('¿Qué escriben otros sobre el eclipse?');
  const localAnswer = page.locator('.help-local-answer');
  await localAnswer.getByText('Precioso.').waitFor();
  const other = await openApp(t, { server });
  await through(other, () => other.call('sign-in', { action: 'login', email: mira.email, password: mira.password }));
  await askFrom(other)('delete', { id: post });
  await localAnswer.getByText('Ya no se pueden verificar las fuentes.').waitFor();
  assert.doesNotMatch(await localAnswer.innerText(), /Precioso|lago/);

  await page.keyboard.press('Escape');
  await page.click('#open-guide');
  assert.match(await until(opened), /ANLEITUNG\.es\.html$/);
});
