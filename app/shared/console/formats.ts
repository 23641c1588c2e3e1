// How the console writes figures and times. German, like all of it.

/** Numbers above this are milliseconds. */
const MILLISECONDS = 1e12;

/** Seconds since 1970, from whatever names a time; null where nothing does. */
export function secondsOf(value: unknown): number | null {
  if (typeof value === 'string' && /^\d+(\.\d+)?$/.test(value)) return secondsOf(Number(value));
  if (typeof value === 'string' && value) {
    const parsed = Date.parse(value);
    return Number.isNaN(parsed) ? null : parsed / 1000;
  }
  if (typeof value !== 'number' || !Number.isFinite(value)) return null;
  return value > MILLISECONDS ? value / 1000 : value;
}

export const NONE = '—';

/** "22.8.2026, 14:07:30", from seconds or the text of a date. */
export function date(value: unknown): string {
  const seconds = secondsOf(value);
  return seconds ? new Date(seconds * 1000).toLocaleString('de-DE') : NONE;
}

export const number = (value: unknown): string =>
  typeof value === 'number' && Number.isFinite(value) ? value.toLocaleString('de-DE') : NONE;

export const money = (cents: number, currency = 'EUR'): string =>
  (cents / 100).toLocaleString('de-DE', { style: 'currency', currency });

const KIB = 1024;
const MIB = KIB * 1024;
const GIB = MIB * 1024;

export function bytes(value: unknown): string {
  if (typeof value !== 'number' || !Number.isFinite(value)) return NONE;
  if (value >= GIB) return `${(value / GIB).toFixed(2)} GiB`;
  if (value >= MIB) return `${(value / MIB).toFixed(2)} MiB`;
  return value >= KIB ? `${(value / KIB).toFixed(1)} KiB` : `${value} B`;
}

/** What was found out longer ago says nothing about now. A little of the future is a clock that goes wrong. */
export const FRESH_FOR = 180;
const AHEAD = 10;

export const isFresh = (at: number | null, now: number, within: number = FRESH_FOR): at is number =>
  at !== null && now - at <= within && now - at >= -AHEAD;
