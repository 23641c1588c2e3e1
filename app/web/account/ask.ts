// The page's way to the account endpoint. The browser keeps the sign-in itself; no script of ours ever sees it.

import type { AskPasskeys } from '../../page/account/passkeys.ts';
import type { AccountActions, SignedIn } from '../../shared/account/account-actions.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import { SIGN_IN_CHANGED } from '../../shared/account/sign-in-changed.ts';
import { isRecord } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';

const TIMEOUT = 20_000;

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

/** Shows that it is this page that asks, and none of others. `me` tells it, anew after every sign-in. */
let word = '';

export const ask: Ask = async (action, fields) => {
  const headers: Record<string, string> = { 'Content-Type': 'application/json', 'X-Tivora-Browser': '1' };
  if (word) headers['X-Tivora-CSRF'] = word;
  const request = { method: 'POST', headers, body: JSON.stringify({ ...fields, action }), redirect: 'error' } as const;
  const response = await fetch('auth.php', { ...request, signal: AbortSignal.timeout(TIMEOUT) }).catch(() => undefined);
  if (!response) throw new UserError('Server nicht erreichbar.');
  const said: unknown = await response.json().catch(() => undefined);
  if (!isRecord(said) || said.ok !== true) {
    const reason = isRecord(said) && typeof said.error === 'string' ? said.error : 'Bitte erneut versuchen.';
    throw UserError.of(reason, { status: response.status });
  }
  if (typeof said.csrf === 'string') word = said.csrf;
  return said as never;
};

export const askPasskeys = (({ action, ...fields }) => ask(action, fields as never)) as AskPasskeys;
