// Birth dates, as a form's date field gives them: 1990-05-23. Everything counts in universal time.
import { EARLIEST_BIRTH } from './account-limits.ts';
import type { AgeGroup } from './account-record.ts';

const dayOf = (now: number) => new Date(now).toISOString().slice(0, 10);

export function isBirthDate(text: string, now: number): boolean {
  if (!/^\d{4}-\d\d-\d\d$/.test(text) || text < EARLIEST_BIRTH || text > dayOf(now)) return false;
  // The 31st of February would become a day in March.
  const date = new Date(`${text}T00:00:00Z`);
  return !Number.isNaN(date.getTime()) && date.toISOString().startsWith(text);
}

export function ageGroup(birthDate: string, now: number): AgeGroup {
  if (!isBirthDate(birthDate, now)) return 'unspecified';
  const today = dayOf(now);
  const birthdayToCome = today.slice(5) < birthDate.slice(5);
  const age = Number(today.slice(0, 4)) - Number(birthDate.slice(0, 4)) - (birthdayToCome ? 1 : 0);
  if (age < 18) return 'under18';
  if (age < 30) return '18-29';
  if (age < 45) return '30-44';
  return age < 60 ? '45-59' : '60plus';
}
