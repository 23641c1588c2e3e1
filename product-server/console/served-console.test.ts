import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { test } from 'node:test';
import { MAKER_BARE_HOST, MAKER_HOST, PRODUCT_HOST } from '../../app/shared/build-settings.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { temporary } from '../../tests/temporary.ts';
import { Refused, type Request } from '../endpoint.ts';
import { createServedConsole, openAccess } from './served-console.ts';

const requestFor = (address: string, more: Partial<Request> = {}): Request => {
  const url = new URL(address);
  return { method: 'GET', host: url.host, url, headers: {}, body: Readable.from([]), ...more };
};

test("the console's files, and nothing else of the app, stand at both addresses of both hosts", async () => {
  const pages = temporary();
  mkdirSync(join(pages, 'desktop/ui/chunks'), { recursive: true });
  for (const file of ['ui/admin.html', 'ui/admin.js', 'ui/chunks/a-1.js', 'ui/index.html', 'window-icon.png'])
    writeFileSync(join(pages, 'desktop', file), file);
  const served = createServedConsole(pages);
  const bodyAt = async (address: string) => {
    const reply = await served(requestFor(address));
    return reply && String(reply.body);
  };
  for (const host of [PRODUCT_HOST, MAKER_HOST]) {
    for (const place of ['/control-room/', '/review.php/control/desktop/ui/']) {
      const at = `https://${host}${place}`;
      const files = [
        '',
        'admin.html',
        'admin.js',
        'chunks/a-1.js',
        '../window-icon.png',
        'index.html',
        'chunks/../index.html',
      ];
      assert.deepEqual(await Promise.all(files.map((file) => bodyAt(at + file))), [
        'ui/admin.html',
        'ui/admin.html',
        'ui/admin.js',
        'ui/chunks/a-1.js',
        'window-icon.png',
        undefined,
        undefined,
      ]);
    }
  }
  assert.equal(await bodyAt(`https://${MAKER_BARE_HOST}/control-room/`), undefined);
  const review = await served(requestFor(`https://${MAKER_HOST}/review.php`));
  assert.equal(review?.headers?.Location, '/control-room/#development');
  const { headers } = (await served(requestFor(`https://${PRODUCT_HOST}/control-room/`))) ?? {};
  assert.match(headers?.['Content-Security-Policy'] ?? '', /connect-src 'self'.*frame-ancestors 'none'/);
});

test('a ticket lets its app in once, at a page of the console, and nobody whom another site sends', async () => {
  const server = openAlone(openAccess, ['Mira=owner']);
  const { id } = server.accounts.add({
    username: 'Mira',
    email: 'mira@a.example',
    password: 'x',
    profile: {} as never,
  });
  const { token } = server.accounts.signIn(id);
  const { answer, path } = openAccess(server);
  const enter = async (
    page: string,
    { ticket = server.operators.tickets.issue(token), origin = undefined as string | undefined } = {},
  ) => {
    const body = Readable.from([Buffer.from(String(new URLSearchParams({ ticket, page })))]);
    const {
      status,
      headers = {},
      body: text,
    } = await answer(requestFor(`https://${MAKER_HOST}${path}`, { method: 'POST', headers: { origin }, body }));
    return { status, headers, text: String(text) };
  };
  for (const [page, at] of [
    ['security', '/control-room/#security'],
    ['storage', '/control-room/#storage'],
    ['//outside.example', '/control-room/#overview'],
  ] as const) {
    const { status, headers } = await enter(page);
    assert.deepEqual([status, headers.Location], [303, at]);
    assert.match(headers['Set-Cookie'] ?? '', new RegExp(`=${token};.*HttpOnly; SameSite=Strict`));
  }
  const ticket = server.operators.tickets.issue(token);
  await assert.rejects(enter('security', { ticket, origin: 'https://outside.example' }), Refused);
  assert.equal((await enter('security', { ticket })).status, 303);
  const late = await enter('security', { ticket });
  assert.deepEqual([late.status, late.headers['Set-Cookie']], [410, undefined]);
  assert.match(late.text, /öffne die Administration in Tivora noch einmal/);
});
