import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createArrival } from './arrival.ts';

test('lists come into sight together; one that fails or is slow holds up no other', (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const none = new AbortController().signal;
  const [waits, there, empty, lost] = [
    { filled: undefined },
    { filled: true },
    { filled: false },
    { filled: undefined, failed: true },
  ];
  let drawn = 0;
  for (const [lists, isOver] of [
    [[there, waits], false],
    [[there, empty, lost], true],
  ] as const) {
    assert.equal(
      createArrival(
        () => lists,
        () => drawn++,
        none,
      ).isOver(),
      isOver,
    );
  }
  t.mock.timers.tick(999);
  assert.equal(drawn, 0);
  t.mock.timers.tick(1);
  assert.equal(drawn, 1, 'only where one still waits');
});
