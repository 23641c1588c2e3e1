// Starts and ends that need no browser: on a full disk, with settings that nobody can read, after a failure.
import assert from 'node:assert/strict';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { openApp, openServer } from './memory-app.ts';
import { temporary } from './temporary.ts';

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
  // It is saved with the next change, and that fails alike.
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

  // At once again: a program that starts it anew would do so for ever.
  const second = await openApp(t, { server, dataDir: app.dataDir, args });
  second.failures.thrown(new RangeError());
  await second.ended;
  assert.deepEqual([second.told.length, second.restarts.length], [1, 0]);
});
