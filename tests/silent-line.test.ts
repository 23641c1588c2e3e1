// The line falls silent for seven seconds in the middle of what somebody does. They do nothing about it, and all is well.
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { layAccount } from './accounts.ts';
import { call, isReadBy, startApp } from './app.ts';
import { openServer } from './memory-app.ts';
import { addPage } from './pictures.ts';
import { layLine } from './silent-line.ts';
import { temporary } from './temporary.ts';

const SILENCE = 7000;
const MOON = 'https://mondlicht.example/finsternis';

test('a Second Layer opens, a picture arrives, a recording and a file are attached, whatever the line does meanwhile', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const { email, password, username } = await layAccount(server, 'Mira');
  const line = await layLine(t, server.mapping);
  const dataDir = temporary();
  const { page, quit } = await startApp({ dataDir, mapping: line.mapping });
  t.after(quit);
  await page.setViewportSize({ width: 1440, height: 900 });
  await call(page, 'sign-in', { action: 'login', email, password }).catch(() => {});
  await isReadBy(page, username);
  await page.waitForSelector('#settings');
  await addPage(page, MOON);

  line.fallSilent(SILENCE);
  await page.click('#workspace-reset');
  const layer = page.frameLocator('.layer-frame');
  await layer.getByRole('button', { name: 'Beitrag schreiben', exact: true }).first().click();

  await layer.locator('.post-editor [name=text]').fill('Ein halber Mond');
  line.fallSilent(SILENCE);
  await layer.locator('.post-editor').evaluate(async (editor) => {
    const canvas = new OffscreenCanvas(30, 20);
    canvas.getContext('2d')?.fillRect(5, 5, 10, 10);
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([await canvas.convertToBlob()], 'mond.png'));
    editor.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  });
  await layer.getByText('1 Anhang ausgewählt').waitFor();
  await layer.getByRole('button', { name: 'Veröffentlichen', exact: true }).click();
  await layer.locator('.post-editor').waitFor({ state: 'detached' });

  const group = { action: 'conversation-create', type: 'group', name: 'Mondfreunde' };
  const { id: conversation } = (await call(page, 'layer-request', group)) as { readonly id: string };
  await call(page, 'workspace', { conversation, privateMode: 'split' });
  await call(page, 'main-view', 'messages');
  await page.evaluate(() => {
    // This machine has no microphone: a tone speaks.
    navigator.mediaDevices.getUserMedia = async () => {
      const audio = new AudioContext();
      const heard = audio.createMediaStreamDestination();
      const tone = audio.createOscillator();
      tone.connect(heard);
      tone.start();
      return heard.stream;
    };
  });
  await page.click('.composer [title=Sprachnachricht]');
  await page.getByText('● Aufnahme starten').press('Enter');
  await page.getByText(/^● Aufnahme läuft · (?!0:00)/).waitFor();
  await page.keyboard.press('Enter');
  line.fallSilent(SILENCE);
  await page.getByText('Als Anhang übernehmen').click();
  await page.getByText('Sprachnachricht hinzugefügt.').waitFor();

  const text = join(dataDir, 'Mondkalender.txt');
  writeFileSync(text, 'Vollmond am 28. August');
  writeFileSync(join(dataDir, 'chosen-file'), text);
  await page.click('.composer [title="Datei hinzufügen"]');
  line.fallSilent(SILENCE);
  await page.getByRole('button', { name: 'Datei wählen & hochladen' }).click();
  await page.locator('.ready', { hasText: 'Anhang 2 hinzugefügt.' }).waitFor();

  // The account's dialogue asks how the account is: nobody waits for that before they leave.
  line.fallSilent(120_000);
  await call(page, 'open-account').catch(() => {});
  await page.click('#account-logout');
  await isReadBy(page);
  assert.equal(await page.locator('#account-logout').count(), 0);
});
