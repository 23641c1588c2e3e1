// Starts, second starts, and starts after the worst: a browser that dies, an app that dies, a new interface.
import assert from 'node:assert/strict';
import { cpSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { startProductServer } from '../product-server/server.ts';
import { feedKey, interfaceFeed, trustFeeds } from '../tools/feed.ts';
import { connect, runApp, startApp } from './app.ts';
import { pages } from './built-pages.ts';
import { openApp } from './memory-app.ts';
import { processesOf } from './processes.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

test('one app for each profile; a browser that dies comes back, and an app that dies leaves none behind', async (t) => {
  const dataDir = temporary();
  const app = await startApp({ dataDir });
  t.after(app.quit);
  await app.page.waitForSelector('#welcome');
  // A second start ends at once and brings the first forward.
  const second = await runApp({ dataDir, args: ['tivora://notify/?type=updates'] });
  assert.equal(await second.ended, 0);
  const browser = processesOf(dataDir).find(({ command }) => !command.includes('--type='));
  assert.ok(browser);
  process.kill(browser.id, 'SIGKILL');
  const page = await connect(dataDir);
  await page.waitForSelector('#welcome');
  await app.kill();
  await until(() => processesOf(dataDir).length === 0);
});

test('an installer ends the app, also one that is only just starting', async () => {
  const dataDir = temporary();
  const app = await runApp({ dataDir });
  await until(() => existsSync(join(dataDir, 'update-lifecycle.jsonl')));
  const installer = await runApp({ dataDir, args: ['--quit-for-update'] });
  assert.deepEqual([await installer.ended, await app.ended], [0, 0]);
  const again = await runApp({ dataDir, args: ['--quit-for-update'] });
  assert.equal(await again.ended, 0, 'where none runs, none begins');
});

test('a signed interface waits for the next start, and its window works', async (t) => {
  const [dataDir, installed, next, dataOfServer] = [temporary(), temporary(), temporary(), temporary()];
  const key = feedKey(dataOfServer);
  for (const folder of [installed, next]) cpSync(await pages(), folder, { recursive: true });
  trustFeeds(installed, key);
  const index = join(next, 'desktop/ui/index.html');
  writeFileSync(index, readFileSync(index, 'utf8').replace('<body ', '<body data-edition="next" '));
  const feeds = { '/desktop-ui.json': interfaceFeed(next, 7, key) };
  const server = await startProductServer({ dataDir: dataOfServer, feeds });
  t.after(server.close);

  const first = await openApp(t, { server, dataDir, pages: installed });
  const isNext = async () => (await first.html()).includes('data-edition');
  assert.equal(await isNext(), false);
  const bundles = join(dataDir, 'renderer-bundles/state.json');
  await until(() => existsSync(bundles) && readFileSync(bundles, 'utf8').includes('7'));
  assert.equal(await isNext(), false);
  await first.quit();
  const second = await startApp({ dataDir, mapping: server.mapping, pages: installed });
  t.after(second.quit);
  await second.page.waitForSelector('body[data-edition=next] #welcome');
});
