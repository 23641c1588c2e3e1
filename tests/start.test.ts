// Starts, second starts, and starts after the worst: a browser that dies, an app that dies, a new interface.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { feedKey, interfaceFeed, trustFeeds } from '../tools/feed.ts';
import { connect, newProfile, pages, removeProfile, runApp, startApp } from './app.ts';
import { until } from './waiting.ts';

/** The processes whose command line names the profile. */
function processesOf(dataDir: string): { id: number; command: string }[] {
  const list = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' });
  return list
    .split('\n')
    .filter((line) => line.includes(dataDir))
    .map((line) => ({ id: Number.parseInt(line, 10), command: line }));
}

test('one app for each profile: a second start ends at once and brings the first forward', async (t) => {
  const dataDir = newProfile();
  t.after(() => removeProfile(dataDir));
  const app = await startApp({ dataDir });
  t.after(() => app.quit());
  const second = await runApp({ dataDir, args: ['tivora://notify/?type=updates'] });
  assert.equal(await second.ended, 0);
  assert.equal(await app.page.title(), 'App Tivora · Gespräche zu jeder Seite');
});

test('an installer ends the app, also one that is only just starting', async (t) => {
  const dataDir = newProfile();
  t.after(() => removeProfile(dataDir));
  const app = await runApp({ dataDir });
  await until(() => existsSync(join(dataDir, 'update-lifecycle.jsonl')));
  const installer = await runApp({ dataDir, args: ['--quit-for-update'] });
  assert.deepEqual([await installer.ended, await app.ended], [0, 0]);
});

test('a start that fails says so, and resets nothing', async (t) => {
  const dataDir = newProfile();
  t.after(() => removeProfile(dataDir));
  const settings = join(dataDir, 'settings.json');
  writeFileSync(settings, '{"name":');
  const app = await runApp({ dataDir });
  assert.equal(await app.ended, 1);
  assert.equal(readFileSync(settings, 'utf8'), '{"name":');
  assert.match(readFileSync(join(dataDir, 'update-lifecycle.jsonl'), 'utf8'), /"startup-recovery"/);
});

test('settings that can’t be written keep nobody out', async (t) => {
  const dataDir = newProfile();
  t.after(() => removeProfile(dataDir));
  // Nothing can be put in this one's place, as on a full disk.
  mkdirSync(join(dataDir, 'settings.json.last-good/taken'), { recursive: true });
  writeFileSync(join(dataDir, 'settings.json'), '{}');
  const app = await startApp({ dataDir });
  t.after(() => app.quit());
  await app.page.waitForSelector('#welcome');
});

test('a browser that dies comes back with its window; an app that dies leaves none behind', async (t) => {
  const dataDir = newProfile();
  t.after(() => removeProfile(dataDir));
  const app = await startApp({ dataDir });
  t.after(() => app.quit());
  await app.page.waitForSelector('#welcome');
  const browser = processesOf(dataDir).find(({ command }) => !command.includes('--type='));
  assert.ok(browser);
  process.kill(browser.id, 'SIGKILL');
  const page = await connect(dataDir);
  await page.waitForSelector('#welcome');
  await app.kill();
  await until(() => processesOf(dataDir).length === 0);
});

test('a signed interface waits for the next start, and its window works', async (t) => {
  const [dataDir, dataOfServer] = [newProfile(), newProfile()];
  t.after(() => [dataDir, dataOfServer].forEach(removeProfile));
  const key = feedKey(dataOfServer);
  const [installed, next] = [mkdtempSync(join(tmpdir(), 'installed-')), mkdtempSync(join(tmpdir(), 'next-'))];
  t.after(() => [installed, next].forEach(removeProfile));
  for (const folder of [installed, next]) cpSync(await pages(), folder, { recursive: true });
  trustFeeds(installed, key);
  const index = join(next, 'desktop/ui/index.html');
  writeFileSync(index, readFileSync(index, 'utf8').replace('<body ', '<body data-edition="next" '));
  const feeds = { '/desktop-ui.json': interfaceFeed(next, 7, key) };
  const server = await startProductServer({ dataDir: dataOfServer, feeds });
  t.after(() => server.close());

  const options = { dataDir, mapping: server.mapping, pages: installed };
  const first = await startApp(options);
  await first.page.waitForSelector('#welcome');
  assert.equal(await first.page.getAttribute('body', 'data-edition'), null);
  await until(() => {
    const state = readFileSync(join(dataDir, 'renderer-bundles/state.json'), 'utf8');
    return state.includes('7');
  });
  await first.quit();
  const second = await startApp(options);
  t.after(() => second.quit());
  await second.page.waitForSelector('body[data-edition=next] #welcome');
});
