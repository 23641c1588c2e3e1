// What the app's pages ask for about the account. The main process asks the server, and keeps the token to itself.

import type { InstitutionActions } from '../membership/institutions.ts';
import type { MembershipActions } from '../membership/memberships.ts';
import type { AccountActions, SignedIn } from './account-actions.ts';
import type { AccountRecord } from './account-record.ts';
import type { AddressActions } from './address-suggestions.ts';

export type SignInAction =
  | 'code-delivery-status'
  | 'register-code'
  | 'code-request'
  | 'code-resend'
  | 'code-login'
  | 'login'
  | 'authenticator-login'
  | 'authenticator-cancel'
  | 'password-reset-request'
  | 'password-reset-confirm'
  | keyof AddressActions;

export type ManageAction =
  | 'me'
  | 'profile'
  | 'profile-read'
  | 'password'
  | 'email-change-request'
  | 'email-change-confirm'
  | 'delete'
  | 'moderator-application-get'
  | 'moderator-application-submit'
  | keyof InstitutionActions
  | keyof MembershipActions;

/** Somebody is signed in now, and the page that asked will be loaded anew. */
export interface SignInDone {
  /** The password was kept on this computer, as its owner wished. */
  readonly credentialSaved: boolean;
}

/** The fields that the app takes beside the server's. */
interface OwnFields {
  /** When this is left out, a saved password stays as it is. */
  login: { readonly rememberPassword?: boolean };
}
type Fields<Name extends keyof AccountActions> = AccountActions[Name]['in'] &
  (Name extends keyof OwnFields ? OwnFields[Name] : unknown);

/** An action's name beside its fields: `{ action: 'login', email, password }`. */
export type ActionRequest<Names extends keyof AccountActions> = {
  [Name in Names]: { readonly action: Name } & Fields<Name>;
}[Names];

type InPlaceOf<Out, Token> = Out extends SignedIn ? Token : Out;
export type SignInAnswer<Name extends SignInAction> = InPlaceOf<AccountActions[Name]['out'], SignInDone>;
export type ManageAnswer<Name extends ManageAction> = Name extends 'delete'
  ? { readonly user: null }
  : InPlaceOf<AccountActions[Name]['out'], { readonly user: AccountRecord }>;

/** A visit to the account page. With a passkey it can be a window of the app. */
export interface BrowserSignIn {
  readonly mode:
    | 'login'
    | 'register'
    | 'reset'
    | 'passkey'
    | 'passkey-cancel'
    | 'passkey-manage'
    | 'security'
    | 'email-settings';
  readonly presentation?: 'app' | 'browser';
}
/** The answer is empty while the page is open in the user's browser: nobody has signed in there yet. */
export interface BrowserSignInAnswer {
  readonly user?: AccountRecord;
  readonly cancelled?: true;
}

/** The one password that may be kept on this computer, for the chat server in use. */
export interface SavedLogin {
  readonly ok: true;
  /** This computer has a safe place for a password. */
  readonly available: boolean;
  readonly saved: boolean;
  readonly email?: string;
}
