import type { PlainText, Text } from '../../shared/texts/sources.ts';
import { locale, t, tAny } from '../texts.ts';

let format: Intl.NumberFormat | undefined;

/** A number as the reader's language writes it. */
export function count(value: number): string {
  format ??= new Intl.NumberFormat(locale(), { maximumFractionDigits: 1 });
  return format.format(value);
}

/** French counts nothing as it counts one: "0 commentaire". */
export function counted(value: number, one: PlainText, many: Extract<Text, `${string}{count}${string}`>): string {
  const asOne = value === 1 || (value === 0 && locale() === 'fr');
  return asOne ? tAny(one).replace('1', String(value)) : tAny(many, { count: count(value) });
}

/** A bare number in a badge says nothing to anyone who only hears it. */
export const unreadWords = (value: number): string => t('{count} ungelesen', { count: count(value) });
