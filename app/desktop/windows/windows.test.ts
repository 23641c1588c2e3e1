import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createContext, runInContext } from 'node:vm';
import { createRecordingShell, type RecordingShell } from '../../../platform/shell/recording.ts';
import type { WindowState } from '../../../platform/shell/shell.ts';
import type { Timers } from '../../../platform/time/timers.ts';
import { settled } from '../../../tests/waiting.ts';
import { UserError } from '../../shared/user-error.ts';
import type { SavedBounds } from '../../shared/workspace/workspace.ts';
import { type AppWindowsParts, createAppWindows } from './app-windows.ts';
import { type CallHandler, createCalls, openGate, reportingBugs } from './gate.ts';
import { rememberBounds } from './on-new-bounds.ts';
import { pageBridge } from './page-bridge.ts';
import { createPush } from './push.ts';
import { createSaveDrafts } from './save-drafts.ts';

test('a request passes only from a known window’s own page, and only if that window may make it', async () => {
  const shell = createRecordingShell();
  const [main, stranger] = [await shell.open({ path: '/' }), await shell.open({ path: '/' })];
  const calls: unknown[] = [];
  const call: CallHandler = (...given) => calls.push(given);
  openGate(
    shell,
    ({ window }) => (window === main ? { key: 'main', may: (name) => name !== 'dock-layer' } : undefined),
    call,
  );

  await shell.call(main, 'chat-scope', 'site');
  await assert.rejects(shell.call(main, 'dock-layer'), /Untrusted caller/);
  await assert.rejects(shell.call(main, 'chat-scope', 'site', { mainFrame: false }), /Untrusted caller/);
  await assert.rejects(shell.call(stranger, 'chat-scope', 'site'), /Untrusted caller/);
  await assert.rejects(shell.call(main, 'format-disk'), /Unknown action/);
  assert.deepEqual(calls, [['chat-scope', 'site', 'main']]);
});

test('a bug in what a page asks for is reported, and a refusal isn’t; the page hears of both', async () => {
  const shell = createRecordingShell();
  const main = await shell.open({ path: '/' });
  const reported: unknown[] = [];
  const failures = [new TypeError('rooms is undefined'), new UserError('Bitte zuerst anmelden.')];
  const call = reportingBugs(
    async (name: string) => {
      throw name === 'state' ? failures[0] : failures[1];
    },
    (error) => reported.push(error),
  );
  openGate(shell, () => ({ key: 'main', may: () => true }), call);
  await assert.rejects(shell.call(main, 'state'), /rooms is undefined/);
  await assert.rejects(shell.call(main, 'chat-scope'), /Bitte zuerst anmelden/);
  assert.deepEqual(reported, [failures[0]]);
});

test('each kind of page can ask for as much as it needs, and the embedded Second Layer only its host', async () => {
  const offered = async (path: string, around = {}) => {
    const asked: string[] = [];
    const shell = {
      invoke: async (name: string) => asked.push(name),
      on: () => () => {},
      mediaOrigin: 'https://media',
    };
    const page = createContext({ shell, location: { pathname: `/desktop/ui/${path}.html` }, ...around });
    runInContext(pageBridge, page);
    const { Tivora } = page as { Tivora?: { call(name: string): Promise<unknown>; onSound?: unknown } };
    if (!Tivora) return undefined;
    await Promise.allSettled(['layer-request', 'sign-out', 'upload-voice', 'confirm-first-post'].map(Tivora.call));
    return [...asked, ...(Tivora.onSound ? ['hears sounds'] : [])].join();
  };
  assert.equal(await offered('index'), 'layer-request,sign-out,upload-voice,hears sounds');
  assert.equal(await offered('layer-window'), 'layer-request');
  assert.equal(await offered('layer-embed', { top: 'the main window' }), undefined);
});

test('all changes of one turn reach the windows as one snapshot, and none after the end began', async () => {
  let pushes = 0;
  let quitting = false;
  const push = createPush(
    () => quitting,
    () => pushes++,
  );
  push();
  push();
  await settled();
  push();
  quitting = true;
  await settled();
  push();
  await settled();
  assert.equal(pushes, 1);
});

async function openWindows(change: Partial<AppWindowsParts> = {}) {
  const shells: RecordingShell[] = [];
  const events: string[] = [];
  const note = (what: string) => () => void events.push(what);
  const saved: { bounds?: SavedBounds } = {};
  const appWindows = createAppWindows({
    async startShell() {
      const shell = createRecordingShell();
      shells.push(shell);
      return shell;
    },
    isQuitting: () => false,
    sessionEnds: () => false,
    prepare: () => {},
    mainPath: () => '/desktop/ui/index.html',
    savedBounds: () => saved.bounds,
    saveBounds: (bounds) => (saved.bounds = bounds),
    hasTray: () => false,
    closed: () => {},
    quit: note('quit'),
    push: () => {},
    opened: () => {},
    lost: () => {},
    pageGone: note('no page'),
    pageChanged: () => {},
    isReady: () => true,
    failed: note('failed'),
    focused: () => {},
    ...change,
  });
  await appWindows.open();
  const window = () => shells.at(-1)?.windows.at(-1) ?? assert.fail('no window');
  return { appWindows, shells, events, saved, window };
}

test('a browser that dies is replaced, with its window as it was; during the start it has failed', async () => {
  const { appWindows, shells, events, saved, window } = await openWindows();
  assert.equal(window().visible, false);
  await appWindows.show();
  const state: WindowState = 'normal';
  window().bounds = { normal: { x: 50, y: 60, width: 900, height: 650 }, state };
  window().fire('moved');
  const before = events.length;
  shells[0]?.crash();
  assert.deepEqual(events.slice(before), ['no page'], 'links wait at once, for nobody is there to take them');
  await settled();
  await settled();
  assert.equal(shells.length, 2);
  assert.equal(window().visible, true);
  assert.deepEqual(window().bounds.normal, { x: 50, y: 60, width: 900, height: 650 });
  assert.deepEqual(saved.bounds, { x: 50, y: 60, width: 900, height: 650, maximized: false });
  assert.ok(!events.includes('failed'));

  const early = await openWindows({ isReady: () => false });
  early.shells[0]?.crash();
  await settled();
  assert.deepEqual([early.shells.length, early.events.at(-1)], [1, 'failed']);

  const last = await openWindows({ sessionEnds: () => true });
  last.shells[0]?.crash();
  await settled();
  assert.deepEqual([last.shells.length, last.events.at(-1)], [1, 'quit'], 'where all programs end, it does, too');
});

test('a window comes back into sight when its screen was unplugged while it was hidden', async () => {
  const { appWindows, window } = await openWindows({ hasTray: () => true });
  for (const [x, state] of [
    [2500, 'normal'],
    [2500, 'maximised'],
    [900, 'normal'],
  ] as const) {
    window().bounds = { normal: { x, y: 60, width: 900, height: 650 }, state };
    await window().hide();
    await appWindows.show();
    assert.deepEqual(window().bounds, { normal: { x: Math.min(x, 1020), y: 60, width: 900, height: 650 }, state });
  }
});

test('a browser that dies while a window hides takes nobody along', async () => {
  const { window } = await openWindows({ hasTray: () => true });
  window().hide = () => Promise.reject(new Error('The browser is gone'));
  window().mayClose();
  // A failure that nobody hears of would end the process, and with it this test.
  await settled();
});

test('closing the window ends the app, unless a tray keeps it within reach', async () => {
  const without = await openWindows();
  assert.equal(without.window().mayClose(), false);
  assert.ok(without.events.includes('quit'));

  const { appWindows, events, window } = await openWindows({ hasTray: () => true });
  await appWindows.show();
  assert.equal(window().mayClose(), false);
  await settled();
  assert.deepEqual([window().visible, events.includes('quit')], [false, false]);

  // While its page loads anew, a window closes without a question.
  without.events.length = 0;
  without.window().fire('closed');
  assert.ok(without.events.includes('quit'));
  window().fire('closed');
  await settled();
  await appWindows.show();
  assert.deepEqual([window().closed, window().visible, events.includes('quit')], [false, true, false]);

  const broken = await openWindows();
  broken.window().fire('crashed');
  broken.window().fire('closed');
  assert.deepEqual(broken.events.slice(-1), ['failed'], 'the way out stays');
});

test('all windows are asked for what was typed in them; one that hangs is waited for two seconds', async () => {
  const shell = createRecordingShell();
  const windows = new Map([
    ['main', await shell.open({ path: '/' })],
    ['inbox', await shell.open({ path: '/' })],
  ]);
  let giveUp = () => {};
  const clock: Timers = {
    after(milliseconds, run) {
      assert.equal(milliseconds, 2000);
      giveUp = run;
      return () => {};
    },
    every: () => () => {},
  };
  const save = createSaveDrafts(() => windows, clock);
  const call = createCalls(save.requests as never);
  let saved = 0;
  const begin = () => void save().then(() => saved++);
  const answer = async (round: number, from: string) => {
    call('drafts-saved', round, from);
    await settled();
    return saved;
  };
  begin();
  assert.deepEqual(
    shell.windows.map(({ sent }) => sent),
    Array(2).fill([{ channel: 'save-drafts', payload: 1 }]),
  );
  assert.deepEqual([await answer(1, 'main'), await answer(1, 'inbox')], [0, 1]);
  begin();
  await answer(2, 'main');
  giveUp();
  await settled();
  begin();
  await answer(3, 'main');
  assert.equal(await answer(2, 'inbox'), 2, 'that was for the round before');
  assert.equal(await answer(3, 'inbox'), 3);
});

test('before a restart nothing more can be typed, and what was saved just before is saved again', async () => {
  const shell = createRecordingShell();
  const windows = new Map([['main', await shell.open({ path: '/' })]]);
  const timeouts: number[] = [];
  const after = (milliseconds: number) => {
    timeouts.push(milliseconds);
    return () => {};
  };
  const save = createSaveDrafts(() => windows, { after, every: after });
  const call = createCalls(save.requests as never);
  void save();
  const prepared = save.beforeRestart();
  for (const round of [1, 2]) {
    await settled();
    call('drafts-saved', round, 'main');
  }
  const goOn = await prepared;
  goOn?.();
  assert.deepEqual(
    shell.windows[0]?.sent.map(({ channel, payload }) => `${channel} ${payload}`),
    ['save-drafts 1', 'hold-input true', 'save-drafts 2', 'hold-input false'],
  );
  assert.deepEqual(timeouts, [2000, 8000]);

  // On a full disk nothing restarts, and whoever wrote the draft goes on.
  const refused = save.beforeRestart();
  await settled();
  call('drafts-saved', { unsaved: 3 }, 'main');
  assert.equal(await refused, undefined);
  assert.deepEqual(shell.windows[0]?.sent.at(-1), { channel: 'hold-input', payload: false });
});

test('of all Second Layers’ windows, the places of those that moved last are kept', () => {
  const all: Record<string, SavedBounds> = {};
  const place = { x: 0, y: 0, width: 640, height: 480 };
  const layer = (number: number) => number.toString(16).padStart(64, '0');
  rememberBounds(all, 'inbox', place);
  for (let each = 0; each < 150; each++) {
    rememberBounds(all, layer(each), place);
    rememberBounds(all, layer(0), place);
  }
  const kept = Object.keys(all);
  assert.deepEqual([kept.length, kept[0], kept[1], kept.at(-1)], [101, 'inbox', layer(51), layer(0)]);
});
