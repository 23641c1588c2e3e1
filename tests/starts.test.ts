// Starts and ends that need no browser: on a full disk, with settings that nobody can read, after a failure.
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { layAccount } from './accounts.ts';
import { type MemoryApp, openApp, openServer, through } from './memory-app.ts';
import { temporary } from './temporary.ts';
import { settled, until } from './waiting.ts';

const diary = (dataDir: string) => readFileSync(join(dataDir, 'update-lifecycle.jsonl'), 'utf8');

test('a start that fails says so, and resets nothing', async (t) => {
  const dataDir = temporary();
  const settings = join(dataDir, 'settings.json');
  writeFileSync(settings, '{"name":');
  const app = await openApp(t, { server: await openServer(t), dataDir });
  assert.equal(await app.ended, 1);
  assert.deepEqual(app.told, ['Tivora konnte die Oberfläche nicht vollständig starten.']);
  assert.equal(readFileSync(settings, 'utf8'), '{"name":');
  assert.match(diary(dataDir), /"startup-recovery"/);
});

test('settings that can’t be written keep nobody out', async (t) => {
  const dataDir = temporary();
  // Nothing can be put in this one's place, as on a full disk.
  mkdirSync(join(dataDir, 'settings.json.last-good/taken'), { recursive: true });
  writeFileSync(join(dataDir, 'settings.json'), '{}');
  const app = await openApp(t, { server: await openServer(t), dataDir });
  assert.match((await app.state()).error, /^Die Einstellungen konnten nicht gespeichert werden/);
  await app.call('dismiss-error');
  // The settings are saved with the next change, and that fails alike.
  await app.call('toggle-pause');
  assert.equal((await app.state()).error, '');
});

test('a forgotten promise is written down; after an exception the app ends in order and starts again', async (t) => {
  const server = await openServer(t);
  const app = await openApp(t, { server, args: ['--hidden', 'tivora://notify/?type=updates'] });
  app.failures.rejected(new TypeError('Mira hat geschrieben'));
  assert.match(diary(app.dataDir), /"unhandled-rejection:TypeError:starts\.test\.ts:\d+:\d+/);
  assert.equal((await app.state()).surface, 'main');
  const { window } = app;
  app.failures.thrown(new RangeError('Mira hat geschrieben'));
  assert.equal(await app.ended, 1);
  assert.ok(window.closed, 'its page has handed over what was typed');
  assert.match(diary(app.dataDir), /"uncaught-exception:RangeError:starts\.test\.ts:.*\n.*"shutdown"/);
  assert.doesNotMatch(diary(app.dataDir), /Mira/);
  const [args = []] = app.restarts;
  assert.match(args.join(), /^--headless,--bridge-port=0,--relay-port=0,--failed-at=\d+$/);

  // The app fails at once again: if it started anew each time, it would do so for ever.
  const second = await openApp(t, { server, dataDir: app.dataDir, args });
  second.failures.thrown(new RangeError());
  await second.ended;
  assert.deepEqual([second.told.length, second.restarts.length], [1, 0]);
});

test('an app that nobody sees stays out of sight, with all its windows, until somebody opens it', async (t) => {
  const server = await openServer(t);
  const { email, password, id } = await layAccount(server, 'Mira');
  const inSight = ({ shell }: MemoryApp) =>
    shell?.windows.filter(({ closed, visible }) => !closed && visible).map(({ path }) => path.split('&')[1]);
  const hasBoth = async (app: MemoryApp) => {
    await until(() => app.shell?.windows.filter(({ closed }) => !closed).length === 2);
    await settled();
  };

  const first = await openApp(t, { server });
  await first.call('workspace', { detach: 'inbox', enabled: true });
  await until(() => inSight(first)?.length === 2);
  await through(first, () => first.call('sign-in', { action: 'login', email, password }));
  await first.window.hide();
  const pages = first.window.loaded.length;
  server.accounts.signOutEverywhere(id, {});
  await until(() => first.window.loaded.length > pages);
  await hasBoth(first);
  assert.deepEqual(inSight(first), [], 'the guest’s windows are back');
  first.failures.thrown(new RangeError());
  await first.ended;

  // The app is started anew by itself, by an update, and by the computer.
  const { dataDir } = first;
  for (const args of [first.restarts[0] ?? [], ['--updated'], ['--hidden']]) {
    const app = await openApp(t, { server, dataDir, args });
    await hasBoth(app);
    assert.deepEqual(inSight(app), [], args.join());
    await app.quit();
  }
  const last = await openApp(t, { server, dataDir, args: ['--hidden'] });
  assert.match(last.window.path, /&unattended$/, 'what comes before somebody opens it is unread');
  last.startAgain([]);
  await until(() => inSight(last)?.length === 2);
  await last.quit();
  const updated = await openApp(t, { server, dataDir, args: ['--updated'] });
  await until(() => inSight(updated)?.length === 2);
  assert.match(updated.window.path, /&unattended$/, 'its start alone counts nobody as there');
});
