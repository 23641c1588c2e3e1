// What needs the password once more stands on the account page, in the user's own browser.
import type { BrowserSignIn } from '../../../shared/account/account-requests.ts';
import { done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';

export async function openAccountSecurity(mode: BrowserSignIn['mode'] = 'security'): Promise<void> {
  await done(request('browser-sign-in', { mode }));
}
