// Second Layers in windows of their own, and the wish to write in one, with whole apps in memory.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { layerFor } from '../app/shared/layers/second-layer.ts';
import { slots } from '../app/shared/workspace/dock-layout.ts';
import type { RecordedWindow } from '../platform/shell/recording.ts';
import { layAccount } from './accounts.ts';
import { type MemoryApp, openApp, openServer, through } from './memory-app.ts';
import { until } from './waiting.ts';

const MOON = 'https://mondlicht.example/finsternis';
const layer = (url: string) => layerFor(url)?.id ?? '';

const windowsOf = ({ shell }: MemoryApp) =>
  (shell?.windows ?? []).filter(({ path, closed }) => !closed && path.includes('layer-window'));
const inWindows = async (app: MemoryApp) =>
  (await app.state()).layerWindows.flatMap(({ key, title }) => (key.startsWith('embedded:') ? [] : [title]));

async function openLayer(app: MemoryApp, url: string, title = ''): Promise<void> {
  assert.deepEqual(await app.call('open-layer', { url, title }), { ok: true });
}

/** Takes the layer out of the main window, and gives its own window. */
async function detach(app: MemoryApp): Promise<RecordedWindow> {
  const { length } = windowsOf(app);
  assert.deepEqual(await app.call('workspace', { layerPlacement: 'window' }), { ok: true });
  await app.until(() => windowsOf(app).length > length);
  return windowsOf(app).at(-1) ?? assert.fail();
}

test('a Second Layer leaves the main window, is found again after a restart, and comes back where it is dropped', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  let app = await openApp(t, { server });
  await app.call('add-page', MOON);
  await openLayer(app, MOON, 'Finsternis');
  const window = await detach(app);
  assert.deepEqual(await inWindows(app), ['Finsternis']);
  await window.setBounds({ x: 40, y: 50, width: 400, height: 500 });
  window.fire('resized');
  await window.maximise();
  const target = await app.until(() => window.sent.find(({ channel }) => channel === 'layer-target'));
  assert.partialDeepStrictEqual(target.payload, { type: 'page', page: { url: MOON } });

  await app.quit();
  app = await openApp(t, { server, dataDir: app.dataDir });
  const lost = await app.until(() => windowsOf(app)[0]);
  app.shell?.crash();
  const again = await until(() => !windowsOf(app).includes(lost) && windowsOf(app)[0]);
  await app.until(() => again.visible && again.bounds.state === 'maximised');
  assert.deepEqual(again.bounds, { normal: { x: 40, y: 50, width: 400, height: 500 }, state: 'maximised' });

  await app.call('dock-area', { x: 0, y: 0, width: 900, height: 600 });
  const { x, y } = await app.window.content();
  app.shell?.point({ x: x + 800, y: y + 100 });
  again.fire('dropped');
  const { workspace } = await app.until((state) => again.closed && state);
  assert.deepEqual([await inWindows(app), workspace.layerTarget?.page?.url], [[], MOON]);
  assert.equal(slots(workspace)[1], 'layer');
  await until(() => app.window.sent.some(({ channel, payload }) => channel === 'show-pane' && payload === 'layer'));
});

test('one window for each layer, eight in all, and the ninth stays in the main window', async (t) => {
  const server = await openServer(t, 'mondlicht.example', 'www.mondlicht.example');
  const app = await openApp(t, { server });
  for (let page = 0; page < 8; page++) {
    await openLayer(app, `https://mondlicht.example/${page}`);
    await detach(app);
  }
  await openLayer(app, 'http://www.mondlicht.example/3');
  assert.deepEqual(await app.call('workspace', { layerPlacement: 'window' }), { ok: true });
  assert.equal(windowsOf(app).length, 8, 'the same layer at another address');
  await openLayer(app, 'https://mondlicht.example/9');
  assert.deepEqual(await app.call('workspace', { layerPlacement: 'window' }), {
    ok: false,
    error: 'Du kannst bis zu acht Second Layer gleichzeitig öffnen. Schließe zuerst ein Fenster.',
  });
  assert.equal((await app.state()).workspace.layerTarget?.page?.url, 'https://mondlicht.example/9');

  const key = layer('https://mondlicht.example/3');
  await app.call('layer-tab', { key, close: true });
  assert.equal((await inWindows(app)).length, 7);
  await app.call('open-page', { url: 'https://mondlicht.example/4', title: 'As its website calls it' });
  await app.until(() => windowsOf(app).length === 6);
});

test('a Second Layer’s window may ask for less, and a frame in it for nothing', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const app = await openApp(t, { server });
  await openLayer(app, MOON);
  const window = await detach(app);
  const { shell } = app;
  assert.partialDeepStrictEqual(await shell?.call(window, 'state'), { surface: layer(MOON) });
  for (const [name, from] of [
    ['sign-out', {}],
    ['workspace', {}],
    ['upload-voice', {}],
    ['state', { mainFrame: false }],
  ] as const) {
    await assert.rejects(async () => shell?.call(window, name, undefined, from), /Untrusted caller/, name);
  }
  // Another Second Layer that it opens stands in the main window, and that comes forward.
  assert.deepEqual(await shell?.call(window, 'open-layer', { url: 'https://mondlicht.example/' }), { ok: true });
  assert.ok(app.window.sent.some(({ channel, payload }) => channel === 'show-pane' && payload === 'layer'));
  await window.close();
  await assert.rejects(async () => shell?.call(window, 'state'), /Untrusted caller/);
});

test('another language reaches every window, and each shows again what it had', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const app = await openApp(t, { server });
  await openLayer(app, MOON, 'Finsternis');
  const window = await detach(app);
  const { profileKey: profile } = await app.state();
  await app.call('set-preference', { profile, key: 'tivora-app-language-v1', value: 'fr' });
  const { length } = app.window.loaded;
  assert.deepEqual(await app.call('reload-language'), { ok: true });
  await until(() => app.window.loaded.length > length && window.loaded.at(-1)?.includes('lang=fr'));
  window.sent.length = 0;
  window.fire('ready');
  const target = await until(() => window.sent.find(({ channel }) => channel === 'layer-target'));
  assert.partialDeepStrictEqual(target.payload, { type: 'page', page: { url: MOON } });
});

test('a guest wants to write, signs in, and the page is there to write on', async (t) => {
  const server = await openServer(t, 'mondlicht.example');
  const { email, password } = await layAccount(server, 'Mira');
  const app = await openApp(t, { server });
  const wish = { intent: 'first-post', target: MOON } as const;
  const refused = { ok: false, error: 'Öffne zuerst den Second Layer der gewünschten Seite.' };
  await openLayer(app, MOON);
  const window = await detach(app);
  const ask = (target: string) => app.shell?.call(window, 'open-account', { ...wish, target });
  assert.deepEqual(await app.call('open-account', wish), refused, 'the main window itself shows no layer');
  assert.deepEqual(await ask('https://mondlicht.example/'), refused);
  assert.deepEqual(await ask(MOON), { ok: true });
  // News of the app may follow at any moment.
  const told = app.window.sent.filter(({ channel }) => channel === 'open-account');
  assert.deepEqual(told, [{ channel: 'open-account', payload: { intent: 'first-post' } }]);
  assert.equal((await app.state()).firstPost, null, 'a guest can’t write');

  const signedIn = await through(app, () => app.call('sign-in', { action: 'login', email, password }));
  assert.equal(signedIn.ok, true);
  const { firstPost, workspace } = await app.state();
  assert.deepEqual([firstPost?.url, workspace.layerTarget?.page?.url], [MOON, MOON]);
  const confirm = { action: 'confirm-first-post', value: { url: MOON } };
  assert.deepEqual(await app.call('confirm-first-post', { url: MOON }).catch(String), 'Error: Untrusted caller');
  assert.deepEqual(await app.call('layer-surface', confirm), { ok: true });
  assert.deepEqual(await app.call('layer-surface', confirm), { ok: false });
  assert.equal((await app.state()).firstPost, null);
});
