// The signed-in user, and what a person tells of themselves.
import { NAME_LENGTH } from '../chat/chat-protocol.ts';
import { isRecord } from '../is-record.ts';
import { isServerId } from '../server-ids.ts';

export type AccountType = 'private' | 'organization';

/** Every window and the settings file have it: nothing of the `PersonalData` belongs in here. */
export interface AccountRecord {
  /** 32 hexadecimal digits. */
  readonly id: string;
  /** The public name. */
  readonly username: string;
  // Our own server sends all of these fields; another one may leave some out.
  readonly email?: string;
  readonly emailVerified?: boolean;
  readonly accountType?: AccountType;
  /** Signing in also takes the code of an authenticator app. */
  readonly authenticator?: boolean;
  /** How long the sign-in lasts. */
  readonly session?: {
    /** A protected preview: it ends by itself. */
    readonly preview: boolean;
    readonly untilLogout: boolean;
    /** Left out for a sign-in that lasts until the user signs out. */
    readonly lifetimeDays?: number;
  };
  readonly usageAgeGroup?: AgeGroup;
  /** In seconds since 1970. */
  readonly createdAt?: number;
}

/** An account as a server tells it; the fields that only get shown aren't looked at. */
export const accountIn = (value: unknown): AccountRecord | undefined =>
  isRecord(value) && isServerId(value.id) && typeof value.username === 'string' && value.username.length <= NAME_LENGTH
    ? (value as unknown as AccountRecord)
    : undefined;

export type AgeGroup = 'under18' | '18-29' | '30-44' | '45-59' | '60plus' | 'unspecified';

/** The fields stand in the order of the forms. */
export const PERSONAL_FIELDS = [
  'birthDate',
  'firstName',
  'lastName',
  'street',
  'houseNumber',
  'addressLine2',
  'postalCode',
  'city',
  'country',
] as const;
export type PersonalField = (typeof PERSONAL_FIELDS)[number];

/** Seen by its owner alone. Without first name, last name and birth date there is no account; the rest may be empty. */
export type PersonalData = Readonly<Record<PersonalField, string>>;
