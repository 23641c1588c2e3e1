// Which hosts the app and the browsers behind it look up, while nobody does anything.
import assert from 'node:assert/strict';
import { chmodSync, globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { findBrowser } from '../platform/shell/find-browser.ts';
import { startProductServer } from '../product-server/server.ts';
import { call, startApp } from './app.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

/** Some of a browser's questions to its maker come after nearly a minute. */
const LONG_ENOUGH = 65_000;

/** What a browser likes to ask its maker about, and a script of that maker's, as many sites have one. */
const SITE = `<!doctype html><title>Laden</title>
<form><input type="email" name="email" autocomplete="email"><input type="password"><input name="street"></form>
<script src="https://accounts.google.com/client.js"></script>`;

const recorded = (folder: string, name: string) =>
  globSync(join(folder, name)).map((file) => JSON.parse(readFileSync(file, 'utf8')));

test('in a minute nobody is looked up, and a site still reaches whom it wants', async (t) => {
  const folder = temporary();
  const script = join(folder, 'browser');
  writeFileSync(script, `#!/bin/sh\nexec '${findBrowser()}' "$@" --log-net-log='${folder}'/browser-$$.json\n`);
  chmodSync(script, 0o755);
  process.env.TIVORA_BROWSER = script;
  process.env.NODE_OPTIONS = `--trace-event-categories=node.dns.native --trace-event-file-pattern=${folder}/app-\${pid}.json`;

  const requestedPaths: string[] = [];
  const server = await startProductServer({
    dataDir: temporary(),
    sites: {
      'shop.example': () => ({ body: SITE, headers: { 'Content-Type': 'text/html' } }),
      'accounts.google.com': ({ url }) => {
        requestedPaths.push(url.pathname);
        return { body: '', headers: { 'Content-Type': 'text/javascript' } };
      },
    },
  });
  t.after(server.close);
  const app = await startApp({ dataDir: temporary(), mapping: server.mapping });
  t.after(app.quit);
  const bounds = { x: 300, y: 100, width: 600, height: 400 };
  await call(app.page, 'site-view', { action: 'open', url: 'https://shop.example/', bounds, cover: 'none' });
  await until(() => requestedPaths.length > 0);
  await new Promise((done) => setTimeout(done, LONG_ENOUGH));
  await app.quit();
  assert.deepEqual(requestedPaths, ['/client.js']);

  const browsers = recorded(folder, 'browser-*.json').map(({ constants, events }) => {
    const request = constants.logEventTypes.HOST_RESOLVER_MANAGER_REQUEST;
    const hosts = events.flatMap(({ type, params }: { type: number; params?: { host?: string } }) =>
      type === request && params?.host ? [new URL(params.host).hostname] : [],
    );
    return [...new Set(hosts)];
  });
  // There are two browsers, for the windows and for the site. What they want is on this machine, and has no name.
  assert.deepEqual(browsers, [['127.0.0.1'], ['127.0.0.1']]);
  const [{ traceEvents }] = recorded(folder, 'app-*.json');
  assert.deepEqual(
    traceEvents.filter(({ cat }: { cat: string }) => cat.includes('dns')),
    [],
  );
});
