// What the page asks of the account endpoint.

import type { AskPasskeys } from '../../page/account/passkeys.ts';
import { openAskByFetch } from '../../page/ask-by-fetch.ts';
import type { AccountActions, SignedIn } from '../../shared/account/account-actions.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import { SIGN_IN_CHANGED } from '../../shared/account/sign-in-changed.ts';
import { UserError } from '../../shared/user-error.ts';

/** In place of a token, the page gets its cookie. */
type ForPage<Out> = Out extends SignedIn ? { readonly user: AccountRecord } : Out;

/** What is refused fails, with a German text for the user. */
export type Ask = <Name extends keyof AccountActions>(
  action: Name,
  fields: AccountActions[Name]['in'],
) => Promise<ForPage<AccountActions[Name]['out']>>;

/** The browser's cookie isn't the one that this page knows. */
export const isSignInChanged = (error: unknown): boolean =>
  error instanceof UserError && (error.status === 401 || error.message === SIGN_IN_CHANGED);

const askServer = openAskByFetch();

/** `me` tells the page's word, anew after every sign-in. */
export const ask = ((action, fields) => askServer('auth.php', { ...fields, action })) as Ask;

/** The same way, in the words of the passkeys' forms. */
export const passkeysBy = (by: Ask): AskPasskeys =>
  (({ action, ...fields }) => by(action, fields as never)) as AskPasskeys;
