// A disk that takes nothing more: what a request can't save isn't in force either, and its reply says why.
import assert from 'node:assert/strict';
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { layAccount } from '../../../tests/accounts.ts';
import { openApp, openServer, through } from '../../../tests/memory-app.ts';

test('what can’t be saved stays as it was', async (t) => {
  const app = await openApp(t, { server: await openServer(t, 'shop.example') });
  await app.call('add-page', 'shop.example/schuhe');
  const file = join(app.dataDir, 'settings.json');
  rmSync(file);
  mkdirSync(file);

  const { config, profileKey, rooms, workspaceFavorites } = await app.state();
  const settings = { ...config, name: 'Mira', excluded: '', autoStart: true, serverToken: '', clearToken: false };
  const kept = async () => {
    const state = await app.state();
    return [state.config, state.rendererPrefs, state.workspaceFavorites, state.rooms.map(({ id }) => id)];
  };
  const before = await kept();
  for (const request of [
    () => app.call('save-settings', settings),
    () => app.call('chat-settings', { messageSound: !config.messageSound }),
    () => app.call('set-preference', { profile: profileKey, key: 'color-theme', value: 'dark' }),
    () => app.call('add-page', 'shop.example/socken'),
    () => app.call('hide-page', { url: rooms[0]?.url ?? '', hidden: true }),
    () => app.call('remove-page', rooms[0]?.id),
    () => app.call('remove-favourite', workspaceFavorites[0]?.id ?? ''),
  ]) {
    const reply = (await request()) as { ok: boolean; error?: string };
    assert.deepEqual([reply.ok, /^(Die )?Einstellungen/.test(reply.error ?? '')], [false, true], `${request}`);
    assert.deepEqual(await kept(), before, `${request}`);
  }
  rmSync(file, { recursive: true });
  assert.deepEqual(await app.call('save-settings', settings), { ok: true });
  assert.equal((await app.state()).config.name, 'Mira');
});

/** Nothing new can take the settings' place. */
function fillDisk(dataDir: string): void {
  const copy = join(dataDir, 'settings.json.last-good');
  rmSync(copy, { force: true });
  mkdirSync(join(copy, 'taken'), { recursive: true });
}

test('whoever signs out on a full disk is gone after the next start, too', async (t) => {
  const server = await openServer(t);
  const app = await openApp(t, { server });
  const { email, password } = await layAccount(server, 'Mira');
  await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  fillDisk(app.dataDir);
  assert.equal((await through(app, () => app.call('sign-out'))).ok, true);
  await app.quit();
  for (const path of ['/auth.php', '/api.php']) server.fail(path, { kind: 'status', status: 503 });
  const next = await openApp(t, { server, dataDir: app.dataDir });
  const { account, config } = await next.state();
  assert.deepEqual([account, /^Gast-/.test(config.name)], [null, true]);
});

test('whoever hides on a full disk is still hidden after the next start', async (t) => {
  const server = await openServer(t);
  const app = await openApp(t, { server });
  fillDisk(app.dataDir);
  await app.call('workspace', { chatMode: 'off' });
  await app.call('toggle-pause', true);
  await app.quit();
  const { chatDisabled, paused } = await (await openApp(t, { server, dataDir: app.dataDir })).state();
  assert.deepEqual([chatDisabled, paused], [true, true]);
});
