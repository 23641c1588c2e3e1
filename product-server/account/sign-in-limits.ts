// How long sign-ins last, and on how many devices at once: as owners set it in the console.
import type { AccountRecord } from '../../app/shared/account/account-record.ts';
import type { Ground } from '../endpoint.ts';
import { operatingOf } from '../operating.ts';

const DAY = 86_400_000;
/**
 * This holds also where owners set no number: each sign-in is kept until somebody signs out, and a program can make
 * thousands.
 */
const MOST_DEVICES = 1000;

export interface SignInLimits {
  /** What the account's owner reads of it. */
  session(): NonNullable<AccountRecord['session']>;
  /** Tells whether a sign-in that began then is over. */
  isOver(began: number): boolean;
  /**
   * Before another sign-in begins: ends those that are over, and the oldest where there would be too many. Tells
   * whether it ended any.
   */
  makeRoom(account: string): boolean;
}

export function createSignInLimits({
  database,
  clock,
  settings,
}: Pick<Ground, 'database' | 'clock' | 'settings'>): SignInLimits {
  const operating = operatingOf(settings);
  const end = database.prepare('DELETE FROM account_sign_ins WHERE account = ? AND at <= ?');
  const endOldest = database.prepare(`DELETE FROM account_sign_ins WHERE token IN (
    SELECT token FROM account_sign_ins WHERE account = ? ORDER BY at DESC LIMIT -1 OFFSET ?)`);
  /** Sign-ins that began up to this moment are over. */
  const limit = () => clock.now() - operating.now().values.sessionDays * DAY;
  return {
    session() {
      const { sessionDays: lifetimeDays } = operating.now().values;
      return { preview: false, untilLogout: lifetimeDays === 0, ...(lifetimeDays > 0 && { lifetimeDays }) };
    },
    isOver: (began) => operating.now().values.sessionDays > 0 && began <= limit(),
    makeRoom(account) {
      const { sessionDays, sessionDevices } = operating.now().values;
      const over = sessionDays > 0 ? end.run(account, limit()).changes : 0;
      const tooMany = endOldest.run(account, (sessionDevices || MOST_DEVICES) - 1).changes;
      return Number(over) + Number(tooMany) > 0;
    },
  };
}
