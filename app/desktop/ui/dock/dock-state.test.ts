import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AppState } from '../../../shared/app-state.ts';
import { splitBounds } from './chat-split.ts';
import { createDockState } from './dock-state.ts';

const state = (workspace: object, rest: object = {}) =>
  ({
    profileKey: 'mira',
    account: null,
    chatDisabled: false,
    globalChat: { open: true },
    workspace: { slots: ['layer', 'websites'], detached: {}, layerTarget: {}, ...workspace },
    ...rest,
  }) as unknown as AppState;

test('only what is there and not elsewhere stands in the dock', () => {
  for (const [change, rest, shown, split] of [
    [{}, {}, ['layer', 'websites'], true],
    [{ layerTarget: null }, {}, [null, 'websites'], true],
    [{ websitesClosed: true }, {}, ['layer', null], false],
    [{ websitesClosed: true, split: true }, {}, ['layer', null], true],
    [{ detached: { websites: true } }, {}, ['layer', null], false],
    [{ slots: ['inbox', null] }, { chatDisabled: true }, [null, null], false],
    [{ slots: undefined, primary: 'layer', privateMode: 'split' }, {}, ['layer', 'inbox'], true],
  ] as const) {
    const dock = createDockState('main');
    const snapshot = state(change, rest);
    dock.update(snapshot);
    const view = dock.view(snapshot);
    assert.deepEqual([view.shown, view.split], [shown, split], JSON.stringify(change));
  }
  const own = createDockState('inbox');
  own.update(state({ split: true }));
  assert.deepEqual(own.view(state({ split: true })).shown, ['inbox', null]);
  assert.equal(own.minimize('inbox'), false);
});

test('a minimised pane keeps its place until it is gone, or somebody else signs in', () => {
  const dock = createDockState('main');
  dock.update(state({}));
  assert.ok(dock.minimize('layer') && dock.minimize('websites') && !dock.minimize('inbox'));
  assert.deepEqual(dock.view(state({})).shown, [null, null]);
  assert.deepEqual(dock.view(state({})).slots, ['layer', 'websites']);
  dock.update(state({ layerTarget: null }));
  assert.deepEqual([dock.isMinimized('layer'), dock.isMinimized('websites')], [false, true]);
  dock.update(state({}, { profileKey: 'jonas' }));
  assert.equal(dock.isMinimized('websites'), false);

  const nothingOpen = state({ slots: ['layer', 'inbox'] }, { globalChat: { open: false } });
  dock.update(nothingOpen);
  dock.minimize('inbox');
  dock.update({ ...nothingOpen });
  assert.ok(dock.isMinimized('inbox'));
});

test('with room for one pane, people come first, and the other one is a press away', () => {
  const dock = createDockState('main', () => true);
  dock.update(state({}));
  assert.deepEqual(dock.view(state({})), {
    slots: ['layer', 'websites'],
    shown: ['websites', null],
    split: false,
    behind: 'layer',
    givesWay: 'websites',
  });
  assert.ok(dock.isMinimized('layer') && dock.restore('layer') && !dock.isMinimized('layer'));
  assert.deepEqual(dock.view(state({})).shown, ['layer', null]);
  dock.minimize('layer');
  assert.deepEqual([dock.view(state({})).shown, dock.view(state({})).behind], [['websites', null], undefined]);
});

test('a page that loads anew for another language shows what stood in front, unless somebody else reads there now', () => {
  const kept = new Map<string, string>();
  const storage = { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) };
  const open = (whose = {}) => {
    const dock = createDockState('main', () => true, storage);
    dock.update(state({}, whose));
    return dock;
  };
  open().restore('layer');
  assert.deepEqual(open().view(state({})).shown, ['layer', null]);
  open().minimize('layer');
  assert.ok(open().isMinimized('layer'));
  assert.deepEqual(open({ profileKey: 'jonas' }).view(state({})).shown, ['websites', null]);
});

test('with room for one pane, what somebody opens comes in front, and what opens by itself doesn’t', () => {
  for (const [mainView, front] of [
    ['messages', 'inbox'],
    ['websites', 'layer'],
  ] as const) {
    const dock = createDockState('main', () => true);
    dock.update(state({ slots: ['layer', null] }));
    const community = state({ slots: ['layer', 'inbox'] }, { mainView });
    dock.update(community);
    assert.equal(dock.view(community).shown[0], front);
  }
});

test('with room for one pane, a conversation gives way only to what somebody asks for, also after a restart', () => {
  const talk = (...slots: readonly (string | null)[]) =>
    state({ slots, conversation: 'jonas' }, { account: { id: 'mira' }, mainView: 'websites' });
  for (const [before, after] of [
    [talk('inbox', null), talk('inbox', 'layer')],
    [talk(null, 'inbox'), talk('layer', 'inbox')],
    [talk('layer', 'inbox'), talk('layer', 'inbox')],
    [talk('websites', 'inbox'), talk('websites', 'inbox')],
  ] as const) {
    const dock = createDockState('main', () => true);
    for (const snapshot of [before, after]) {
      dock.update(snapshot);
      assert.equal(dock.view(snapshot).shown[0], 'inbox', JSON.stringify(snapshot.workspace.slots));
    }
  }
  // Mira has read the board, and closed it: the next one doesn't come over her conversation, unless she asks for it.
  const dock = createDockState('main', () => true);
  dock.update(talk('layer', 'inbox'));
  dock.restore('layer');
  dock.update(talk(null, 'inbox'));
  const beside = talk('layer', 'inbox');
  dock.update(beside);
  assert.equal(dock.view(beside).shown[0], 'inbox');
  dock.update(talk(null, 'inbox'));
  dock.restore('layer');
  dock.update(beside);
  assert.equal(dock.view(beside).shown[0], 'layer');
  // She has turned to the page's chat: there she stays when the next page takes the conversation's place.
  dock.update(talk('inbox', 'websites'));
  dock.restore('websites');
  const next = talk('layer', 'websites');
  dock.update(next);
  assert.equal(dock.view(next).shown[0], 'websites');
});

test('both panes keep a usable width', () => {
  assert.deepEqual(splitBounds(1010, false), { least: 0.26, most: 0.74 });
  assert.deepEqual(splitBounds(500, false), { least: 0.5, most: 0.5 });
  assert.deepEqual(splitBounds(4000, false), { least: 0.1, most: 0.9 });
});
