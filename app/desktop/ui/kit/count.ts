import { locale } from '../i18n/runtime.ts';

let format: Intl.NumberFormat | undefined;

/** A number as the reader's language writes it. */
export function count(value: number): string {
  format ??= new Intl.NumberFormat(locale(), { maximumFractionDigits: 1 });
  return format.format(value);
}
