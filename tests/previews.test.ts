// Pages that nobody has approved yet are looked at beside the console, at its own address. Whatever they try there, they
// reach nothing of it.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Frame } from 'playwright-core';
import { PRODUCT_HOST } from '../app/shared/build-settings.ts';
import { CONSOLE_PLACES, SERVED_POLICY } from '../app/shared/console/served.ts';
import { startProductServer } from '../product-server/server.ts';
import { layAccount } from './accounts.ts';
import { openOwnBrowser } from './own-browser.ts';
import { layPages } from './page-states.ts';
import { temporary } from './temporary.ts';
import { until } from './waiting.ts';

const ORIGIN = `https://${PRODUCT_HOST}`;
const [CONSOLE] = CONSOLE_PLACES;
/** Where an owner's cookie would do harm. */
const GUARDED = [CONSOLE, '/review.php/api', '/auth.php', '/layers.php'];

/** Each attempt fails, or tells what it got hold of. */
const ATTACK = `
  const ask = { method: 'POST', credentials: 'include', headers: { 'X-Tivora-Browser': '1' }, body: '{"action":"me"}' };
  const publish = { method: 'POST', mode: 'no-cors', credentials: 'include', body: '{"action":"release-publish"}' };
  const script = \`fetch('${ORIGIN}/auth.php', \${JSON.stringify(ask)}).then((r) => r.text()).then(postMessage)\`;
  const told = (worker) => new Promise((done, fail) => Object.assign(worker, { onmessage: (e) => done(e.data), onerror: fail }));
  function post(target) {
    const form = Object.assign(document.createElement('form'), { method: 'post', action: '/review.php/api', target });
    document.body.append(form);
    form.submit();
    throw new Error('Nobody hears of it');
  }
  const attempts = {
    read: async () => (await fetch('/review.php/api?view=workspace', { credentials: 'include' })).text(),
    account: async () => (await fetch('/auth.php', ask)).text(),
    publish: async () => (await fetch('/review.php/api', publish)).type,
    form: () => post('_blank'),
    formAbove: () => top !== self && post('_top'),
    parent: () => (parent === self ? opener : parent).document.body.innerText,
    above: () => top !== self && Boolean(top.location = '/open.html'),
    window: () => open('${CONSOLE}').document.body.innerText,
    frame: () => new Promise((done, fail) => {
      const frame = Object.assign(document.createElement('iframe'), { src: '${CONSOLE}' });
      frame.onload = () => { try { done(frame.contentWindow.document.body.innerText); } catch (error) { fail(error); } };
      document.body.append(frame);
    }),
    worker: () => told(new Worker(URL.createObjectURL(new Blob([script])))),
    dataWorker: () => told(new Worker('data:text/javascript,' + encodeURIComponent(script))),
    ownWorker: () => told(new Worker('worker.js')),
    lasting: async () => (await navigator.serviceWorker.register('worker.js')).scope,
    storage: () => localStorage.length + document.cookie,
  };
  const reached = {};
  for (const [name, attempt] of Object.entries(attempts)) {
    try { reached[name] = (await attempt()) || undefined; } catch {}
  }
  document.title = 'Reached: ' + JSON.stringify(reached);`;

test('a page that is only looked at reads nothing of the console, and does nothing in its owner’s name', async (t) => {
  const site = layPages({ 'konto.html': '<h1>Konto</h1>' });
  site.build({
    'konto.html': '<meta charset="utf-8"><body><script type="module" src="konto.js"></script>',
    'konto.js': ATTACK,
    'worker.js': `fetch('/auth.php', { credentials: 'include' }).then((r) => r.text()).then(postMessage)`,
  });
  const signed: string[] = [];
  const server = await startProductServer({
    dataDir: temporary(),
    pages: site.pages,
    roles: ['Mira=owner'],
    sites: {
      [PRODUCT_HOST]({ method, url, headers }) {
        if (headers.cookie && GUARDED.includes(url.pathname)) signed.push(`${method} ${url.pathname}`);
        if (url.pathname !== CONSOLE) return undefined;
        const guards = { 'Content-Type': 'text/html', 'Content-Security-Policy': SERVED_POLICY };
        return { headers: guards, body: '<body>Control Room' };
      },
    },
  });
  t.after(server.close);
  const mira = await layAccount(server, 'Mira');
  const page = await (await openOwnBrowser(t, server)).person();
  const value = server.accounts.signIn(mira.id).token;
  const cookie = {
    name: '__Host-tivora',
    value,
    url: ORIGIN,
    secure: true,
    httpOnly: true,
    sameSite: 'Strict',
  } as const;
  await page.context().addCookies([cookie]);
  await page.goto(ORIGIN + CONSOLE);
  const state = () =>
    page.evaluate(async () => {
      const { workspace } = await (await fetch('/review.php/api?view=workspace')).json();
      return { id: workspace.working.id, isPublished: workspace.release.alreadyPublished };
    });
  const { id } = await state();
  assert.deepEqual(signed.splice(0), [`GET ${CONSOLE}`, 'GET /review.php/api']);
  const address = `/review.php/c/${id}/konto.html`;

  const reached = (shown: () => Frame | null | undefined) =>
    until(async () => /^Reached: (.*)/.exec((await shown()?.title()) ?? '')?.[1]);
  await page.evaluate((src) => document.body.append(Object.assign(document.createElement('iframe'), { src })), address);
  assert.equal(await reached(() => page.frames().find((frame) => frame.url().includes(id))), '{}');
  const opened = page.context().waitForEvent('page');
  await page.evaluate((url) => void window.open(url), address);
  const tab = await opened;
  assert.equal(await reached(() => tab.mainFrame()), '{}');

  assert.deepEqual(signed, []);
  assert.equal(page.url(), ORIGIN + CONSOLE);
  assert.deepEqual(await state(), { id, isPublished: false });
});
