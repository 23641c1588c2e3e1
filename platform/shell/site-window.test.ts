// A site whose pages open others, save files, and try to leave.
import assert from 'node:assert/strict';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { textOf } from '../../product-server/actions.ts';
import { startProductServer } from '../../product-server/server.ts';
import { temporary } from '../../tests/temporary.ts';
import { until } from '../../tests/waiting.ts';
import { createShell } from './chromium.ts';

const SITE = 'https://site.example';
const OUT = 'https://outside.example';
/** A link that opens in another program. */
const PROGRAM = 'codex://threads/one';
const PAGE = `<!doctype html><title>Site</title><script type="module">
  addEventListener('may-go', (event) => event.preventDefault());
  window.open('/beside');
  window.open('${PROGRAM}', '_blank', 'noopener');
  fetch('${OUT}/fetch').catch(() => {});
  new WebSocket('wss://outside.example/socket');
  await fetch('/tell', { method: 'POST', body: typeof shell + ' ' + typeof TivoraAdmin });
  location.href = '${OUT}/page';
</script>`;

test('a site has a window and a storage of its own, saves files, and reaches nobody else', async (t) => {
  const dataDir = temporary();
  const siteRequests: string[] = [];
  const outside: string[] = [];
  const html = (body: string) => ({ body, headers: { 'Content-Type': 'text/html' } });
  const server = await startProductServer({
    dataDir: temporary(),
    sites: {
      'site.example': async ({ method, url, headers, body }) => {
        siteRequests.push([method, url.pathname, headers.cookie, await textOf(body)].join(' ').trimEnd());
        if (url.pathname === '/file') {
          return { body: 'All of it', headers: { 'Content-Disposition': 'attachment; filename=all.txt' } };
        }
        if (url.pathname === '/away') return { status: 302, headers: { Location: `${OUT}/away` }, body: '' };
        if (url.pathname === '/busy') return { ...html('Gerade nicht'), status: 503 };
        if (url.pathname !== '/enter') return html(url.pathname === '/start' ? PAGE : '');
        const cookie = 'here=1; Path=/; Secure; SameSite=Strict';
        return { status: 303, headers: { Location: '/start#there', 'Set-Cookie': cookie }, body: '' };
      },
      'outside.example': ({ url }) => {
        outside.push(url.pathname);
        return html('');
      },
    },
  });
  const shell = await createShell({
    dataDir,
    headless: true,
    preload: 'globalThis.TivoraAdmin = {}',
    mapping: server.mapping,
    serve: () => html('<title>Ours</title>'),
  });
  t.after(async () => {
    await shell.quit();
    await server.close();
  });
  const site = await shell.openSite({
    place: () => ({ width: 900, height: 700 }),
    minSize: { width: 600, height: 480 },
    allows: ({ url }) => url.startsWith(`${SITE}/`),
    policy: "connect-src 'self'",
  });
  const opened: string[] = [];
  site.onOpenRequest((url) => opened.push(url));
  await site.load(`${SITE}/enter`, { ticket: 'a b', page: 'ö' });
  await until(() => opened.length === 3);
  assert.deepEqual(opened, [`${SITE}/beside`, PROGRAM, `${OUT}/page`]);
  assert.deepEqual([await site.agrees('may-go'), await site.agrees('may-stay')], [false, true]);
  const beside = await site.openBeside();
  await beside.load(`${SITE}/beside`);
  await assert.rejects(beside.load(`${SITE}/away`), /could not be loaded/);
  await assert.rejects(beside.load(`${SITE}/busy`), /503/);
  const pages = siteRequests.filter((line) => !line.includes('favicon'));
  assert.deepEqual(pages, [
    'POST /enter  ticket=a+b&page=%C3%B6',
    'GET /start here=1',
    'POST /tell here=1 undefined undefined',
    'GET /beside here=1',
    'GET /away here=1',
    'GET /busy here=1',
  ]);

  const file = join(dataDir, 'all.txt');
  for (const save of [() => site.save(`${SITE}/file`), () => beside.load(`${SITE}/file`)]) {
    writeFileSync(join(dataDir, 'chosen-file'), file);
    const saved = new Promise<void>((done) => [site, beside].map((each) => each.on('saved', done)));
    await save();
    await saved;
    await until(() => existsSync(file) && readFileSync(file, 'utf8') === 'All of it');
    writeFileSync(file, '');
  }
  await site.close();
  await until(() => beside.closed);
  assert.deepEqual(outside, []);
});
