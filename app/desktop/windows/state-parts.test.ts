import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import fc from 'fast-check';
import type { AppState } from '../../shared/app-state.ts';
import { joinParts } from './join-parts.ts';
import { news, type Parts, partsOf } from './state-parts.ts';

/** A document that hears of one snapshot after the other. */
function openDocument() {
  let had: Parts | undefined;
  let state: AppState | undefined;
  return (next: object): { state: AppState; size: number } => {
    const parts = partsOf(structuredClone(next));
    const text = news(had, parts);
    had = parts;
    if (text !== undefined) state = joinParts(state, JSON.parse(text));
    return { state: state as AppState, size: text?.length ?? 0 };
  };
}

const tab = (id: number, title = `Tab ${id}`) => ({ id, title, url: `https://shop.example/${id}` });
const group = (id: string, tabs: readonly object[]) => ({ id, name: id, count: tabs.length, tabs });
const tabs = Array.from({ length: 400 }, (_, id) => tab(id));

test('a document has the whole snapshot after every push, whatever came, went, moved or stood there twice', () => {
  const rows = fc.array(fc.record({ id: fc.nat(9), title: fc.constantFrom('a', 'b') }, { noNullPrototype: true }), {
    maxLength: 12,
  });
  const plain = { noNullPrototype: true };
  const group = fc.record({ id: fc.constantFrom('Brave', 'Edge', 'manual'), count: fc.nat(2), tabs: rows }, plain);
  const snapshot = fc.record(
    {
      error: fc.constantFrom('', 'Oh'),
      account: fc.constantFrom(null, { id: 'mira' }),
      rooms: rows,
      browsers: fc.uniqueArray(group, { selector: ({ id }) => id }),
    },
    plain,
  );
  fc.assert(
    fc.property(fc.array(snapshot, { maxLength: 6 }), (snapshots) => {
      const push = openDocument();
      for (const next of snapshots) assert.deepEqual(push(next).state, next);
    }),
  );
});

test('a new title travels alone, and whatever it doesn’t touch stays the very same', () => {
  const push = openDocument();
  const first = {
    error: '',
    config: { name: 'Mira' },
    rooms: tabs,
    browsers: [group('Brave', tabs), group('Edge', tabs)],
  };
  const before = push(first).state;
  const renamed = group('Brave', tabs.with(7, tab(7, 'Neu')));
  const { state, size } = push({ ...first, browsers: [renamed, group('Edge', tabs)] });
  assert.ok(size < 300, `${size} characters`);
  assert.equal(state.browsers[0]?.tabs[7]?.title, 'Neu');
  assert.deepEqual(
    [state.config === before.config, state.rooms === before.rooms, state.browsers[1] === before.browsers[1]],
    [true, true, true],
  );
  assert.equal(state.browsers[0]?.tabs[8], before.browsers[0]?.tabs[8]);
  // A tab that closes in front of all others takes none of them along.
  assert.ok(push({ ...first, rooms: tabs.slice(1), browsers: [renamed, group('Edge', tabs)] }).size < 100);
  assert.equal(push({ ...first, rooms: tabs.slice(1), browsers: [renamed, group('Edge', tabs)] }).size, 0);
});

test('what a document had before is let go: the app pushes for weeks', async () => {
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc');
  const push = (before: Parts | undefined, error: string) => {
    const next = partsOf({ error, rooms: [] });
    news(before, next);
    return next;
  };
  let had = push(undefined, '');
  const first = new WeakRef(had.get('error') as object);
  for (let round = 0; round < 3; round++) had = push(had, `${round}`);
  await new Promise(setImmediate);
  collect();
  assert.equal(first.deref(), undefined);
  assert.equal(had.size, 2);
});
