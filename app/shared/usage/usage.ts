// What the voluntary statistics know: groups of people by month, and minutes by area. Nothing else leaves the app.
import type { AccountRecord, AgeGroup } from '../account/account-record.ts';
import { isRecord, recordIn } from '../is-record.ts';
import { monthsAfter } from '../months-after.ts';

/** The groups stand in the order of the form. */
export const USAGE_GROUPS = {
  age: ['unspecified', 'under18', '18-29', '30-44', '45-59', '60plus'],
  gender: ['unspecified', 'female', 'male', 'diverse'],
  tenure: ['unspecified', 'new', 'month', 'year', 'longer'],
} as const;
export type UsageDimension = keyof typeof USAGE_GROUPS;
export const USAGE_DIMENSIONS = Object.keys(USAGE_GROUPS) as readonly UsageDimension[];
export const USAGE_AREAS = ['profile', 'layer', 'private-chat', 'website-chat', 'navigation'] as const;
export type UsageArea = (typeof USAGE_AREAS)[number];

/** How many characters a record may have as JSON. */
export const USAGE_LENGTH = 512;
/** A record about an area tells of one minute. */
export const MOST_RECORD_SECONDS = 60;

export interface UsageRecord {
  readonly consent: 'usage-v1';
  readonly dimension: UsageDimension | 'desktop' | 'web';
  readonly bucket: string;
  /** 0 for a group of people. */
  readonly seconds: number;
}

type Groups = Readonly<Record<UsageDimension, string>>;

/** The choice as the member stored it. A group that isn't stated follows the account. */
export interface UsageConsent extends Partial<Groups> {
  readonly enabled: boolean;
  readonly month?: string;
  readonly reported?: Partial<Groups>;
}

const monthIn = (value: unknown) =>
  typeof value === 'string' && /^\d{4}-(0[1-9]|1[0-2])$/.test(value) ? value : undefined;

/** Without a choice, statistics are allowed; with one that nobody can read, they aren't. */
export function consentIn(text: string | null | undefined): UsageConsent {
  if (!text) return { enabled: true };
  const storedChoice = recordIn(text);
  if (!storedChoice) return { enabled: false };
  const reported = isRecord(storedChoice.reported) ? storedChoice.reported : undefined;
  const each = (value: (dimension: UsageDimension) => string | undefined) =>
    Object.fromEntries(
      USAGE_DIMENSIONS.flatMap((dimension) => {
        const found = value(dimension);
        return found === undefined ? [] : [[dimension, found]];
      }),
    ) as Partial<Groups>;
  const month = monthIn(storedChoice.month);
  return {
    enabled: storedChoice.enabled === true,
    ...each((dimension) => (dimension in storedChoice ? groupIn(dimension, storedChoice[dimension]) : undefined)),
    ...(month ? { month } : {}),
    ...(reported ? { reported: each((dimension) => monthIn(reported[dimension])) } : {}),
  };
}

const groupIn = (dimension: UsageDimension, value: unknown): string =>
  (USAGE_GROUPS[dimension] as readonly unknown[]).includes(value) ? String(value) : 'unspecified';

/** `created` is in seconds; other servers may tell a date as text. */
export function tenureOf(created: unknown, now: number): (typeof USAGE_GROUPS.tenure)[number] {
  const isDate = typeof created === 'string' && /^\d{4}-\d\d-\d\dT/.test(created);
  const since = typeof created === 'number' && created > 0 ? created * 1000 : isDate ? Date.parse(created) : Number.NaN;
  if (Number.isNaN(since) || since > now) return 'unspecified';
  if (now < monthsAfter(since, 1)) return 'new';
  if (now < monthsAfter(since, 12)) return 'month';
  return now <= monthsAfter(since, 24) ? 'year' : 'longer';
}

/** A group that is stated comes first, also "unspecified". Nobody's gender is known from the account. */
export function groupsOf(consent: UsageConsent, account: AccountRecord | null, now: number): Groups {
  const age: AgeGroup = account?.usageAgeGroup ?? 'unspecified';
  return {
    age: consent.age ?? groupIn('age', age),
    gender: consent.gender ?? 'unspecified',
    tenure: consent.tenure ?? tenureOf(account?.createdAt, now),
  };
}

export const monthOf = (now: number): string => new Date(now).toISOString().slice(0, 7);

/** The groups that weren't reported yet in this month. */
export function dueIn(consent: UsageConsent, groups: Groups, month: string): readonly UsageDimension[] {
  const last = (dimension: UsageDimension) => (consent.reported ? consent.reported[dimension] : consent.month);
  return USAGE_DIMENSIONS.filter((dimension) => groups[dimension] !== 'unspecified' && last(dimension) !== month);
}
