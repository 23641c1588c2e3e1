import assert from 'node:assert/strict';
import { test } from 'node:test';
import { close, follow, key, list, open, openVerified, restore } from './layer-tabs.ts';
import { defaultWorkspace, type LayerTarget, type WorkspaceRecord } from './workspace.ts';

const page = (name: string, more: Partial<LayerTarget> = {}): LayerTarget => ({
  type: 'page',
  page: { url: `https://shop.example/${name}`, title: name },
  ...more,
});
const followed = (name: string) => page(name, { automaticFollow: true });
const record = (active: LayerTarget | null, ...layerTabs: LayerTarget[]): WorkspaceRecord => ({
  ...defaultWorkspace(),
  layerTarget: active,
  layerTabs,
});
/** The tabs as somebody would tell them: the active one in brackets, one that follows the browser with a tilde. */
const told = (workspace: WorkspaceRecord) => {
  const following = restore(workspace).map((tab) => tab.automaticFollow === true);
  return list(workspace)
    .map(({ title, active }, place) => `${following[place] ? '~' : ''}${active ? `[${title}]` : title}`)
    .join(' ');
};

const [a, b, c, d] = [page('a'), page('b'), page('c'), page('d')];

test('what was stored is put in order: one tab for each layer, and one that follows', () => {
  const { layerTabs: _, ...older } = record(a);
  const lost = page('?token=geheim');
  for (const [workspace, expected] of [
    [older, '[a]'],
    [record(b, a, b, page('a', { title: 'again' })), 'a [b]'],
    [record(a, a, followed('b'), followed('c')), '[a] ~b'],
    [record(followed('c'), a, followed('b')), 'a ~[c]'],
    [record(lost, a, lost), 'a'],
    [record({ type: 'profile', id: 'f'.repeat(64) }, a, b), '[a] b'],
  ] as const) {
    assert.equal(told(structuredClone(workspace)), expected);
  }
});

test('tabs open, move on and close in place', () => {
  for (const [act, expected] of [
    [(given: WorkspaceRecord) => open(given, d), 'a b c [d]'],
    [(given: WorkspaceRecord) => open(given, a), '[a] b c'],
    [(given: WorkspaceRecord) => close(given), 'a [c]'],
    [(given: WorkspaceRecord) => close(given, key(a)), '[b] c'],
    [(given: WorkspaceRecord) => close(given, key(d)), 'a [b] c'],
    [(given: WorkspaceRecord) => follow(given, d), 'a b c ~[d]'],
    [(given: WorkspaceRecord) => follow(given, c), 'a b [c]'],
    [(given: WorkspaceRecord) => openVerified(given, b, d), 'a [d] c'],
    [(given: WorkspaceRecord) => openVerified(given, b, c), 'a [c]'],
    [(given: WorkspaceRecord) => openVerified(given, d, page('e')), 'a b c [e]'],
  ] as const) {
    const workspace = structuredClone(record(b, a, b, c));
    act(workspace);
    assert.equal(told(workspace), expected, String(act));
  }
  const last = record(c, a, c);
  close(last);
  assert.equal(told(last), '[a]');
  const moving = record(followed('b'), a, followed('b'));
  follow(moving, c);
  assert.equal(told(moving), 'a ~[c]');
  open(moving, c);
  assert.equal(told(moving), 'a [c]', 'the user wants it to stay');
});
