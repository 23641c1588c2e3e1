import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ageGroup } from './age.ts';

test('an age changes on the birthday, and only real days are birthdays', () => {
  // Anyone born on 29 February is a year older only in March.
  const last = Date.parse('2026-02-28T23:59:59Z');
  assert.deepEqual([ageGroup('2008-02-29', last), ageGroup('2008-02-29', last + 1000)], ['under18', '18-29']);
  const now = Date.parse('2026-05-04T12:00:00Z');
  for (const [birthDate, expected] of [
    ['2008-05-05', 'under18'],
    ['2008-05-04', '18-29'],
    ['1996-05-04', '30-44'],
    ['1966-05-05', '45-59'],
    ['1900-01-01', '60plus'],
    ['1899-12-31', 'unspecified'],
    ['2026-05-05', 'unspecified'],
    ['2001-02-29', 'unspecified'],
    ['2000-13-01', 'unspecified'],
    ['', 'unspecified'],
  ] as const) {
    assert.equal(ageGroup(birthDate, now), expected, birthDate);
  }
});
