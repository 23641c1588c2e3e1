import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import { clock, dayOf, fullTime, lately, when } from './time.ts';

const at = (text: string) => new Date(text).getTime();
const { TZ } = process.env;
afterEach(() => {
  if (TZ === undefined) delete process.env.TZ;
  else process.env.TZ = TZ;
});

test('a time says its day as people do', () => {
  process.env.TZ = 'Europe/Berlin';
  const now = at('2026-03-30T09:00');
  for (const [then, short, day, shortest] of [
    ['2026-03-30T00:00', '00:00', 'Heute', '00:00'],
    // The night in which the clocks go forward is an hour short.
    ['2026-03-29T23:59', 'Gestern, 23:59', 'Gestern', 'Gestern'],
    ['2026-03-29T00:00', 'Gestern, 00:00', 'Gestern', 'Gestern'],
    ['2026-03-28T23:59', '28.03.2026, 23:59', 'Samstag, 28. März', '28.03.'],
    ['2025-12-31T12:00', '31.12.2025, 12:00', 'Mittwoch, 31. Dezember 2025', '31.12.2025'],
    // A clock that is ahead of ours.
    ['2026-03-31T00:10', '31.03.2026, 00:10', 'Dienstag, 31. März', '31.03.'],
  ] as const) {
    assert.deepEqual(
      [when, dayOf, lately].map((say) => say(at(then), now)),
      [short, day, shortest],
    );
  }
  assert.equal(fullTime(now), 'Montag, 30. März 2026, 09:00');
});

test('somebody who travels reads the time of the place where they are', () => {
  const told = ['Europe/Berlin', 'America/New_York'].map((zone) => {
    process.env.TZ = zone;
    return clock(Date.UTC(2026, 2, 30, 12));
  });
  assert.deepEqual(told, ['14:00', '08:00']);
});
