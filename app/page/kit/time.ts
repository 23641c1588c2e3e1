// When something happened, in the reader's language.
//   when(at)      lists, posts, notices: "14:06" today, "Gestern, 14:06", else "22.08.2026, 14:06"
//   lately(at)    "14:06" today, "Gestern", else "22.08.": for lists with room for one of them
//   clock(at)     "14:06", for a message under the line of its day
//   dayOf(at)     that line: "Heute", "Gestern", "Mittwoch, 19. August". It changes at midnight, and so must what shows it
//   fullTime(at)  "Mittwoch, 19. August 2026, 14:06": the hint on any of them
//   exactTime(at)  "22.08.2026, 14:06:11": for what machines did
//   timeTag(at)   the first of them as an element, with its hint
import { html, type TemplateResult } from 'lit-html';
import { timeText } from '../../shared/formats.ts';
import { locale, t } from '../texts.ts';

const format = (form: Parameters<typeof timeText>[1], at: number) => timeText(at, form, locale());

/** Yesterday began where its calendar day did: some days have 23 or 25 hours. */
function nearDay(at: number, now: number): string | undefined {
  const day = new Date(now);
  const today = day.setHours(0, 0, 0, 0);
  const tomorrow = day.setDate(day.getDate() + 1);
  day.setDate(day.getDate() - 2);
  if (at >= today && at < tomorrow) return t('Heute');
  return at >= day.getTime() && at < today ? t('Gestern') : undefined;
}

export const clock = (at: number): string => format('clock', at);

export function dayOf(at: number, now: number = Date.now()): string {
  const sameYear = new Date(at).getFullYear() === new Date(now).getFullYear();
  return nearDay(at, now) ?? format(sameYear ? 'day' : 'dayOfYear', at);
}

export function when(at: number, now: number = Date.now()): string {
  const day = nearDay(at, now);
  if (day === t('Heute')) return clock(at);
  return `${day ?? format('date', at)}, ${clock(at)}`;
}

export function lately(at: number, now: number = Date.now()): string {
  const day = nearDay(at, now);
  if (day) return day === t('Heute') ? clock(at) : day;
  return format(new Date(at).getFullYear() === new Date(now).getFullYear() ? 'dayMonth' : 'date', at);
}

/** Changes as soon as the same times are written differently: after midnight, and in another time zone. */
export function calendar(): string {
  const now = new Date();
  return `${now.toDateString()} ${now.getTimezoneOffset()}`;
}

export const fullTime = (at: number): string => `${format('dayOfYear', at)}, ${clock(at)}`;

export const exactTime = (at: number): string => format('exact', at);

export const timeTag = (at: number): TemplateResult =>
  html`<time datetime=${new Date(at).toISOString()} title=${fullTime(at)}>${when(at)}</time>`;
