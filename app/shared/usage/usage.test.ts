import assert from 'node:assert/strict';
import { test } from 'node:test';
import { consentIn, groupsOf, tenureOf } from './usage.ts';

test('what was stored is read with care', () => {
  for (const [text, expected] of [
    [undefined, { enabled: true }],
    ['', { enabled: true }],
    ['{', { enabled: false }],
    ['[]', { enabled: false }],
    ['{"enabled":"yes"}', { enabled: false }],
    ['{"enabled":true,"age":"old","month":"2026-13"}', { enabled: true, age: 'unspecified' }],
    [
      '{"enabled":true,"month":"2026-05","reported":{"age":"2026-04","gender":"May"}}',
      { enabled: true, month: '2026-05', reported: { age: '2026-04' } },
    ],
  ] as const) {
    assert.deepEqual(consentIn(text), expected, text);
  }
});

test('members are new until their first anniversary, also where the month is too short for it', () => {
  const seconds = (text: string) => Date.parse(text) / 1000;
  for (const [created, now, expected] of [
    [seconds('2026-01-31T10:00:00Z'), '2026-02-28T09:59:59Z', 'new'],
    [seconds('2026-01-31T10:00:00Z'), '2026-02-28T10:00:00Z', 'month'],
    [seconds('2028-01-31T10:00:00Z'), '2028-02-28T10:00:00Z', 'new'],
    [seconds('2026-01-31T10:00:00Z'), '2027-01-31T10:00:00Z', 'year'],
    ['2026-01-31T10:00:00Z', '2028-01-31T10:00:00Z', 'year'],
    ['2026-01-31T10:00:00Z', '2028-01-31T10:00:01Z', 'longer'],
    [seconds('2026-01-31T10:00:00Z'), '2026-01-31T09:59:59Z', 'unspecified'],
    ['31.1.2026', '2027-01-01T00:00:00Z', 'unspecified'],
    [0, '2027-01-01T00:00:00Z', 'unspecified'],
  ] as const) {
    assert.equal(tenureOf(created, Date.parse(now)), expected, `${created} ${now}`);
  }
});

test('a stated group wins over the account’s own, also when it says nothing', () => {
  const account = { id: 'a', username: 'Mira', usageAgeGroup: '30-44', createdAt: 1 } as const;
  const now = Date.parse('2026-05-04T12:00:00Z');
  assert.deepEqual(groupsOf({ enabled: true }, account, now), {
    age: '30-44',
    gender: 'unspecified',
    tenure: 'longer',
  });
  const stated = { enabled: true, age: 'unspecified', gender: 'diverse' };
  assert.deepEqual(groupsOf(stated, account, now), { age: 'unspecified', gender: 'diverse', tenure: 'longer' });
  assert.deepEqual(groupsOf({ enabled: true }, null, now).tenure, 'unspecified');
});
