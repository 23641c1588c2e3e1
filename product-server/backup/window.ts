// When backups may run: owners set it by the clock in Berlin, where days have 23 to 25 hours.
import type { BackupWindowPolicy, PauseReason } from '../../app/shared/console/backup-window.ts';
import type { Operating } from '../operating.ts';
import { seconds } from '../seconds.ts';

const MINUTE = 60_000;
const DAY = 1440;
const clockInBerlin = new Intl.DateTimeFormat('de-DE', {
  timeZone: 'Europe/Berlin',
  hour: 'numeric',
  minute: 'numeric',
  hourCycle: 'h23',
});

function minuteOfDay(at: number): number {
  const [hour = 0, minute = 0] = (clockInBerlin.format(at).match(/\d+/g) ?? []).map(Number);
  return hour * 60 + minute;
}

/** When the clock next shows this minute. In spring it passes over some. */
function next(minute: number, from: number): number {
  const start = Math.floor(from / MINUTE) * MINUTE;
  const at = start + ((minute - minuteOfDay(start) + DAY) % DAY || DAY) * MINUTE;
  for (const shift of [0, -60, 60]) {
    if (minuteOfDay(at + shift * MINUTE) === minute) return at + shift * MINUTE;
  }
  return at;
}

type Hours = Pick<Operating, 'systemBackupWindowStartMinute' | 'systemBackupWindowEndMinute'>;

/**
 * A window that ends with the day's last minute lasts until midnight: from 00:00 to 23:59 is always. `yields` while
 * something goes first.
 */
export function backupPolicy(hours: Hours, revision: number, now: number, yields = false): BackupWindowPolicy {
  const { systemBackupWindowStartMinute: startMinute, systemBackupWindowEndMinute: endMinute } = hours;
  const end = endMinute === DAY - 1 ? DAY : endMinute;
  const minute = minuteOfDay(now);
  const isOpen = startMinute <= minute && minute < end;
  const pauseReason: PauseReason | undefined = !isOpen
    ? 'NIGHT_WINDOW_CLOSED'
    : yields
      ? 'WORK_PRIORITY_YIELD'
      : undefined;
  return {
    schema: 1,
    timeZone: 'Europe/Berlin',
    startMinute,
    endMinute,
    eligible: pauseReason === undefined,
    ...(pauseReason && { pauseReason }),
    revision,
    serverAt: seconds(now),
    ...(!isOpen && { nextAllowedAt: seconds(next(startMinute, now)) }),
    ...(isOpen && end - startMinute < DAY && { windowEndAt: seconds(next(end % DAY, now)) }),
  };
}
