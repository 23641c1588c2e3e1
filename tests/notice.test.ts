// Somebody writes in the community chat while the window is hidden: a notification says so, and its click leads there.
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type {} from '../app/desktop/ui/ground/bridge.ts';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { createShell } from '../platform/shell/chromium.ts';
import { startApp, state } from './app.ts';
import { openApp, openServer } from './memory-app.ts';
import { test } from './on-screen.ts';
import { temporary } from './temporary.ts';
import { until, writtenIn } from './waiting.ts';

test('a notice of the community chat brings back the hidden window, with that chat open', async (t, screen) => {
  // This script plays the desktop's notification service: it keeps what it was given, and waits for the click.
  const programs = temporary();
  const [notificationFile, clickFile] = [join(programs, 'given'), join(programs, 'click')];
  const script = `#!/bin/sh\nprintf '%s\\n' "$@" > ${notificationFile}\nuntil [ -e ${clickFile} ]; do sleep 0.05; done\necho default\n`;
  writeFileSync(join(programs, 'notify-send'), script, { mode: 0o755 });

  const server = await openServer(t);
  const mira = await startApp({ dataDir: temporary(), mapping: server.mapping, screen: true, programs });
  t.after(mira.quit);
  const jonas = await openApp(t, { server, name: 'Jonas' });
  const settings = { serverUrl: OFFICIAL_CHAT, name: 'Mira', excluded: '', maximizeOnMessage: false };
  await mira.page.evaluate((value) => window.Tivora.call('save-settings', value), settings);
  await mira.page.getByText('Mit Tivora verbunden').waitFor();
  // Connected, she isn't in the chat yet; and what was written before is no news.
  await until(async () => (await state(mira.page)).globalChat.count > 0);
  const visible = () => screen.control('xdotool', 'search', '--onlyvisible', '--name', 'Tivora').trim() !== '';
  await until(visible);
  await mira.page.evaluate(() => window.Tivora.call('hide-window'));
  await until(() => !visible());

  await jonas.until(({ connected }) => connected);
  assert.deepEqual(await jonas.call('send-community-message', 'Ist jemand da?'), { ok: true });
  assert.match(
    await writtenIn(notificationFile),
    /Tivora · Alle Chats\nNeue Nachricht im gemeinsamen Community-Chat\./,
  );
  assert.equal(visible(), false, 'nobody asked for the window');
  writeFileSync(clickFile, '');
  await until(visible);
  await mira.page.getByText('Ist jemand da?').waitFor();

  // With half a sentence in it, the window is put away again. Now a message brings it back by itself, while its user
  // types into another program, and the system hands the keyboard over.
  const field = mira.page.locator('#community-message');
  await field.fill('Ich bin ');
  await mira.page.evaluate((value) => window.Tivora.call('save-settings', value), {
    ...settings,
    maximizeOnMessage: true,
  });
  await mira.page.evaluate(() => window.Tivora.call('hide-window'));
  await until(() => !visible());
  assert.deepEqual(await jonas.call('send-community-message', 'moin'), { ok: true });
  await until(visible);
  await mira.page.evaluate(() => {
    const { dataset } = document.documentElement;
    document.addEventListener('keydown', ({ key }) => (dataset.typed = (dataset.typed ?? '') + key));
  });
  const [id = ''] = screen.control('xdotool', 'search', '--onlyvisible', '--class', 'chrom').trim().split('\n');
  screen.control('xdotool', 'windowactivate', '--sync', id);
  // A window that has only just come up may miss the first keys.
  await until(() => {
    screen.control('xdotool', 'type', 'geheim');
    return mira.page.evaluate(() => document.documentElement.dataset.typed?.includes('geheim'));
  });
  assert.equal(await field.inputValue(), 'Ich bin ');
  await field.click();
  screen.control('xdotool', 'type', 'hier');
  await until(async () => (await field.inputValue()) === 'Ich bin hier');
});

test('a message brings the window only to stand in it, and takes no letter from who types elsewhere', async (t, screen) => {
  const server = await openServer(t);
  const mira = await startApp({ dataDir: temporary(), mapping: server.mapping, screen: true });
  t.after(mira.quit);
  // Another program, in which she writes a letter.
  const editor = await createShell({
    dataDir: temporary(),
    preload: '',
    serve: () => ({
      body: '<!doctype html><textarea autofocus oninput="shell.invoke(`letter`, value)"></textarea>',
      headers: { 'Content-Type': 'text/html' },
    }),
  });
  t.after(editor.quit);
  let letter = '';
  editor.handle('letter', (_, value) => {
    letter = String(value);
  });
  const letterWindow = await editor.open({ path: '/', place: () => ({ x: 100, y: 100, width: 700, height: 500 }) });
  const jonas = await openApp(t, { server, name: 'Jonas' });
  await jonas.until(({ connected }) => connected);
  await until(async () => (await state(mira.page)).globalChat.count > 0);
  const [id = ''] = screen.control('xdotool', 'search', '--onlyvisible', '--name', 'Tivora').trim().split('\n');
  const isMinimised = () => screen.control('xprop', '-id', id, 'WM_STATE').includes('Iconic');

  for (const { hasPlace, layout, text } of [
    // A board has the whole dock.
    { hasPlace: false, layout: { place: 'layer', position: 'full' }, text: 'Ist jemand da?' },
    { hasPlace: true, layout: { close: 'layer' }, text: 'Hallo zusammen!' },
  ]) {
    await mira.page.evaluate((action) => window.Tivora.call('workspace', action as never), layout);
    // Until the app knows that its window is minimised, it takes it for one that is seen. Here it hears of that only
    // where the window had the keyboard, and on a busy machine that may come too late: then all of it is done again.
    await until(async () => {
      if (!(await state(mira.page)).dashboardVisible) return true;
      screen.control('xdotool', 'windowactivate', '--sync', id, 'windowminimize', '--sync', id);
      await new Promise((done) => setTimeout(done, 1000));
      return false;
    });
    await letterWindow.load('/');
    await letterWindow.focus();
    letter = '';
    await until(() => {
      screen.control('xdotool', 'type', '-');
      return letter;
    });
    const words = `${'abcdefghij'.repeat(14)}.`;
    const typed = once(spawn('xdotool', ['type', '--delay', '40', words], { stdio: 'ignore' }), 'exit');
    assert.deepEqual(await jonas.call('send-community-message', text), { ok: true });
    await until(async () => (await state(mira.page)).globalChat.messages.some((message) => message.text === text));
    if (hasPlace) await until(() => !isMinimised());
    await typed;
    await until(() => letter.endsWith('.'));
    assert.equal(letter.replace(/^-+/, ''), words);
    assert.equal(isMinimised(), !hasPlace);
  }
});
