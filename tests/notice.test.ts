// Somebody writes in the community chat while the window is hidden: a notice says so, and its click leads there.
import assert from 'node:assert/strict';
import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import type {} from '../app/desktop/ui/bridge.ts';
import { OFFICIAL_CHAT } from '../app/shared/build-settings.ts';
import { openTestScreen } from '../platform/shell/test-screen.ts';
import { startProductServer } from '../product-server/server.ts';
import { newProfile, removeProfile, startApp } from './app.ts';
import { until } from './waiting.ts';

test('a notice of the community chat brings back the hidden window, with that chat open', async (t) => {
  const screen = await openTestScreen();
  if (!screen) return t.skip('needs Xvfb, openbox and xdotool');
  // In the place of the desktop's notice service: it keeps what it was given and waits for the click.
  const programs = mkdtempSync(join(tmpdir(), 'programs-'));
  const [given, click] = [join(programs, 'given'), join(programs, 'click')];
  const script = `#!/bin/sh\nprintf '%s\\n' "$@" > ${given}\nuntil [ -e ${click} ]; do sleep 0.05; done\necho default\n`;
  writeFileSync(join(programs, 'notify-send'), script, { mode: 0o755 });

  const server = await startProductServer({ dataDir: newProfile() });
  const profiles = [newProfile(), newProfile()] as const;
  const { mapping } = server;
  const mira = await startApp({ dataDir: profiles[0], mapping, screen: true, programs });
  const jonas = await startApp({ dataDir: profiles[1], mapping });
  t.after(async () => {
    await Promise.all([mira.quit(), jonas.quit()]);
    await server.close();
    [...profiles, programs].forEach(removeProfile);
    screen.close();
  });
  const settings = { serverUrl: OFFICIAL_CHAT, name: 'Mira', excluded: '', maximizeOnMessage: false };
  await mira.page.evaluate((value) => window.Tivora.call('save-settings', value), settings);
  await mira.page.getByText('Mit Tivora verbunden').waitFor();
  const visible = () => screen.control('xdotool', 'search', '--onlyvisible', '--name', 'Tivora').trim() !== '';
  await until(visible);
  await mira.page.evaluate(() => window.Tivora.call('hide-window'));
  await until(() => !visible());

  await jonas.page.evaluate(() => window.Tivora.call('open-community', true));
  await until(() =>
    jonas.page.evaluate(async () => {
      const reply = (await window.Tivora.call('send-community-message', 'Ist jemand da?')) as { ok: boolean };
      return reply.ok;
    }),
  );
  await until(() => existsSync(given));
  assert.match(readFileSync(given, 'utf8'), /Tivora · Alle Chats\nNeue Nachricht im gemeinsamen Community-Chat\./);
  assert.equal(visible(), false, 'nobody asked for the window');
  writeFileSync(click, '');
  await until(visible);
  await mira.page.getByText('Ist jemand da?').waitFor();
});
