// When backups may run, and what a page says of it. Times are seconds since 1970.
import { number, toTheSecond } from './formats.ts';

/** When a backup may go on. Everything else goes first. */
export interface BackupWindowPolicy {
  readonly schema: 1;
  readonly timeZone: 'Europe/Berlin';
  /** Start and end are minutes of the day. */
  readonly startMinute: number;
  readonly endMinute: number;
  /** A backup may go on now. */
  readonly eligible: boolean;
  /** Why no backup may go on now. */
  readonly pauseReason?: PauseReason;
  /** The revision of the settings. */
  readonly revision: number;
  readonly serverAt: number;
  readonly nextAllowedAt?: number;
  readonly windowEndAt?: number;
}

const PAUSES = {
  WORK_PRIORITY_YIELD: 'Pausiert · Arbeitsvorgang hat Vorrang',
  NIGHT_WINDOW_CLOSED: 'Pausiert · außerhalb des Sicherungsfensters',
  POLICY_UNCONFIRMED: 'Pausiert · aktuelle Serverfreigabe fehlt',
} as const;
/** `backup-jobs.ts` tells the last one at length. */
export type PauseReason = keyof typeof PAUSES | 'SQLITE_UNIT_BUDGET_EXCEEDED';

const isNamed = (reason: string): reason is keyof typeof PAUSES => Object.hasOwn(PAUSES, reason);
export const backupPauseName = (reason: string | undefined): string | undefined =>
  reason !== undefined && isNamed(reason) ? PAUSES[reason] : undefined;

const DAY = 1440;
const twoDigits = (value: number) => String(value).padStart(2, '0');

export const backupClock = (minute: unknown): string =>
  typeof minute === 'number' && Number.isInteger(minute) && minute >= 0 && minute < DAY
    ? `${twoDigits(Math.floor(minute / 60))}:${twoDigits(minute % 60)}`
    : '—';

export function backupPolicyNotes(policy: BackupWindowPolicy | undefined): string[] {
  if (policy?.schema !== 1 || policy.timeZone !== 'Europe/Berlin') {
    return ['Sicherungsfenster und Arbeitsvorrang sind aktuell nicht bestätigt.'];
  }
  const { startMinute, endMinute, eligible, pauseReason, revision, serverAt, nextAllowedAt, windowEndAt } = policy;
  const now = eligible
    ? 'Im aktuellen Fenster freigegeben'
    : (backupPauseName(pauseReason) ?? 'Aktuell nicht freigegeben');
  return [
    `Gemeinsames Sicherungsfenster: ${backupClock(startMinute)}–${backupClock(endMinute)} · Europe/Berlin · Arbeitsvorgänge haben Vorrang.`,
    `${now} · Einstellungsstand ${number(revision)} · Serverstand ${toTheSecond(serverAt)}`,
    ...(!eligible && nextAllowedAt ? [`Nächster erlaubter Beginn: ${toTheSecond(nextAllowedAt)}`] : []),
    ...(eligible && windowEndAt ? [`Sicheres Ende des aktuellen Fensters: ${toTheSecond(windowEndAt)}`] : []),
  ];
}
