// How money, sizes and times are written, in whatever language the reader has. A new form is added here.

const GERMAN = 'de-DE';
/** Without a country, English dates are American: 4 March would read as 3 April. */
const withCountry = (language: string): string => (language === 'en' ? 'en-GB' : language);

const FORMS = {
  /** "14:06" */
  clock: { hour: '2-digit', minute: '2-digit' },
  /** "14:06:11" */
  seconds: { hour: '2-digit', minute: '2-digit', second: '2-digit' },
  /** "22.08.2026" */
  date: { day: '2-digit', month: '2-digit', year: 'numeric' },
  /** "22.08." */
  dayMonth: { day: '2-digit', month: '2-digit' },
  /** "22.08.2026, 14:06:11" */
  exact: { day: '2-digit', month: '2-digit', year: 'numeric', hour: '2-digit', minute: '2-digit', second: '2-digit' },
  /** "Mittwoch, 19. August" */
  day: { weekday: 'long', day: 'numeric', month: 'long' },
  /** "Mittwoch, 19. August 2026" */
  dayOfYear: { weekday: 'long', day: 'numeric', month: 'long', year: 'numeric' },
  /** "August 2026" */
  month: { month: 'long', year: 'numeric' },
  /** "19. August 2026" */
  long: { dateStyle: 'long' },
  /** "19.08.2026", and as short in words where a language has no such numbers: "19 Aug 2026" */
  medium: { dateStyle: 'medium' },
  /** An invoice has the same day for everybody: that of the books. */
  invoice: { dateStyle: 'medium', timeZone: 'Europe/Berlin' },
  invoiceTime: { dateStyle: 'medium', timeStyle: 'short', timeZone: 'Europe/Berlin' },
  /** In mails about a contract: "4. März 2026 um 06:04", for everybody by the same clock. */
  contractTime: { dateStyle: 'long', timeStyle: 'short', timeZone: 'Europe/Berlin' },
  mediumClock: { dateStyle: 'medium', timeStyle: 'short' },
  mediumSeconds: { dateStyle: 'medium', timeStyle: 'medium' },
  /** A birthday is the same day everywhere. */
  birthday: { dateStyle: 'long', timeZone: 'UTC' },
  shortBirthday: { day: '2-digit', month: '2-digit', year: 'numeric', timeZone: 'UTC' },
} as const satisfies Readonly<Record<string, Intl.DateTimeFormatOptions>>;

/** Formats are kept: making one costs as much as a hundred uses. */
const timeFormats = new Map<string, Intl.DateTimeFormat>();
let offset: number | undefined;

/** `at` in milliseconds. */
export function timeText(at: number, form: keyof typeof FORMS, language: string = GERMAN): string {
  // Formats stay in the time zone in which they were made, and the app is open for weeks, also on journeys.
  const now = new Date().getTimezoneOffset();
  if (now !== offset) timeFormats.clear();
  offset = now;
  const key = `${form} ${language}`;
  const format = timeFormats.get(key) ?? new Intl.DateTimeFormat(withCountry(language), FORMS[form]);
  timeFormats.set(key, format);
  return format.format(at);
}

/** One format for each currency and language: a page of bookings has thousands of amounts. */
const amounts = new Map<string, Intl.NumberFormat>();

export function money(cents: number, currency = 'EUR', language: string = GERMAN): string {
  const key = `${currency} ${language}`;
  const format = amounts.get(key) ?? new Intl.NumberFormat(withCountry(language), { style: 'currency', currency });
  amounts.set(key, format);
  return format.format(cents / 100);
}

export const BYTES = { KiB: 1024, MiB: 1024 ** 2, GiB: 1024 ** 3 } as const;

/** The number without its unit. Without a language it has a point, as machines write it. */
export function inUnits(bytes: number, unit: keyof typeof BYTES, digits: number, language?: string): string {
  const value = bytes / BYTES[unit];
  if (language === undefined) return value.toFixed(digits);
  return value.toLocaleString(language, { minimumFractionDigits: digits, maximumFractionDigits: digits });
}
