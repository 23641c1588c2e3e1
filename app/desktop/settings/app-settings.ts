// The settings record of the running app, and how it is built from the file.
import { randomBytes } from 'node:crypto';
import type { Secrets } from '../../../platform/system/system.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import { validServer } from '../../shared/addresses/urls.ts';
import { normalizePairing } from '../../shared/browsers/pairing.ts';
import { LOCAL_RELAY } from '../../shared/build-settings.ts';
import { NAME_LENGTH } from '../../shared/chat/chat-protocol.ts';
import { cleanName } from '../../shared/clean-text.ts';
import { isRecord } from '../../shared/is-record.ts';
import { selection } from './browser-selection.ts';
import { unsealValue } from './encrypted-value.ts';
import { type LockedCredentials, lockedCredentials, sealedCredentials } from './locked-credentials.ts';
import type { SettingsProfile } from './profile-fields.ts';

/** Whose settings a profile holds; a guest has no account. */
export interface ProfileOwner {
  readonly server: string;
  readonly account: string;
}

/** One set for each profile folder. */
export interface GlobalSettings {
  guestKey: string;
  name: string;
  guestName: string;
  serverUrl: string;
  serverToken: string;
  allowInsecure: boolean;
  accountToken: string;
  accountServer: string;
  account: AccountRecord | null;
  autoStart: boolean;
  /** Nobody saw the app when it ended. If it starts again by itself, it stays hidden. */
  endedHidden: boolean;
  pairingToken: string;
  /** Credentials that can't be read now, and must not be lost for that. */
  lockedCredentials: LockedCredentials;
  deploymentApplied: string;
  browserSetupSelected: string[];
  browserSetupRequest: string;
  lastNotifiedUpdateBuild: number;
  updateFailure?: { build: unknown; code: unknown; failedPhase: unknown };
  recoveryZipAuto: boolean;
  lastRecoveryZipBuild: number;
  profiles: Record<string, SettingsProfile>;
  /** Whose profile it is whose fields stand beside these. */
  profileOwner?: ProfileOwner;
}

/** The global fields, and those of the current profile beside them. */
export type AppSettings = GlobalSettings & SettingsProfile;

const text = (value: unknown): string => (typeof value === 'string' ? value : '');
const integer = (value: unknown): number => (Number.isSafeInteger(value) ? (value as number) : 0);

export const newPairing = (): string => randomBytes(16).toString('hex');

/** Reads only the global fields: the deployment and preview mode may still change the server, and so the profile. */
export function globalSettings(
  storedSettings: Readonly<Record<string, unknown>>,
  secrets: Secrets,
  pairing = secrets,
): GlobalSettings {
  const guest = () => `Gast-${randomBytes(2).toString('hex')}`;
  const away = lockedCredentials(storedSettings, secrets);
  const guestKey = unsealValue(secrets, storedSettings.guestKey);
  const accountToken = unsealValue(secrets, storedSettings.accountToken);
  const storedAccount =
    isRecord(storedSettings.account) && typeof storedSettings.account.username === 'string'
      ? storedSettings.account
      : null;
  const account = accountToken ? (storedAccount as AccountRecord | null) : null;
  const guestName = cleanName(storedSettings.guestName, NAME_LENGTH) || guest();
  const allowInsecure = Boolean(storedSettings.allowInsecure);
  const failure = storedSettings.updateFailure;
  // Older versions didn't save whose profile it was. If a sign-in is locked away, it was that account's.
  const locked = away.account && { server: storedSettings.accountServer, account: away.account.id };
  const owner = isRecord(storedSettings.profileOwner) ? storedSettings.profileOwner : locked;
  return {
    guestKey: /^[0-9a-f]{64}$/.test(guestKey) ? guestKey : randomBytes(32).toString('hex'),
    // Anyone whose sign-in can't be read is a guest now, and no guest goes by a member's name.
    name:
      storedAccount && !account
        ? guestName
        : cleanName(account?.username ?? storedSettings.name, NAME_LENGTH) || guest(),
    guestName,
    serverUrl: validServer(storedSettings.serverUrl, { allowInsecure }) ?? LOCAL_RELAY,
    serverToken: unsealValue(secrets, storedSettings.serverToken),
    allowInsecure,
    accountToken,
    accountServer: text(storedSettings.accountServer),
    account,
    autoStart: Boolean(storedSettings.autoStart),
    endedHidden: storedSettings.endedHidden === true,
    // An older version kept this token in the clear.
    pairingToken:
      normalizePairing(unsealValue(pairing, storedSettings.pairingToken)) ??
      normalizePairing(storedSettings.pairingToken) ??
      newPairing(),
    lockedCredentials: away,
    deploymentApplied: text(storedSettings.deploymentApplied),
    browserSetupSelected: selection(storedSettings.browserSetupSelected),
    browserSetupRequest: text(storedSettings.browserSetupRequest),
    lastNotifiedUpdateBuild: integer(storedSettings.lastNotifiedUpdateBuild),
    ...(isRecord(failure) ? { updateFailure: failure as NonNullable<GlobalSettings['updateFailure']> } : {}),
    recoveryZipAuto: storedSettings.recoveryZipAuto === true,
    lastRecoveryZipBuild: integer(storedSettings.lastRecoveryZipBuild),
    ...(owner && { profileOwner: { server: text(owner.server), account: text(owner.account) } }),
    profiles: isRecord(storedSettings.profiles) ? (storedSettings.profiles as Record<string, SettingsProfile>) : {},
  };
}

/** The keyring has opened since: the record gets what a start would read now. */
export function unlockCredentials(config: GlobalSettings, secrets: Secrets, pairing: Secrets): void {
  const stored = { ...config, ...sealedCredentials(config, secrets, pairing) };
  const now = globalSettings(stored, secrets, pairing);
  // Whoever has given themselves a name as a guest has it the next time, too.
  if (now.account && !config.account) config.guestName = config.name;
  const { guestKey, serverToken, accountToken, account, name, pairingToken, lockedCredentials } = now;
  Object.assign(config, { guestKey, serverToken, accountToken, account, name, pairingToken, lockedCredentials });
}
