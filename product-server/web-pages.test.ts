import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { brotliDecompressSync, gunzipSync } from 'node:zlib';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import { createFetch } from '../platform/network/client.ts';
import { routeOf } from '../platform/network/host-mapping.ts';
import { probeURL } from '../platform/network/probe.ts';
import { temporary } from '../tests/temporary.ts';
import { siteAt } from './publishing/site.ts';
import { startProductServer } from './server.ts';
import { createWebPages } from './web-pages.ts';

test('a page comes compressed, and again only once it has changed', async (t) => {
  const pages = temporary();
  const write = (text: string) => writeFileSync(join(pages, 'page.js'), text);
  const text = 'const so = "much the same";\n'.repeat(1000);
  write(text);
  const server = await startProductServer({ dataDir: temporary(), pages });
  t.after(server.close);
  const fetch = createFetch(server.mapping);
  const ask = async (accepted: string, known = '') => {
    const headers = { 'Accept-Encoding': accepted, 'If-None-Match': known };
    const reply = await fetch({ url: `https://${PRODUCT_HOST}/page.js`, headers, timeout: 60_000, limit: 100_000 });
    const { 'content-encoding': way = '', etag = '', vary } = reply.headers;
    assert.equal(vary, 'Accept-Encoding');
    return { status: reply.status, way, etag, body: reply.body };
  };
  const read = { br: brotliDecompressSync, gzip: gunzipSync, '': Buffer.from } as const;
  const seen = [];
  for (const [accepted, expected] of [
    ['gzip, deflate, br, zstd', 'br'],
    ['gzip;q=1.0, br;q=0', 'gzip'],
    ['identity', ''],
  ] as const) {
    const { way, etag, body } = await ask(accepted);
    assert.equal(way, expected);
    assert.equal(read[expected](body).toString(), text);
    assert.ok(!expected || body.length < 1000);
    const again = await ask(accepted, `"other", W/${etag}`);
    assert.deepEqual([again.status, again.body.length], [304, 0]);
    seen.push(etag);
  }
  assert.equal(new Set(seen).size, 3);
  write('new');
  const { status, body } = await ask('br', seen[0]);
  assert.deepEqual([status, brotliDecompressSync(body).toString()], [200, 'new']);
});

test('the app finds our own home page, with its pages built or without', async (t) => {
  const pages = temporary();
  writeFileSync(join(pages, 'index.html'), 'Tivora');
  for (const built of [pages, temporary()]) {
    const server = await startProductServer({ dataDir: temporary(), pages: built });
    t.after(server.close);
    const target = { ...(routeOf(server.mapping, PRODUCT_HOST) ?? assert.fail()), authority: server.mapping.authority };
    const home = new URL(`https://${PRODUCT_HOST}/`);
    assert.equal((await probeURL(home, target, AbortSignal.timeout(60_000))).status, 200);
  }
});

test('a page says what the server knows, and something else where it knows nothing', async () => {
  const folder = temporary();
  const nothing = () => undefined;
  writeFileSync(join(folder, 'a.html'), '<!-- operator? --><b>{name}</b>{place}<!-- else -->Niemand<!-- end -->.');
  for (const [operator, text] of [
    [undefined, 'Niemand.'],
    [{ name: 'Elbe & <Sohn>', place: 'Pirna' }, '<b>Elbe &amp; &lt;Sohn&gt;</b>Pirna.'],
  ] as const) {
    const answer = createWebPages(siteAt(folder), {
      operator: () => operator,
      release: nothing,
      Stripe: nothing,
      PayPal: nothing,
    });
    const url = new URL(`https://${PRODUCT_HOST}/a.html`);
    const reply = await answer({ method: 'GET', url, headers: {} });
    assert.equal(String(reply?.body), text);
  }
});

test('however many addresses lead to a page, it is kept once', async () => {
  const folder = temporary();
  writeFileSync(join(folder, 'open.html'), 'In der App');
  const answer = createWebPages(siteAt(folder), {});
  const bodyFor = async (version: string) => {
    const url = new URL(`https://${PRODUCT_HOST}/app/r/${version}/desktop/ui/index.html`);
    return (await answer({ method: 'GET', url, headers: { 'accept-encoding': 'br' } }))?.body;
  };
  const first = await bodyFor('1.2.3');
  assert.ok(first);
  assert.equal(await bodyFor('1.2.4'), first, 'the very same bytes');
});
