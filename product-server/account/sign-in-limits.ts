// How long sign-ins last, and on how many devices at once: as owners set it in the console.
import type { AccountRecord } from '../../app/shared/account/account-record.ts';
import type { Ground } from '../endpoint.ts';
import { operatingOf } from '../operating.ts';

const DAY = 86_400_000;
/** Also where owners set no number: each is kept until somebody signs out, and a program can make thousands. */
const MOST_DEVICES = 1000;

export interface SignInLimits {
  /** What its owner reads of it. */
  session(): NonNullable<AccountRecord['session']>;
  /** Of one that began then. */
  isOver(began: number): boolean;
  /** Before another one begins: those that are over, and the oldest where there would be too many. Tells whether any were ended. */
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
  /** Until then they have to have begun. */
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
