// A keyring may be locked or gone for one start. What it sealed stays in the file as it is, until the keyring opens or a
// new sign-in or key takes its place. Otherwise the next save would empty the credentials for good.
import type { Secrets } from '../../../platform/system/system.ts';
import type { GlobalSettings } from './app-settings.ts';
import { isSealed, sealValue, unsealValue } from './encrypted-value.ts';

const CREDENTIALS = ['guestKey', 'serverToken', 'accountToken', 'pairingToken'] as const;
type Credentials = { [Name in (typeof CREDENTIALS)[number]]?: string };

/** The sealed credentials, with the account that the sign-in belongs to. */
export type LockedCredentials = Credentials & { account?: GlobalSettings['account'] };

export function lockedCredentials(stored: Readonly<Record<string, unknown>>, secrets: Secrets): LockedCredentials {
  const unread = CREDENTIALS.filter((name) => isSealed(stored[name]) && !unsealValue(secrets, stored[name]));
  // Asked only now: by what it can't read, the storage knows that there was a keyring.
  if (unread.length === 0 || !secrets.locked) return {};
  const away: LockedCredentials = Object.fromEntries(unread.map((name) => [name, stored[name]]));
  if (away.accountToken) away.account = stored.account as GlobalSettings['account'];
  return away;
}

/** For a new pairing: an old one that a keyring has sealed would come back with it. */
export const withoutPairing = ({ pairingToken: _, ...others }: LockedCredentials): LockedCredentials => others;

/** The credentials as they go into the file. `pairing` seals the pairing token, which another program reads, too. */
export function sealedCredentials(config: GlobalSettings, secrets: Secrets, pairing: Secrets) {
  const { lockedCredentials: away, guestKey, serverToken, accountToken, pairingToken } = config;
  if (serverToken) delete away.serverToken;
  if (accountToken) {
    delete away.accountToken;
    delete away.account;
  }
  return {
    // Until the keyring is back, the app is another guest, whose key isn't kept.
    guestKey: away.guestKey ?? sealValue(secrets, guestKey),
    serverToken: away.serverToken ?? sealValue(secrets, serverToken),
    accountToken: away.accountToken ?? sealValue(secrets, accountToken),
    account: away.account ?? config.account,
    pairingToken: away.pairingToken ?? sealValue(pairing, pairingToken),
  };
}
