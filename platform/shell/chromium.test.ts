import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, readlinkSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { type Browser, chromium, type Page } from 'playwright-core';
import { isRecord } from '../../app/shared/is-record.ts';
import { processesOf } from '../../tests/processes.ts';
import { until } from '../../tests/waiting.ts';
import { createShell } from './chromium.ts';
import { browserFor } from './find-browser.ts';
import type { AppRequest, Caller, Forwarding, Shell, ShellWindow } from './shell.ts';

const dataDir = mkdtempSync(join(tmpdir(), 'shell-'));
const pages: Record<string, string> = {
  '/index.html': `<!doctype html><title>Main</title><iframe src="/frame.html"></iframe><script src="/page.js"></script>`,
  '/frame.html': `<!doctype html><script>shell.invoke('who').catch((error) => { document.title = error.message; });</script>`,
  '/page.js': `
    const seen = new Set();
    shell.on('state', (state) => { seen.add(state); shell.invoke('drawn', [state.n, seen.size]); });
    shell.invoke('who');`,
};

let shell: Shell;
const servedRequests: AppRequest[] = [];
const pageErrors: Error[] = [];
let forward: (url: URL) => Forwarding;
const calls: { channel: string; from: Caller; value: unknown }[] = [];

const once = (window: ShellWindow, event: Parameters<ShellWindow['on']>[0]) =>
  new Promise<void>((resolve) => window.on(event, resolve));

/** Finds the window's page over the debugging port, as a test of the whole app does. */
async function attach(path: string): Promise<{ attached: Browser; page: Page }> {
  const file = join(dataDir, 'DevToolsActivePort');
  const port = await until(() => existsSync(file) && readFileSync(file, 'utf8').split('\n')[0]);
  const attached = await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  const open = attached.contexts().flatMap((context) => context.pages());
  return { attached, page: open.find((page) => page.url().endsWith(path)) ?? assert.fail('no such page') };
}

/** The browser notes its own process in its folder: "machine-4711". */
const lockOf = (folder: string) => join(browserFor(folder).place, 'browser/SingletonLock');
const browserOf = (folder: string) => Number(readlinkSync(lockOf(folder)).split('-').at(-1));

before(async () => {
  shell = await createShell({
    dataDir,
    headless: true,
    debuggingPort: 0,
    preload: 'globalThis.ready = typeof shell.invoke;',
    onPageError: (error) => pageErrors.push(error),
    // Tests' servers stand on this machine.
    mapping: { hosts: {}, authority: '', authorityPin: '' },
    serve(request) {
      servedRequests.push(request);
      if (request.url.origin === shell.mediaOrigin) return forward(request.url);
      const body = pages[request.url.pathname];
      const type = request.url.pathname.endsWith('.js') ? 'text/javascript' : 'text/html; charset=utf-8';
      return body === undefined ? { status: 404 } : { body, headers: { 'Content-Type': type } };
    },
  });
  for (const channel of ['who', 'drawn', 'echo']) {
    shell.handle(channel, (from, value) => {
      calls.push({ channel, from, value });
      if (value === 'fail') throw new Error('Das geht nicht.');
      return value;
    });
  }
});
after(async () => {
  await shell?.quit();
  rmSync(dataDir, { recursive: true, force: true });
});

test('a page calls and is known, a frame inside it is told apart, and pushes reach the page in order', async () => {
  const window = await shell.open({
    path: '/index.html?lang=de',
    place: ([screen]) => ({ width: 900, height: 700, x: screen?.bounds.x ?? 0 }),
  });
  const main = await until(() => calls.find(({ from }) => from.mainFrame));
  const frame = await until(() => calls.find(({ from }) => !from.mainFrame));
  assert.equal(main.from.window, window);
  assert.equal(main.from.url, `${shell.origin}/index.html?lang=de`);
  assert.equal(frame.from.url, `${shell.origin}/frame.html`);
  assert.deepEqual(window.bounds, { normal: { x: 0, y: 10, width: 900, height: 700 }, state: 'normal' });
  assert.equal((await window.content()).width, 900);

  for (const n of [1, 2, 2, 2, 3]) window.send('state', { n });
  await until(() => calls.filter(({ channel }) => channel === 'drawn').length === 5);
  const drawn = calls.filter(({ channel }) => channel === 'drawn').map(({ value }) => value);
  assert.deepEqual(
    drawn,
    [
      [1, 1],
      [2, 2],
      [2, 2],
      [2, 2],
      [3, 3],
    ],
    'an unchanged state is the very same object',
  );

  const bases: unknown[] = [];
  const update = (n: number) =>
    window.update('state', n, (before?: number) => {
      bases.push(before);
      return before === n ? undefined : JSON.stringify({ n });
    });
  for (const n of [4, 4]) update(n);
  const reloaded = once(window, 'ready');
  await window.reload();
  await reloaded;
  update(5);
  await until(() => calls.findLast(({ channel }) => channel === 'drawn')?.value?.toString() === '5,1');
  assert.deepEqual(bases, [undefined, 4, undefined], 'what is new depends on what the document has');
  await window.close();
  assert.equal(window.closed, true);
});

test('a page copies, and can’t read what somebody has copied', async () => {
  const window = await shell.open({ path: '/frame.html?copies', place: () => ({ width: 600, height: 400 }) });
  // The empty document before the page has no clipboard.
  await once(window, 'ready');
  await window.copy('Nur für mich');
  const { attached, page } = await attach('/frame.html?copies');
  await page.bringToFront();
  await assert.rejects(
    page.evaluate(() => navigator.clipboard.readText()),
    /NotAllowedError/,
  );
  await attached.close();
  await window.close();
});

test('a window lies within a screen that is lower than its least size', async () => {
  let room = 0;
  const window = await shell.open({
    path: '/frame.html',
    place([screen]) {
      room = screen?.work.height ?? 0;
      return { width: 600, height: room };
    },
    minSize: { width: 600, height: 5000 },
  });
  assert.equal(window.bounds.normal.height, room);
  await window.close();
});

test('nothing foreign opens in a window of ours; it is only reported', async () => {
  pages['/links.html'] = `<!doctype html><title>Here</title><script>
    addEventListener('load', () => setTimeout(() => {
      window.open('https://foreign.example/popup');
      location.href = 'https://foreign.example/away';
      setTimeout(() => shell.invoke('echo', document.title), 100);
    }));</script>`;
  const opened = new Set<string>();
  const window = await shell.open({ path: '/links.html' });
  window.onOpenRequest((url) => opened.add(url));
  await until(() => opened.size === 2 && calls.find(({ value }) => value === 'Here'));
  assert.deepEqual(opened, new Set(['https://foreign.example/popup', 'https://foreign.example/away']));
  assert.equal(
    servedRequests.some(({ url }) => url.hostname === 'foreign.example'),
    false,
  );
  await window.close();
});

test('following a link or reloading is no wish to close the window', async () => {
  pages['/click.html'] = `<!doctype html><a href="https://foreign.example/clicked">Link</a>
    <script>shell.invoke('echo', 'loaded')</script>`;
  const window = await shell.open({ path: '/click.html' });
  const loaded = () => calls.filter(({ value }) => value === 'loaded').length;
  await until(loaded);
  const openedLinks: string[] = [];
  let closeRequests = 0;
  window.onOpenRequest((url) => {
    openedLinks.push(url);
  });
  window.onCloseRequest(() => ++closeRequests > 1);
  const { page, attached } = await attach('/click.html');
  await page.click('a', { noWaitAfter: true });
  await until(() => openedLinks.length === 1);
  void page.evaluate('location.reload()').catch(() => {});
  await until(() => loaded() === 2);
  await page.reload();
  await until(() => loaded() === 3);
  await window.reload();
  await until(() => loaded() === 4);
  assert.deepEqual([openedLinks, closeRequests], [['https://foreign.example/clicked'], 0]);
  await attached.close();
  await window.close();
});

test('a page that crashes is noticed, and comes back with its bridge', async () => {
  const window = await shell.open({ path: '/index.html' });
  await once(window, 'ready');
  const { page, attached } = await attach('/index.html');
  const crashed = once(window, 'crashed');
  const control = await page.context().newCDPSession(page);
  void control.send('Page.crash').catch(() => {});
  await crashed;
  const before = calls.length;
  await window.reload();
  await until(() => calls.length > before);
  await attached.close();
  await window.close();
});

test('whoever waits for a page hears when its window closes, and nothing keeps what it was told', async () => {
  pages['/busy.html'] = `<!doctype html><script>shell.on('work', () => { for (;;); })</script>`;
  const window = await shell.open({ path: '/busy.html' });
  await once(window, 'ready');
  window.send('work', undefined);
  const tell = (state: object) => {
    window.update('state', state, () => 'news');
    return new WeakRef(state);
  };
  const told = tell({ text: 'Moin' });
  const answer = window.zoom().catch((error: Error) => `${error.message}, ${window.closed}`);
  await window.close();
  assert.equal(await answer, 'The page is gone (Page.getLayoutMetrics), true');
  setFlagsFromString('--expose-gc');
  await until(() => {
    runInNewContext('gc')();
    return told.deref() === undefined;
  });
});

test('a browser that dies is told apart from windows that were closed, and can be replaced', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'shell-'));
  const start = () =>
    createShell({
      dataDir: folder,
      headless: true,
      preload: '',
      serve: () => ({ body: '<!doctype html>', headers: { 'Content-Type': 'text/html' } }),
    });
  const dying = await start();
  const window = await dying.open({ path: '/' });
  const heard: string[] = [];
  dying.on('gone', (why) => heard.push(`${why}, ${window.visible ? 'visible' : 'not visible'}`));
  const closed = once(window, 'closed').then(() => heard.push('closed'));
  process.kill(browserOf(folder), 'SIGKILL');
  await closed;
  assert.deepEqual(heard, ['crashed, visible', 'closed']);
  await assert.rejects(dying.open({ path: '/' }), /gone/);
  // The next start finds the lock of a computer with another name, as if this one had been renamed.
  const lock = lockOf(folder);
  rmSync(lock);
  symlinkSync('laptop-4711', lock);
  const next = await start();
  await next.open({ path: '/' });
  await next.quit();
  rmSync(folder, { recursive: true, force: true });
});

test('no browser outlives an app that was killed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'shell-'));
  const script = `import { createShell } from ${JSON.stringify(import.meta.resolve('./chromium.ts'))};
    await createShell({ dataDir: ${JSON.stringify(folder)}, headless: true, preload: '', serve: () => ({}) });
    console.log('up');`;
  const app = spawn(process.execPath, ['--input-type=module', '--eval', script]);
  await new Promise((resolve) => app.stdout.once('data', resolve));
  const profile = browserFor(folder).place;
  const browsers = () => processesOf(`--user-data-dir=${profile}`);
  assert.ok(browsers().length > 0);
  app.kill('SIGKILL');
  await until(() => browsers().length === 0);
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

test('a failed handler answers with its message, an unknown channel with none of ours', async () => {
  const results: unknown[] = [];
  shell.handle('result', (_, value) => {
    results.push(value);
  });
  // A page's own scripts can garble what reaches the shell: that call is lost, and nothing else.
  const script = `const { stringify } = JSON;
    JSON.stringify = () => '{"kind":';
    shell.invoke('echo');
    JSON.stringify = stringify;
    for (const [name, value] of [['echo', {a: 'ü'}], ['echo', 'fail'], ['nobody', 1]])
    shell.invoke(name, value).then((value) => value, (error) => error.message).then((value) => shell.invoke('result', value));`;
  pages['/calls.html'] = `<!doctype html><script>${script}</script>`;
  const window = await shell.open({ path: '/calls.html' });
  await until(() => results.length === 3);
  assert.deepEqual(
    new Set(results.map((value) => JSON.stringify(value))),
    new Set(['{"a":"ü"}', '"Das geht nicht."', '"Unknown action"']),
  );
  await window.close();
});

test('what fails in a page is told with its name and place, thrown there or reported', async () => {
  pages['/broken.html'] =
    `<!doctype html><script>setTimeout(() => null.rooms); reportError(new RangeError('No such row'));</script>`;
  const window = await shell.open({ path: '/broken.html' });
  const failures = () => pageErrors.filter(({ stack }) => /\/broken\.html:1:\d+/.test(String(stack)));
  await until(() => failures().length === 2);
  assert.deepEqual(new Set(failures().map(({ name }) => name)), new Set(['RangeError', 'TypeError']));
  await window.close();
});

test('bytes reach the shell wherever they lie in a value, and a page draws pictures anew without what else they held', async () => {
  pages['/bytes.html'] = `<!doctype html><script type="module">
    const long = Uint8Array.from({ length: 600_000 }, (_, at) => at % 251);
    await shell.invoke('echo', { long: [long], short: long.subarray(3, 5), none: new Uint8Array(), text: 'ü' });
    const canvas = new OffscreenCanvas(150, 300);
    canvas.getContext('2d').fillRect(0, 0, 9, 9);
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' });
    await shell.invoke('echo', { jpeg: new Uint8Array(await jpeg.arrayBuffer()) });
  </script>`;
  const window = await shell.open({ path: '/bytes.html' });
  const sent = (name: string) => calls.findLast(({ value }) => isRecord(value) && name in value)?.value;
  const { long, ...rest } = (await until(() => sent('long'))) as { long: Uint8Array[] };
  assert.deepEqual(rest, { short: Buffer.from([3, 4]), none: Buffer.alloc(0), text: 'ü' });
  assert.ok(Buffer.from(Uint8Array.from({ length: 600_000 }, (_, at) => at % 251)).equals(long[0] as Uint8Array));

  const { jpeg } = (await until(() => sent('jpeg'))) as { jpeg: Uint8Array };
  const limits = { type: 'image/jpeg', longest: 200, pixels: 45_000, bytes: 1_000_000 };
  const drawn = async (bytes: number) => {
    const png = Buffer.from((await window.toPng(jpeg, { ...limits, bytes })) ?? []);
    return [png.toString('latin1', 1, 4), png.readUInt32BE(16), png.readUInt32BE(20)];
  };
  assert.deepEqual(await drawn(limits.bytes), ['PNG', 100, 200]);
  assert.deepEqual(await drawn(1), ['PNG', 44, 89], 'as small as it may become');
  assert.equal(await window.toPng(jpeg, { ...limits, pixels: 44_999 }), undefined);
  assert.equal(await window.toPng(Buffer.from('no picture'), limits), undefined);
  await window.close();
});

test('the browser itself fetches what a page only shows, from where the app leads it', async (t) => {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="5"/>';
  const pictureRequests: unknown[] = [];
  const place = http.createServer(({ url, headers }, response) => {
    pictureRequests.push([url, headers.authorization]);
    response.writeHead(200, { 'Content-Type': 'image/svg+xml', 'X-Refuse': String(url === '/no') }).end(svg);
  });
  await new Promise<void>((done) => place.listen(0, '127.0.0.1', done));
  t.after(() => place.close().closeAllConnections());
  const { port } = place.address() as AddressInfo;
  forward = (url) => ({
    from: `http://127.0.0.1:${port}${url.pathname}`,
    headers: { Authorization: 'Bearer x' },
    judge: (_, headers) => (headers['x-refuse'] === 'true' ? { status: 415 } : undefined),
  });
  pages['/pictures.html'] = `<!doctype html><script>
    for (const name of ['yes', 'no']) {
      const picture = new Image();
      picture.onload = picture.onerror = () => shell.invoke('echo', [name, picture.naturalWidth]);
      picture.src = shell.mediaOrigin + '/' + name;
    }</script>`;
  const window = await shell.open({ path: '/pictures.html' });
  const sizeOf = (name: string) =>
    until(() => calls.findLast(({ value }) => Array.isArray(value) && value[0] === name)?.value);
  assert.deepEqual(
    [await sizeOf('yes'), await sizeOf('no')],
    [
      ['yes', 7],
      ['no', 0],
    ],
  );
  assert.deepEqual(new Set(pictureRequests.map(String)), new Set(['/yes,Bearer x', '/no,Bearer x']));
  await window.close();
});

test('a link that is dropped beside its place opens nothing, and fields take it', async () => {
  const field = (kind: string, top: number) => `<${kind} style="position: fixed; left: 0; top: ${top}px; width: 200px"`;
  pages['/dropping.html'] = `<!doctype html><body style="height: 500px">${field('textarea', 0)}></textarea>
    ${field('input', 100)} type="checkbox">${field('input', 200)} readonly>
    ${field('div', 300)} ondragover="event.preventDefault()" ondrop="event.preventDefault(); shell.invoke('echo', 'taken')">Place</div>`;
  const window = await shell.open({ path: '/dropping.html', place: () => ({ width: 800, height: 600 }) });
  const { attached, page } = await attach('/dropping.html');
  const hand = await page.context().newCDPSession(page);
  const link = 'https://shop.example/';
  const drop = async (y: number) => {
    const items = ['text/uri-list', 'text/plain'].map((mimeType) => ({ mimeType, data: link }));
    const data = { items, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await hand.send('Input.dispatchDragEvent', { type, x: 20, y, data });
  };
  await page.evaluate(`addEventListener('dragover', ({ defaultPrevented, dataTransfer }) => {
    globalThis.isRefused = defaultPrevented && dataTransfer.dropEffect === 'none';
  });`);
  for (const [y, place] of [
    [110, 'a box to tick'],
    [210, 'a field that can only be read'],
    [450, 'the page'],
  ] as const) {
    await drop(y);
    assert.equal(await page.evaluate('isRefused'), true, place);
  }
  await drop(10);
  await until(async () => (await page.inputValue('textarea')) === link);
  await drop(305);
  await until(() => calls.some(({ value }) => value === 'taken'));
  await attached.close();
  await window.close();
});

test('without a screen, a test answers the dialogs for files', async () => {
  const window = await shell.open({ path: '/links.html' });
  const [imagePath, textPath] = [join(dataDir, 'a.png'), join(dataDir, 'b.txt')];
  const answer = (path: string) => writeFileSync(join(dataDir, 'chosen-file'), `${path}\n`);
  answer(imagePath);
  assert.deepEqual([await window.chooseFile(['png']), await window.chooseFile(['png'])], [imagePath, undefined]);
  const file = { name: 'B.txt', type: 'text/plain', parts: [Buffer.from('he'), Buffer.from('re')] };
  assert.equal(await window.saveFile(file), undefined);
  answer(textPath);
  assert.equal(await window.saveFile(file), textPath);
  assert.equal(readFileSync(textPath, 'utf8'), 'here');
  await window.close();
});
