import assert from 'node:assert/strict';
import { test } from 'node:test';
import { backupPolicy } from './window.ts';

const at = (time: string) => Date.parse(time);
const minute = (time: string) => {
  const [hour = 0, minute = 0] = time.split(':').map(Number);
  return hour * 60 + minute;
};

test('backups run within their window, by the clock in Berlin', () => {
  const cases = [
    // Whole days have neither beginning nor end.
    ['00:00', '23:59', '2026-07-01T21:59:30Z', true, undefined],
    ['22:00', '23:59', '2026-07-01T21:59:30Z', true, '2026-07-01T22:00Z'],
    ['22:00', '23:59', '2026-07-01T22:00Z', false, '2026-07-02T20:00Z'],
    ['01:00', '05:00', '2026-01-10T03:59:59Z', true, '2026-01-10T04:00Z'],
    ['01:00', '05:00', '2026-01-10T04:00Z', false, '2026-01-11T00:00Z'],
    // One night is an hour short, and one an hour longer.
    ['01:00', '05:00', '2026-03-29T00:30Z', true, '2026-03-29T03:00Z'],
    ['04:00', '05:00', '2026-03-28T12:00Z', false, '2026-03-29T02:00Z'],
    ['04:00', '05:00', '2026-10-24T12:00Z', false, '2026-10-25T03:00Z'],
  ] as const;
  for (const [start, end, now, eligible, then] of cases) {
    const hours = { systemBackupWindowStartMinute: minute(start), systemBackupWindowEndMinute: minute(end) };
    const policy = backupPolicy(hours, 1, at(now));
    const told = policy.windowEndAt ?? policy.nextAllowedAt;
    assert.deepEqual([policy.eligible, told], [eligible, then && at(then) / 1000], `${start}-${end} at ${now}`);
    // Whatever goes first holds them up in their hours, too.
    const reason = eligible ? 'WORK_PRIORITY_YIELD' : 'NIGHT_WINDOW_CLOSED';
    assert.equal(backupPolicy(hours, 1, at(now), true).pauseReason, reason);
  }
});
