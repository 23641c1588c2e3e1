// Days and times as the server tells them to people in Germany, wherever it stands itself.
import { monthsAfter } from '../app/shared/months-after.ts';

export const inBerlin = (options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat =>
  new Intl.DateTimeFormat('de-DE', { timeZone: 'Europe/Berlin', ...options });

const hourOfDay = inBerlin({ hour: 'numeric', hourCycle: 'h23' });
export const hourInBerlin = (time: number): number => Number.parseInt(hourOfDay.format(time), 10);

const HOUR = 3_600_000;
/** By how much Berlin's clock is ahead of Greenwich's. */
const aheadAt = (time: number) => ((hourInBerlin(time) - new Date(time).getUTCHours() + 24) % 24) * HOUR;

/**
 * When so many months are over in Berlin: with the last second of a day. Half past midnight there, Greenwich may still be
 * in a shorter month.
 */
export function endOfMonths(began: number, months: number): number {
  const day = new Date(monthsAfter(began + aheadAt(began), months)).setUTCHours(23, 59, 59, 0);
  return day - aheadAt(day - HOUR);
}
