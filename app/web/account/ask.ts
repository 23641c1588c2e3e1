// What the page asks of the account endpoint.

import type { AskPasskeys } from '../../page/account/passkeys.ts';
import { type AskByFetch, fetchAsAnybody, openAskByFetch } from '../../page/ask-by-fetch.ts';
import type { AccountActions, SignedIn } from '../../shared/account/account-actions.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import { SIGN_IN_CHANGED } from '../../shared/account/sign-in-changed.ts';
import { UserError } from '../../shared/user-error.ts';

/** In place of a token, the page gets its cookie. */
type ForPage<Out> = Out extends SignedIn ? { readonly user: AccountRecord } : Out;

/** A refusal fails, with a German text for the user. */
export type Ask = <Name extends keyof AccountActions>(
  action: Name,
  fields: AccountActions[Name]['in'],
) => Promise<ForPage<AccountActions[Name]['out']>>;

/** Whether the browser's cookie isn't the one that this page knows. */
export const isSignInChanged = (error: unknown): boolean =>
  error instanceof UserError && (error.status === 401 || error.message === SIGN_IN_CHANGED);

const askBy = (askServer: AskByFetch) => ((action, fields) => askServer('auth.php', { ...fields, action })) as Ask;

/** Asks for whoever is signed in. `me` tells the page's CSRF token, anew after every sign-in. */
export const ask: Ask = askBy(openAskByFetch());

/** Asks for people who can't sign in: it may be somebody else who is signed in here. */
export const askAsAnybody: Ask = askBy(openAskByFetch({ fetch: fetchAsAnybody }));

/**
 * Asks for this tab's user. Another tab may have signed out, or signed in anew: `follow` brings this one there, or each
 * further try would fail, too.
 */
export const askAndFollow =
  (follow: () => unknown): Ask =>
  async (action, fields) => {
    try {
      return await ask(action, fields);
    } catch (error) {
      if (isSignInChanged(error)) void follow();
      throw error;
    }
  };

/** Asks in the form in which the passkeys' forms do it. */
export const passkeysBy = (by: Ask): AskPasskeys =>
  (({ action, ...fields }) => by(action, fields as never)) as AskPasskeys;
