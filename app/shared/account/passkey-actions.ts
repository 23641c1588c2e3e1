// Passkeys (W3C Web Authentication): a device signs what the server made up, once its owner has unlocked it. Bytes
// travel as base64url.
import type { Traits } from '../action-traits.ts';
import type { SignedIn } from './account-actions.ts';

export interface Passkey {
  readonly credentialId: string;
  /** In seconds since 1970. */
  readonly createdAt: number;
  /** Null until it is used. */
  readonly lastUsedAt: number | null;
}

/** What the browser's device is asked for, in the JSON form of the standard; the token comes back with its answer. */
export interface PasskeyQuestion {
  readonly publicKey: object;
  readonly challengeToken: string;
}

export interface PasskeyAnswer {
  readonly challengeToken: string;
  readonly credential: {
    readonly id: string;
    readonly type: string;
    readonly response: {
      readonly clientDataJSON: string;
      /** Comes from a new passkey. */
      readonly attestationObject?: string;
      /** These three come from a passkey that signs in. */
      readonly authenticatorData?: string;
      readonly signature?: string;
      readonly userHandle?: string | null;
    };
  };
}

export interface PasskeyActions {
  'passkey-login-options': { in: object; out: PasskeyQuestion };
  'passkey-login-verify': { in: PasskeyAnswer; out: SignedIn };
  'passkey-register-options': { in: { readonly currentPassword: string }; out: PasskeyQuestion };
  'passkey-register-verify': { in: PasskeyAnswer; out: object };
  'passkey-list': { in: object; out: { readonly passkeys: readonly Passkey[] } };
  'passkey-remove': { in: { readonly credentialId: string; readonly currentPassword: string }; out: object };
}

export const PASSKEY_ACTIONS = {
  'passkey-login-options': { for: 'anybody' },
  'passkey-login-verify': { for: 'anybody' },
  'passkey-register-options': { for: 'member' },
  'passkey-register-verify': { for: 'member' },
  'passkey-list': { for: 'member', again: true },
  'passkey-remove': { for: 'member' },
} satisfies Traits<PasskeyActions>;
