import { locale, t } from '../texts.ts';

let format: Intl.NumberFormat | undefined;

/** A number as the reader's language writes it. */
export function count(value: number): string {
  format ??= new Intl.NumberFormat(locale(), { maximumFractionDigits: 1 });
  return format.format(value);
}

/** A bare number in a badge says nothing to who only hears it. */
export const unreadWords = (value: number): string => t('{count} ungelesen', { count: count(value) });
