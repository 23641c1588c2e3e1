// Each run of a recovery has a folder of its own, with the copies it made. Its receipt says that they were proven.
import { join } from 'node:path';
import { readRegularFile } from '../../../platform/files/read-regular.ts';
import { type Writing, writeFileSafely, writing } from '../../../platform/files/safe-write.ts';
import { isRecord } from '../../shared/is-record.ts';
import { CURRENT, LEGACY } from '../settings/profile-folder.ts';
import { ordinaryFolder } from './profile-tree.ts';

/** The two profile folders, and the order in which everything goes through them. */
export const NAMES = { current: CURRENT, legacy: LEGACY } as const;
export type ProfileKey = keyof typeof NAMES;
export const KEYS = Object.keys(NAMES) as readonly ProfileKey[];

const RECEIPT = 'receipt.json';
const LIMIT = 8192;
const RUN = /^recovery-\d{13}-[0-9a-f-]{36}$/;

export const runName = (now: number, id: string): string => `recovery-${String(now).padStart(13, '0')}-${id}`;
export const isRun = (name: string): boolean => RUN.test(name);

export interface ProvenCopy {
  readonly key: ProfileKey;
  readonly files: number;
  readonly bytes: number;
  readonly sha256: string;
}

export interface RecoveryReceipt {
  readonly schema: 1;
  /** The name of the folder that holds it. */
  readonly session: string;
  readonly at: string;
  readonly verified: true;
  readonly profiles: readonly ProvenCopy[];
}

const isCount = (value: unknown) => Number.isSafeInteger(value) && Number(value) >= 0;

const isCopy = (value: unknown): value is ProvenCopy =>
  isRecord(value) &&
  KEYS.includes(value.key as ProfileKey) &&
  isCount(value.files) &&
  isCount(value.bytes) &&
  typeof value.sha256 === 'string' &&
  /^[0-9a-f]{64}$/.test(value.sha256);

function isReceipt(value: unknown, session: string): value is RecoveryReceipt {
  if (!isRecord(value)) return false;
  const { schema, verified, profiles, at } = value;
  const whole = schema === 1 && verified === true && value.session === session && typeof at === 'string';
  return whole && Array.isArray(profiles) && profiles.length <= KEYS.length && profiles.every(isCopy);
}

export interface ProvenRun {
  readonly receipt: RecoveryReceipt;
  directoryOf(copy: ProvenCopy): string;
}

/** Fails for a run that broke off before its copies were proven. */
export function readRun(recoveryFolder: string, session: string): ProvenRun {
  const folder = join(recoveryFolder, session);
  const copies = join(folder, 'copies');
  ordinaryFolder(folder);
  ordinaryFolder(copies);
  const receipt: unknown = JSON.parse(readRegularFile(join(folder, RECEIPT), LIMIT).toString('utf8'));
  if (!isReceipt(receipt, session)) throw new Error(`No receipt in ${session}`);
  return { receipt, directoryOf: ({ key }) => join(copies, key) };
}

export function writeReceipt(
  runFolder: string,
  receipt: Pick<RecoveryReceipt, 'session' | 'profiles'>,
  io: Writing = writing,
): void {
  const { session, profiles } = receipt;
  const whole: RecoveryReceipt = { schema: 1, session, at: new Date().toISOString(), verified: true, profiles };
  writeFileSafely(join(runFolder, RECEIPT), JSON.stringify(whole), io);
}
