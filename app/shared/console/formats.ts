// How the console writes figures and times: in German, like all of it.

import { BYTES, inUnits, timeText } from '../formats.ts';

export { money } from '../formats.ts';

/** Numbers above this are milliseconds. */
const MILLISECONDS = 1e12;

/** Seconds since 1970, from whatever names a time; null where nothing does. */
export function secondsOf(value: unknown): number | null {
  if (typeof value === 'string' && /^\d+(\.\d+)?$/.test(value)) return secondsOf(Number(value));
  if (typeof value === 'string' && value) {
    const parsed = Date.parse(value);
    return Number.isNaN(parsed) ? null : parsed / 1000;
  }
  if (!isNumber(value)) return null;
  return value > MILLISECONDS ? value / 1000 : value;
}

export const NONE = '—';

function timeIn(form: 'mediumClock' | 'exact', value: unknown): string {
  const seconds = secondsOf(value);
  return seconds ? timeText(seconds * 1000, form) : NONE;
}

/** "22.08.2026, 14:07", from seconds or the text of a date: for what people did. */
export const toTheMinute = (value: unknown): string => timeIn('mediumClock', value);

/** "22.08.2026, 14:07:30": for what machines did or measured. */
export const toTheSecond = (value: unknown): string => timeIn('exact', value);

/** One formatter for all: each `toLocaleString` makes one of its own, and a page has hundreds of numbers. */
const german = new Intl.NumberFormat('de-DE');

export const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

export const number = (value: unknown): string => (isNumber(value) ? german.format(value) : NONE);

/** "1 Datei", "3 Dateien". */
export const counted = (count: number, one: string, many: string): string =>
  `${number(count)} ${count === 1 ? one : many}`;

export const oneDigit = new Intl.NumberFormat('de-DE', { maximumFractionDigits: 1 });

export const percent = (value: number): string => `${oneDigit.format(value)} %`;

export function bytes(value: unknown): string {
  if (!isNumber(value)) return NONE;
  if (value >= BYTES.GiB) return `${inUnits(value, 'GiB', 2)} GiB`;
  if (value >= BYTES.MiB) return `${inUnits(value, 'MiB', 2)} MiB`;
  return value >= BYTES.KiB ? `${inUnits(value, 'KiB', 1)} KiB` : `${value} B`;
}

/**
 * What was found out more seconds ago says nothing about now. A time that is a little ahead comes from a clock that
 * goes wrong.
 */
export const FRESH_FOR = 180;
const AHEAD = 10;

export const isFresh = (at: number | null, now: number, within: number = FRESH_FOR): at is number =>
  at !== null && now - at <= within && now - at >= -AHEAD;
