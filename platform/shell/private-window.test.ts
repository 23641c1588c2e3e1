// A page that tries every way out, and somebody outside who would hear of it.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { startProductServer } from '../../product-server/server.ts';
import { temporary } from '../../tests/temporary.ts';
import { until } from '../../tests/waiting.ts';
import { createShell } from './chromium.ts';

const OUT = 'https://outside.example/';
const PAGE = `<!doctype html><title>Out</title><script>
  const isDark = matchMedia('(prefers-color-scheme: dark)').matches;
  addEventListener('load', () => setTimeout(() => {
    for (const tag of ['img', 'iframe', 'script'])
      document.head.append(Object.assign(document.createElement(tag), { src: '${OUT}' + tag }));
    fetch('${OUT}fetch').catch(() => {});
    navigator.sendBeacon('${OUT}beacon');
    new WebSocket('wss://outside.example/socket');
    new SharedWorker('data:text/javascript,fetch("${OUT}worker")');
    window.opened = window.open('${OUT}window');
    location.href = '${OUT}page';
  }));
</script>`;

test('a private page stays where it is, and nothing that it may not ask for leaves', async (t) => {
  const outsideRequests: string[] = [];
  const html = (body: string) => ({ body, headers: { 'Content-Type': 'text/html' } });
  const server = await startProductServer({
    dataDir: temporary(),
    sites: {
      'plain.example': () => html(PAGE),
      'outside.example': ({ url }) => {
        outsideRequests.push(url.pathname);
        return html('');
      },
    },
  });
  const shell = await createShell({
    dataDir: temporary(),
    headless: true,
    preload: '',
    mapping: server.mapping,
    serve: () => html('<title>Ours</title>'),
  });
  t.after(async () => {
    await shell.quit();
    await server.close();
  });
  const url = 'https://plain.example/';
  const window = await shell.openPrivate(await shell.open({ path: '/' }), {
    width: 540,
    height: 440,
    language: 'fr',
    dark: true,
    allows: (request) => request.url === url,
    policy: "connect-src 'none'; worker-src 'none'",
  });
  assert.equal(await window.load(url), url);
  await until(() => window.read('window.opened === null'));
  await sleep(500);
  assert.deepEqual(outsideRequests, []);
  assert.equal(
    await window.read('[location.href, typeof shell, navigator.language, isDark].join()'),
    `${url},undefined,fr,true`,
  );
});
