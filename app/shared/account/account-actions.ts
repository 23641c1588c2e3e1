// What can be asked of the account endpoint, `auth.php`.

import type { Trait, Traits } from '../action-traits.ts';
import {
  INSTITUTION_ACTIONS,
  type InstitutionActions,
  type InstitutionEntry,
  type PilotState,
} from '../membership/institutions.ts';
import { MEMBERSHIP_ACTIONS, type MembershipActions } from '../membership/memberships.ts';
import type { Language } from '../texts/language.ts';
import type { Text } from '../texts/sources.ts';
import type { CHALLENGE_EXPIRES, CODE_EXPIRES } from './account-limits.ts';
import type { AccountRecord, AccountType, PersonalData } from './account-record.ts';
import { ADDRESS_ACTIONS, type AddressActions } from './address-suggestions.ts';
import { APPEAL_ACTIONS, type AppealActions } from './appeal-actions.ts';
import { HAND_OFF_ACTIONS, type HandOffActions } from './hand-off-actions.ts';
import { PASSKEY_ACTIONS, type PasskeyActions } from './passkey-actions.ts';

export interface SignedIn {
  readonly token: string;
  readonly user: AccountRecord;
}

/** A code was mailed, or would have been: the answer doesn't tell whether the address has an account. */
export interface CodeSent {
  readonly requestId: string;
  readonly expiresIn: typeof CODE_EXPIRES;
  /** Seconds until the next one may be asked for. */
  readonly retryAfter: number;
  readonly message: Text;
}

/** The account has an authenticator app: `authenticator-login` answers this. */
export interface AuthenticatorChallenge {
  readonly needsAuthenticator: true;
  readonly authenticatorChallenge: string;
  readonly expiresIn: typeof CHALLENGE_EXPIRES;
}

/** The account has no password yet: the same code has to come again, with one. */
export interface NeedsPassword {
  readonly needsPassword: true;
  readonly message: Text;
}

export interface ModeratorApplication {
  readonly status: 'submitted';
  readonly submittedAt: string;
}

/** What became of an invitation's recipients, counted. */
export interface InvitationFate {
  readonly accepted: number;
  readonly pending: number;
  /** People who had been invited before, or who want no invitations. */
  readonly skipped: number;
  readonly failed: number;
}

interface NewPassword {
  readonly password: string;
  readonly passwordConfirmation: string;
}
/** The code from a mail, and the request that it belongs to. */
interface MailedCode {
  readonly requestId: string;
  readonly code: string;
}

export interface Registration extends NewPassword {
  readonly email: string;
  readonly username: string;
  readonly profileVersion: 2;
  readonly profile: PersonalData;
  readonly accountType: AccountType;
  /** The institution for which an account of the type "organization" speaks. */
  readonly organization?: InstitutionEntry;
  /** A field that people don't see: only a machine fills it in. */
  readonly honeypot?: string;
}

export interface AccountActions
  extends AddressActions,
    AppealActions,
    HandOffActions,
    InstitutionActions,
    MembershipActions,
    PasskeyActions {
  /** What the forms for signing in have to know. */
  'code-delivery-status': { in: object; out: { readonly smsAvailable: boolean } & PilotState };

  'register-code': { in: Registration; out: CodeSent };
  'code-request': { in: { readonly email: string; readonly delivery?: 'sms' }; out: CodeSent };
  /** Mails another code for a registration. */
  'code-resend': { in: { readonly email: string; readonly requestId: string }; out: CodeSent };
  /** Signs in with a mailed code, which also completes a registration. */
  'code-login': { in: MailedCode & Partial<NewPassword>; out: SignedIn | AuthenticatorChallenge | NeedsPassword };
  login: { in: { readonly email: string; readonly password: string }; out: SignedIn | AuthenticatorChallenge };
  'authenticator-login': { in: { readonly challenge: string; readonly code: string }; out: SignedIn };
  'authenticator-cancel': { in: { readonly challenge: string }; out: object };
  'password-reset-request': { in: { readonly email: string }; out: CodeSent };
  /** Ends every sign-in of the account. */
  'password-reset-confirm': { in: MailedCode & NewPassword; out: { readonly message: Text } };

  me: { in: object; out: { readonly user: AccountRecord } };
  logout: { in: object; out: object };
  'profile-read': { in: object; out: { readonly profile: PersonalData } };
  profile: { in: { readonly profile: PersonalData }; out: { readonly user: AccountRecord } };
  /** The reply's token holds from now on; every other sign-in of the account has ended. */
  password: { in: NewPassword & { readonly currentPassword: string }; out: SignedIn };
  /** Mails a code to the old and to the new address. */
  'email-change-request': { in: { readonly email: string; readonly currentPassword: string }; out: CodeSent };
  'email-change-confirm': {
    in: { readonly requestId: string; readonly oldCode: string; readonly newCode: string };
    /** Its token replaces all earlier sign-ins, as with `password`. */
    out: SignedIn;
  };
  delete: { in: { readonly currentPassword: string; readonly confirmUsername: string }; out: object };

  /** What an authenticator app has to know: as text, and as the address behind a QR code. */
  'authenticator-begin': {
    in: { readonly currentPassword: string };
    out: { readonly secret: string; readonly uri: string };
  };
  'authenticator-confirm': { in: { readonly code: string }; out: object };
  'authenticator-remove': { in: { readonly currentPassword: string; readonly code: string }; out: object };

  /**
   * Mails an invitation to people who agreed to get one. Asked again with the same `requestId`, it sends nothing twice.
   */
  invite: {
    in: {
      readonly requestId: string;
      readonly recipients: readonly string[];
      readonly message: string;
      readonly consent: true;
      /** The language in which the sender saw the invitation. */
      readonly language?: Language;
    };
    out: object;
  };
  'invite-status': { in: { readonly requestId: string }; out: InvitationFate };

  /** Null for members who haven't applied. */
  'moderator-application-get': { in: object; out: { readonly application: ModeratorApplication | null } };
  /** Only a member's first application counts. */
  'moderator-application-submit': {
    in: { readonly motivation: string };
    out: { readonly application: ModeratorApplication | null };
  };
}

export const ACCOUNT_ACTIONS = {
  ...ADDRESS_ACTIONS,
  ...APPEAL_ACTIONS,
  ...INSTITUTION_ACTIONS,
  ...MEMBERSHIP_ACTIONS,
  ...HAND_OFF_ACTIONS,
  ...PASSKEY_ACTIONS,
  'code-delivery-status': { for: 'anybody', again: true },
  'register-code': { for: 'anybody' },
  'code-request': { for: 'anybody' },
  'code-resend': { for: 'anybody' },
  'code-login': { for: 'anybody' },
  login: { for: 'anybody' },
  'authenticator-login': { for: 'anybody' },
  'authenticator-cancel': { for: 'anybody' },
  'password-reset-request': { for: 'anybody' },
  'password-reset-confirm': { for: 'anybody' },
  me: { for: 'member', again: true },
  logout: { for: 'member' },
  'profile-read': { for: 'member', again: true },
  profile: { for: 'member' },
  password: { for: 'member' },
  'email-change-request': { for: 'member' },
  'email-change-confirm': { for: 'member' },
  delete: { for: 'member' },
  'authenticator-begin': { for: 'member' },
  'authenticator-confirm': { for: 'member' },
  'authenticator-remove': { for: 'member' },
  invite: { for: 'member' },
  'invite-status': { for: 'member', again: true },
  'moderator-application-get': { for: 'member', again: true },
  'moderator-application-submit': { for: 'member' },
} satisfies Traits<AccountActions>;

const READING = new Set<unknown>(
  Object.entries<Trait>(ACCOUNT_ACTIONS).flatMap(([name, { again }]) => (again ? [name] : [])),
);
export const onlyReads = (action: unknown): boolean => READING.has(action);
