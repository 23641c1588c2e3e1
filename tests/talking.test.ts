// Mira talks with Jonas and Lea, on a bad line and through a power cut. Everything arrives once, and with the right people.
import assert from 'node:assert/strict';
import { chmodSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { Page } from 'playwright-core';
import type { ServerActions } from '../app/shared/server-actions.ts';
import { findBrowser } from '../platform/shell/find-browser.ts';
import { layAccount } from './accounts.ts';
import { call, type RunningApp, startApp, state } from './app.ts';
import { type MemoryApp, openApp, openServer, through } from './memory-app.ts';
import { picture } from './pictures.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

type Ask = <Name extends keyof ServerActions>(
  action: Name,
  fields: ServerActions[Name]['in'],
) => Promise<ServerActions[Name]['out']>;

const askThrough =
  (request: (value: object) => Promise<unknown>): Ask =>
  async (action, fields) => {
    const reply = (await request({ action, ...fields })) as { ok: boolean };
    assert.ok(reply.ok, `${action} ${JSON.stringify(reply)}`);
    return reply as never;
  };
const asMember = (app: MemoryApp) => askThrough((value) => app.call('layer-request', value as never));

/** The machine has no microphone: the browser plays one. */
function withMicrophone(): void {
  const script = join(temporary(), 'browser');
  writeFileSync(script, `#!/bin/sh\nexec '${findBrowser()}' --use-fake-device-for-media-stream "$@"\n`);
  chmodSync(script, 0o755);
  process.env.TIVORA_BROWSER = script;
}

async function drop(page: Page, name: string, type: string, content: string): Promise<void> {
  const dataTransfer = await page.evaluateHandle(
    ([file, kind, text]) => {
      const data = new DataTransfer();
      data.items.add(new File([text ?? ''], file ?? '', { type: kind ?? '' }));
      return data;
    },
    [name, type, content],
  );
  await page.dispatchEvent('.conversation .composer', 'drop', { dataTransfer });
}

test('people talk in private and in a group, and nothing is lost, doubled or told to the wrong one', async (t) => {
  withMicrophone();
  const server = await openServer(t);
  const mira = await layAccount(server, 'Mira');
  async function friend(name: string): Promise<Ask> {
    const { email, password } = await layAccount(server, name);
    const app = await openApp(t, { server, name });
    await through(app, () => app.call('sign-in', { action: 'login', email, password }));
    await app.until(({ account }) => account?.username === name);
    return asMember(app);
  }
  const [jonas, lea] = [await friend('Jonas'), await friend('Lea')];
  const { id: group } = await lea('conversation-create', { type: 'group', name: 'Elbe-Runde' });
  for (const username of ['Mira', 'Jonas']) {
    await lea('conversation-manage', { conversation: group, operation: 'invite', username });
  }
  await jonas('conversation-manage', { conversation: group, operation: 'accept' });
  await lea('message-send', { conversation: group, body: 'Wir treffen uns an der Fähre.', files: [] });

  const dataDir = temporary();
  async function start(): Promise<RunningApp> {
    const app = await startApp({ dataDir, mapping: server.mapping });
    t.after(() => app.quit());
    await app.page.setViewportSize({ width: 1440, height: 900 });
    return app;
  }
  const firstApp = await start();
  let { page } = firstApp;
  await call(page, 'sign-in', { action: 'login', email: mira.email, password: mira.password }).catch(() => {});
  await until(async () => (await state(page).catch(() => undefined))?.account?.username === 'Mira');
  await page.getByRole('button', { name: 'Beitreten' }).click();
  await page.locator('#private-messages').getByText('an der Fähre').waitFor();

  const hers = askThrough((value) => call(page, 'layer-request', value));
  for (let count = 0; count < 18; count++) {
    for (const ask of [jonas, lea, hers]) await ask('message-send', { conversation: group, body: 'Ja!', files: [] });
  }
  await drop(page, 'Oliven.txt', 'text/plain', 'Viele Oliven');
  await page.getByText('Anhang 1 hinzugefügt.').waitFor();
  await page.fill('#private-message', 'Ich bringe Oliven mit.');
  server.fail('/layers.php', { kind: 'lost' });
  await page.press('#private-message', 'Enter');
  await page.getByText('Unterhaltungen sind gerade nicht erreichbar').waitFor();
  server.fail('/layers.php');
  await page.press('#private-message', 'Enter');
  await until(async () => (await page.inputValue('#private-message')) === '');

  await page.click('.composer [title=Sprachnachricht]');
  await page.getByText('● Aufnahme starten').click();
  // A busy machine may not show each second.
  await page.getByText(/● Aufnahme läuft · (?!0:00)/).waitFor();
  await page.getByText('■ Aufnahme stoppen').click();
  await page.getByText('Als Anhang übernehmen').click();
  await page.getByText('Sprachnachricht hinzugefügt.').waitFor();
  await page.click('.conversation .composer .main');
  const told = await until(async () => {
    const { items = [] } = await jonas('messages', { conversation: group });
    return items.at(-1)?.files[0]?.kind === 'audio' && items.slice(-2);
  });
  assert.deepEqual(
    told.map(({ body, files }) => [body, ...files.map(({ mime }) => mime)]),
    [
      ['Ich bringe Oliven mit.', 'text/plain'],
      ['', 'audio/webm'],
    ],
  );
  await picture(page, 'conversation');

  const { id: dm } = await jonas('conversation-create', { type: 'dm', username: 'Mira' });
  await jonas('message-send', { conversation: dm, body: 'Kommst du mit dem Rad?', files: [] });
  await page.locator('#conversation-list .talk', { hasText: 'Jonas' }).click();
  await page.getByText('Kommst du mit dem Rad?').waitFor();
  await page.click('#private-message');
  await page.keyboard.type('Ja, aber erst ');
  await until(async () => JSON.stringify(await call(page, 'drafts')).includes('Ja, aber erst '));
  await firstApp.kill();

  ({ page } = await start());
  await until(async () => (await page.inputValue('#private-message').catch(() => '')) === 'Ja, aber erst ');
  await page.locator('#conversation-list .talk', { hasText: 'Elbe-Runde' }).click();
  const voice = page.locator('#private-messages audio');
  await voice.waitFor({ state: 'attached' });
  const address = await voice.getAttribute('src');
  await page.fill('.inbox-search input', 'FÄHRE');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: /^Lea Elbe-Runde .*Fähre/ }).click();
  const found = page.locator('#private-messages .msg', { hasText: 'an der Fähre' });
  await until(() => found.evaluate((row) => row.getBoundingClientRect().top > 0).catch(() => false));
  const opens = () =>
    page.evaluate(
      (url) =>
        fetch(url ?? '').then(
          ({ ok }) => ok,
          () => false,
        ),
      address,
    );
  assert.equal(await opens(), true);
  await lea('conversation-manage', { conversation: group, operation: 'remove', username: 'Mira' });
  await page.getByText('Diese Unterhaltung ist nicht verfügbar.').first().waitFor();
  await voice.waitFor({ state: 'detached' });
  assert.equal(await opens(), false);
});
