// The Second Layer's frame in the main window, with the test in the place of the main process.
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import type { Frame } from 'playwright-core';
import { type AlonePage, openPage, someState } from '../../../../tests/page.ts';
import { until } from '../../../../tests/waiting.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { NO_ANSWER } from '../../../shared/user-error.ts';
import { key } from '../../../shared/workspace/layer-tabs.ts';
import type { PaneKind } from '../../../shared/workspace/workspace.ts';

const SHOES = { url: 'https://shop.example/schuhe', title: 'Schuhe' };
const SOCKS = { url: 'https://shop.example/socken', title: 'Socken' };

let alone: AlonePage;
let frame: Frame;
/** What the frame asked for, in order. */
const requestedActions: string[] = [];
let reply: (page: { url?: string; layer?: string }) => unknown;

const opened = ({ url = SHOES.url, title = '' }: { url?: string; title?: string }) => ({
  ok: true,
  layer: { id: 'a'.repeat(64), url, title },
  revision: 1,
});
const tab = (page: typeof SHOES) => ({ key: key({ type: 'page', page }) ?? '', ...page, active: false });
const at = (page: typeof SHOES, change: Partial<AppState> = {}, slots: [PaneKind, PaneKind] = ['layer', 'websites']) =>
  someState({
    workspace: { ...someState().workspace, slots, layerTarget: { type: 'page', page } },
    layerWindows: [SHOES, SOCKS].map(tab),
    ...change,
  });
const heading = (name: string) => frame.getByRole('heading', { name, exact: true }).waitFor();
const failure = () => frame.getByText('Second Layer konnte nicht geladen werden.').waitFor();
const times = (name: string) => requestedActions.filter((each) => each === name).length;

before(async () => {
  alone = await openPage();
});
after(() => alone.close());

beforeEach(async () => {
  reply = opened;
  alone.answers['layer-surface'] = ({ action, value }: { action: string; value: { action: string; url?: string } }) => {
    // The board asks for more, once it is open.
    if (action === 'layer-request' && value.action !== 'open') return { ok: true, items: [], more: false };
    requestedActions.push(action);
    return action === 'layer-request' ? reply(value) : { ok: true };
  };
  // Each test has a frame of its own.
  await alone.push(someState());
  requestedActions.length = 0;
  await alone.push(at(SHOES));
  frame = await until(() => alone.page.frames()[1]);
  await heading('Schuhe');
});

test('the frame opens each target once, waits for who writes there, and never loads anew', async () => {
  await alone.push(at(SHOES, { unreadTotal: 1 }));
  await frame.evaluate(() => document.body.append(document.createElement('textarea')));
  await frame.fill('textarea', 'Noch nicht fer');
  await alone.push(at(SOCKS));
  await alone.push(at(SOCKS, {}, ['websites', 'layer']));
  await alone.page.click('[data-pane=layer] [title="Second Layer minimieren"]');
  // The window looks every half second whether the text is still there.
  await new Promise((done) => setTimeout(done, 600));
  await alone.page.setViewportSize({ width: 640, height: 900 });
  await alone.page.click('#workspace-reset');
  await alone.page.setViewportSize({ width: 1440, height: 900 });
  await alone.push(at({ url: 'https://tivora.example/', title: 'Tivora' }, { rooms: [] }));
  await alone.push(at(SOCKS));
  await new Promise((done) => setTimeout(done, 600));
  assert.equal(await frame.inputValue('textarea'), 'Noch nicht fer');
  assert.equal(times('layer-request'), 1);
  await frame.fill('textarea', '');
  await alone.page.fill('#message', 'Ein halber Satz im Chat hält niemanden auf');
  await heading('Socken');
  await alone.push(at({ ...SOCKS, title: 'Socken, wie sie jetzt heißen' }));
  await alone.push(at(SOCKS, { unreadTotal: 2 }));
  assert.equal(times('layer-request'), 2);
});

test('what is written in a layer that goes to a window of its own holds up no other one', async () => {
  await frame.evaluate(() => {
    const dialog = document.createElement('dialog');
    dialog.append(document.createElement('textarea'));
    document.body.append(dialog);
    dialog.showModal();
  });
  await frame.fill('textarea', 'Noch nicht fertig');
  await alone.push(at(SOCKS, { layerWindows: [tab(SOCKS), { ...tab(SHOES), key: 'a'.repeat(64) }] }));
  await heading('Socken');
  assert.equal(await frame.locator('dialog:modal').count(), 0, 'nor does it stand there as if it were about that one');
});

test('half a sentence to the chat of a layer keeps nobody there who turns to another one', async () => {
  const room = { id: 'c'.repeat(64), url: SHOES.url, host: 'shop.example', count: 1, words: false };
  const chat = {
    scope: 'page',
    connected: true,
    page: { ...room, scope: 'page', siteId: 'd'.repeat(64) },
    site: { ...room, id: 'd'.repeat(64), scope: 'site' },
    siteMessages: [],
    siteUnread: 0,
    messages: [],
  } as const;
  const embeddedLayer = { ...at(SHOES).embeddedLayer, chat };
  await alone.push(at(SHOES, { embeddedLayer }));
  await frame.getByLabel('Webseiten-Nachricht').fill('Weiß jemand, ob');
  const turned = at(SOCKS, { embeddedLayer });
  await alone.push(turned);
  await alone.page.locator('.layer-tab', { hasText: 'Socken' }).getByRole('button').first().click();
  await heading('Socken');
  await alone.push(at(SHOES, { embeddedLayer }));
  await heading('Schuhe');
  assert.equal(await frame.getByLabel('Webseiten-Nachricht').inputValue(), 'Weiß jemand, ob');
});

test('a window that closes waits for no frame: its own page hands over what was typed in there', async () => {
  const surface = alone.answers['layer-surface'];
  const words: unknown[] = [];
  alone.answers['layer-surface'] = (asked: { action: string; value: { value: { text: string } } }) => {
    if (asked.action === 'drafts') return { ok: true, profile: 'mira', items: [] };
    if (asked.action === 'save-draft') words.push(asked.value.value.text);
    return surface?.(asked as never);
  };
  await frame.evaluate(async () => {
    await (window as unknown as { TivoraDrafts: { flush(): Promise<unknown> } }).TivoraDrafts.flush();
    document.body.insertAdjacentHTML('beforeend', '<dialog data-editor open><textarea></textarea></dialog>');
    const field = document.querySelector('textarea') as HTMLTextAreaElement;
    field.value = 'Bis zuletzt';
    window.parent.dispatchEvent(new Event('pagehide'));
  });
  assert.deepEqual(words, ['Bis zuletzt']);
});

test('another language waits until what was typed in the frame is safe, too', async () => {
  const { page } = alone;
  // The frame's drafts can't be saved just now.
  await page.click('#settings');
  await page.selectOption('#app-language', 'en');
  await page.click('#settings-dialog .main');
  await page.getByText('Die Sprache konnte nicht gewechselt werden.').waitFor();
  await page.keyboard.press('Escape');
});

test('whoever came for one part of a board isn’t led there again when the page loads anew', async () => {
  const { page, answers } = alone;
  const wish = at(SHOES, { layerWish: { number: 1, section: 'presence' } });
  const back = () => frame.getByRole('button', { name: 'Zurück zu meiner Ansicht' });
  await alone.push(wish);
  await back().first().waitFor();
  answers.state = () => wish;
  await page.reload();
  await page.waitForSelector('html[data-ready]');
  frame = await until(() => page.frames()[1]);
  await heading('Schuhe');
  assert.equal(await back().count(), 0);
});

test('a refused layer is opened at a click on its tab, and one that got no answer by itself', async () => {
  const layerWindows = [{ key: 'embedded:a', ...SOCKS, active: true }];
  const unanswered = { ok: false, status: NO_ANSWER, error: 'Second Layer ist momentan nicht erreichbar.' };
  reply = () => ({ ok: false, status: 403, error: 'Nein.' });
  await alone.push(at(SOCKS, { layerWindows }));
  await failure();
  reply = opened;
  await alone.page.click('.layer-tab.active > button');
  await heading('Socken');

  reply = () => unanswered;
  await alone.push(at(SHOES));
  await failure();
  reply = opened;
  await heading('Schuhe');

  // The connection is gone, and the request with it: it is made anew with the next connection.
  const late = Promise.withResolvers<unknown>();
  reply = () => late.promise;
  const before = times('layer-request');
  await alone.push(at(SOCKS, { connected: false }));
  await until(() => times('layer-request') > before);
  reply = opened;
  await alone.push(at(SOCKS));
  await heading('Socken');
  // Nobody waits for the answer to the first request any more.
  late.resolve(opened(SHOES));
  await alone.push(at(SOCKS, { unreadTotal: 1 }));
  assert.equal(await frame.getByRole('heading', { name: 'Schuhe', exact: true }).count(), 0);
});

test('another reader gets the layer anew, and another account never closes the next one’s', async () => {
  const account = { id: 'mira', username: 'mira' } as AppState['account'];
  await alone.push(at(SHOES, { account }));
  await until(() => times('layer-request') > 1);
  const before = times('layer-request');
  await alone.push(at(SHOES, { account, anonymous: true }));
  await frame.getByText('Anonymer Lesemodus', { exact: false }).waitFor();
  await until(() => times('layer-request') === before + 1);
  await alone.push(at(SHOES, { account: { ...account, id: 'tomek' } as AppState['account'] }));
  await until(() => times('layer-request') === before + 2);
  await heading('Schuhe');
  assert.equal(times('close-layer'), 0);
});

test('what is refused is said in sight, also where one could write further down', async () => {
  const error = 'Der Webseiten-Chat ist pausiert, unsichtbar oder gerade nicht verbunden.';
  const answer = alone.answers['layer-surface'];
  alone.answers['layer-surface'] = (asked: { action: string }) =>
    asked.action === 'switch-surface' ? { ok: false, error } : answer?.(asked as never);
  await frame.evaluate(() => {
    const composer = document.createElement('div');
    composer.className = 'composer';
    composer.style.cssText = 'position: absolute; inset: 2000px 0 auto; height: 60px';
    document.body.append(composer);
  });
  await frame.getByRole('button', { name: 'Hier zum Webseiten-Chat' }).click();
  await until(async () => {
    const said = await frame.getByText(error).boundingBox();
    return said && said.y > 0 && said.y + said.height < 900;
  });
});

test('of a protected page only its site is named, and nobody is asked about it', async () => {
  const before = times('layer-request');
  await alone.push(at({ url: 'https://bank.example/konto/login?token=geheim', title: 'Mein Kontostand' }));
  await frame.getByText('Geschützter Bereich', { exact: false }).waitFor();
  assert.doesNotMatch(await frame.innerText('main'), /konto|geheim/i);
  assert.equal(times('layer-request'), before);
});

test('opened and closed again and again, a layer leaves nothing behind', async () => {
  const { page } = alone;
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Performance.enable');
  async function openAndClose(times: number): Promise<void> {
    for (let round = 0; round < times; round++) {
      await alone.push(at(SHOES));
      await page.frameLocator('.layer-frame').getByRole('heading', { name: 'Schuhe' }).waitFor();
      await alone.push(someState());
    }
  }
  async function listeners(): Promise<number> {
    await devTools.send('HeapProfiler.collectGarbage');
    const { metrics } = await devTools.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'JSEventListeners')?.value ?? Number.NaN;
  }
  await openAndClose(2);
  const before = await listeners();
  await openAndClose(8);
  // The last frame may still be on its way out.
  await until(async () => (await listeners()) < before + 8);
});
