// The console's own second factor: an authenticator app, recovery codes, and passkeys. It is another one than that of
// the account's sign-in.
import type { PasskeyAnswer, PasskeyQuestion } from '../account/passkey-actions.ts';
import type { Traits } from '../action-traits.ts';

/** How many characters a passkey's label may have. */
export const PASSKEY_LABEL = 60;
export const RECOVERY_CODES = 10;

export interface ConsolePasskey {
  readonly credentialId: string;
  /** What its owner calls it; may be empty. */
  readonly label: string;
  /** In seconds since 1970. */
  readonly createdAt: number;
  readonly lastUsedAt?: number;
}

export interface TwoFactorStatus {
  readonly enabled: boolean;
  /** The app's code unlocks the console. Otherwise only a passkey does, or a recovery code. */
  readonly authenticatorEnabled: boolean;
  /** This sign-in has to unlock the console first. */
  readonly required: boolean;
  readonly recoveryRemaining: number;
  /** In seconds since 1970; 0 while it is locked. */
  readonly verifiedUntil: number;
  readonly canDisable: boolean;
  readonly passkeyOnly: boolean;
  readonly passkeysAvailable: boolean;
  readonly passkeys: readonly ConsolePasskey[];
  /** Whether the app's code confirms changes of passkeys. Otherwise one of them does. */
  readonly passkeyManagementRequiresAuthenticator: boolean;
  readonly canConfigurePasskeyManagement: boolean;
  readonly canEnableAuthenticator: boolean;
  readonly canDisableAuthenticator: boolean;
  readonly mandatory: boolean;
}

export interface AuthenticatorSetup {
  /** The address in the QR code for the app. */
  readonly otpauth: string;
  readonly secret: string;
  readonly recoveryCodes: readonly string[];
}

type Switch = 'authenticator-on' | 'authenticator-off' | 'management-authenticator-on' | 'management-authenticator-off';

/** Operators prove who they are: by the app's code, or by a passkey's answer. */
export interface Confirmation extends Partial<PasskeyAnswer> {
  readonly code?: string;
}

/** Operations that end in "options" are answered with what the device is to sign. */
export interface FactorActions {
  /** Lets the app open the protected console as the account that is signed in: once, and soon. */
  'admin-control-access': { in: object; out: { readonly ticket: string } };
  'admin-twofactor-status': { in: object; out: { readonly twoFactor: TwoFactorStatus } };
  'admin-twofactor-begin': { in: object; out: { readonly setup: AuthenticatorSetup } };
  'admin-twofactor-cancel': { in: object; out: object };
  'admin-twofactor-enable': {
    in: Confirmation & {
      /** Without an operation, the authenticator is switched on. */
      readonly passkeyOperation?: 'enroll-authorize-options' | 'enroll-options' | 'enroll-finish';
      readonly codesSaved?: boolean;
      readonly label?: string;
    };
    out: Partial<PasskeyQuestion>;
  };
  'admin-twofactor-verify': {
    in: Confirmation & {
      readonly passkeyOperation?: 'verify-options' | 'verify-finish' | `${Switch}-${'options' | 'finish'}`;
      readonly recoveryCode?: string;
    };
    out: Partial<PasskeyQuestion> & { readonly twoFactor?: TwoFactorStatus };
  };
  'admin-twofactor-recovery': {
    in: Confirmation & {
      /** Without an operation, the app's code confirms new recovery codes. */
      readonly passkeyOperation?:
        | 'recovery-options'
        | 'recovery-finish'
        | 'rename-options'
        | 'rename'
        | 'remove-options'
        | 'remove';
      readonly credentialId?: string;
      readonly label?: string;
    };
    out: Partial<PasskeyQuestion> & { readonly recoveryCodes?: readonly string[] };
  };
  'admin-twofactor-lock': { in: object; out: object };
  'admin-twofactor-disable': {
    in: { readonly code?: string; readonly recoveryCode?: string; readonly confirmed: boolean };
    out: object;
  };
}

const factorAction = <const Label extends string>(label: Label) =>
  ({ for: 'operator', from: 'moderator', label, category: 'twofactor' }) as const;

const UNLOCKS: readonly unknown[] = [undefined, 'verify-options', 'verify-finish'];

export const FACTOR_ACTIONS = {
  // The main process asks for this by itself: no window ever sees the ticket.
  'admin-control-access': { ...factorAction('Geschützten Control Room öffnen'), by: 'app', locked: true },
  'admin-twofactor-status': { ...factorAction('Eigenen Zugangsschutz ansehen'), locked: true, again: true },
  'admin-twofactor-begin': { ...factorAction('Authenticator einrichten'), locked: (_, isSetUp) => !isSetUp },
  'admin-twofactor-cancel': { ...factorAction('Einrichtung abbrechen'), locked: (_, isSetUp) => !isSetUp },
  'admin-twofactor-enable': {
    ...factorAction('Authenticator und Passkeys hinzufügen'),
    locked: ({ passkeyOperation }, isSetUp) => !isSetUp && passkeyOperation === undefined,
  },
  'admin-twofactor-verify': {
    ...factorAction('Control Room entsperren'),
    // All other operations change how one unlocks.
    locked: ({ passkeyOperation }) => UNLOCKS.includes(passkeyOperation),
  },
  'admin-twofactor-recovery': factorAction('Wiederherstellungscodes und Passkeys verwalten'),
  'admin-twofactor-lock': factorAction('Control Room sperren'),
  'admin-twofactor-disable': factorAction('Eigenen Zugangsschutz ausschalten'),
} as const satisfies Traits<FactorActions>;
