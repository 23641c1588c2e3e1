// The makers and the people who use the app hear from each other. Pictures lie in build/screens.
import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { call, startApp } from './app.ts';
import { accessible, addPage, picture } from './pictures.ts';
import { temporary } from './temporary.ts';

test('an important message waits for the end of a sentence, and feedback arrives over a line that breaks', async (t) => {
  const folder = temporary();
  const sites = { 'mondlicht.example': () => ({ body: 'A page', headers: { 'Content-Type': 'text/html' } }) };
  const server = await startProductServer({ dataDir: folder, sites });
  t.after(server.close);
  const { written, settings } = server.operatorMessages;
  settings.change(settings.now().revision, { pollSeconds: 10 });
  const app = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(app.quit);
  const { page } = app;
  await page.setViewportSize({ width: 1440, height: 900 });
  await addPage(page, 'mondlicht.example/finsternis');
  await call(page, 'workspace', { detach: 'inbox', enabled: true });
  const other = await app.window('inbox');

  await page.click('#message');
  await page.keyboard.type('Lohnt es sich, den Wecker zu ');
  const texts = {
    de: {
      title: 'Bitte aktualisiere Tivora noch heute',
      body: 'Ein Entwurf kann verloren gehen, wenn der Computer während des Schreibens neu startet.\n\nDeine Beiträge und Nachrichten sind nicht betroffen.',
    },
  };
  const targets = { mode: 'all', userIds: [], platforms: ['pcapp'], minVersion: null, maxVersion: null } as const;
  const action = { kind: 'open-updates' } as const;
  written.publish(written.add('', { texts, severity: 'critical', action, targets, ttl: 3600 }).id);
  const notice = '#tivora-operator-message';
  // Somebody who turns to a window hears at once.
  for (const window of [page, other]) await window.evaluate(() => dispatchEvent(new Event('focus')));
  await Promise.all([page.waitForSelector(notice), other.waitForSelector(notice)]);
  await accessible(page, notice);
  await picture(page, 'notice', ['narrow', 'medium', 'wide']);
  await page.click('text=Updateanzeige öffnen');
  await page.click('#updates-dialog .x');
  await page.click('text=OK, verstanden');
  await Promise.all([page, other].map((window) => window.waitForSelector(notice, { state: 'detached' })));
  await page.keyboard.type('stellen?');
  assert.equal(await page.inputValue('#message'), 'Lohnt es sich, den Wecker zu stellen?');

  await page.click('#workspace-feedback');
  await page.fill('.feedback-dialog textarea', 'Der Wecker fehlt.');
  const screenshot = join(temporary(), 'screenshot.png');
  await page.screenshot({ path: screenshot });
  writeFileSync(join(app.dataDir, 'chosen-file'), screenshot);
  await page.click('text=Screenshot auswählen');
  await page.waitForSelector('.shot');
  await page.check('[name=consent]');
  server.fail('/feedback.php', { kind: 'lost' });
  await page.click('text=Feedback senden');
  await page.locator('.feedback-dialog .status.err').waitFor();
  server.fail('/feedback.php');
  await page.click('text=Feedback senden');
  const thanks = await page.locator('dialog[open]', { hasText: 'Vorgangsnummer' }).innerText();
  const database = new DatabaseSync(join(folder, 'server.sqlite'), { readOnly: true });
  const rows = database
    .prepare('SELECT ticket, text, length(png) AS size FROM feedback LEFT JOIN feedback_pictures USING (ticket)')
    .all();
  database.close();
  assert.deepEqual([rows.length, rows[0]?.text], [1, 'Der Wecker fehlt.']);
  assert.ok(thanks.includes(String(rows[0]?.ticket)) && Number(rows[0]?.size) > 1000);
});
