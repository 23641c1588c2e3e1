import assert from 'node:assert/strict';
import { test } from 'node:test';
import { pagePaneSlots, place, remove, type Slots, slots, sync } from './dock-layout.ts';
import type { WorkspaceRecord } from './workspace.ts';

const record = (fields: object) => ({ split: false, ...fields }) as WorkspaceRecord;
const docked = (...dock: Slots) => record({ slots: dock });

test('records from before the dock had positions find their panes again', () => {
  const older: [object, Slots][] = [
    [{ primary: 'messages', privateMode: 'split', conversation: 'c' }, ['inbox', null]],
    [{ primary: 'layer', privateMode: 'split', globalOpen: true }, ['layer', 'inbox']],
    [{ primary: 'layer', privateMode: 'only' }, ['inbox', null]],
    [{ primary: 'none', privateMode: 'hidden' }, [null, null]],
    [{ slots: ['layer', 'layer'] }, ['layer', null]],
    [{ slots: ['messages', 'inbox'] }, [null, 'inbox']],
  ];
  for (const [fields, expected] of older) assert.deepEqual(slots(record(fields)), expected, JSON.stringify(fields));
});

test('panes are placed, exchanged and removed', () => {
  const cases: [string, WorkspaceRecord, (workspace: WorkspaceRecord) => unknown, object][] = [
    [
      'an automatic placement never moves a pane',
      docked(null, 'websites'),
      (w) => place(w, 'websites'),
      { slots: [null, 'websites'], split: false, primary: 'websites', privateMode: 'hidden' },
    ],
    [
      'into a full dock it takes the right side',
      docked('layer', 'websites'),
      (w) => place(w, 'inbox'),
      { slots: ['layer', 'inbox'], split: true, primary: 'layer', privateMode: 'split' },
    ],
    [
      'a change of sides is an exchange',
      docked('layer', 'websites'),
      (w) => place(w, 'websites', 'left'),
      { slots: ['websites', 'layer'], split: true, primary: 'websites', privateMode: 'hidden' },
    ],
    [
      'the whole middle ends the division',
      record({ slots: ['inbox', 'layer'], split: true }),
      (w) => place(w, 'layer', 'full'),
      { slots: ['layer', null], split: false, primary: 'layer', privateMode: 'hidden' },
    ],
    [
      'the pane that stays keeps its half',
      docked('layer', 'websites'),
      (w) => remove(w, 'layer'),
      { slots: [null, 'websites'], split: true, primary: 'websites', privateMode: 'hidden' },
    ],
    [
      'an empty dock',
      docked('inbox', null),
      (w) => remove(w, 'inbox'),
      { slots: [null, null], split: false, primary: 'none', privateMode: 'hidden' },
    ],
  ];
  for (const [name, workspace, act, expected] of cases) {
    act(workspace);
    sync(workspace);
    assert.deepEqual(workspace, expected, name);
  }
});

test('a page finds room for its panes, or says that there is none', () => {
  const both = { layer: true, chat: true };
  assert.deepEqual(pagePaneSlots(docked(null, null), both), ['layer', 'websites']);
  assert.deepEqual(pagePaneSlots(docked('website', null), both), ['websites', 'layer']);
  const full = docked('inbox', 'layer');
  assert.deepEqual(pagePaneSlots(full, { chat: true, fromSidebar: true }), ['websites', 'layer']);
  assert.deepEqual(pagePaneSlots(full, { chat: true, givesWay: 'layer' }), ['inbox', 'websites']);
  assert.throws(() => pagePaneSlots(full, { chat: true }), /Beide Ansichtsbereiche sind belegt/);
  assert.deepEqual(full.slots, ['inbox', 'layer'], 'planning changes nothing');
});
