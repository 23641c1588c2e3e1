// Nobody pays for what they can't use: people who are shut out order nothing, and what they pay for every month rests.
import type { Ground } from '../endpoint.ts';
import type { BillingValues } from './billing-settings.ts';
import type { Payer } from './invoices.ts';

export interface Access {
  /**
   * From when on they can use what they pay for: since a time that is over, from one that comes, or `null` while nobody
   * knows.
   */
  opensAt(payer: Payer): number | null;
  /** Whether the pilot runs, in which institutions pay nothing. */
  isPilot(): boolean;
}

export function createAccess(
  { database }: Pick<Ground, 'database'>,
  settings: () => Pick<BillingValues, 'pilotFree'>,
): Access {
  const findRestriction = database.prepare("SELECT until FROM restrictions WHERE person = 'u:' || ?");
  const findSuspended = database.prepare("SELECT 1 FROM institutions WHERE id = ? AND status = 'suspended'");
  const access: Access = {
    opensAt({ account, institution }) {
      if (institution && (access.isPilot() || findSuspended.get(institution))) return null;
      const block = findRestriction.get(account);
      return block ? (block.until as number | null) : 0;
    },
    isPilot: () => settings().pilotFree,
  };
  return access;
}
