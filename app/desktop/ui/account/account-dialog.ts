// The one dialogue about the account: guests sign in or register, and who is signed in finds what is theirs.
import type { SavedLogin } from '../../../shared/account/account-requests.ts';
import type { Mode } from '../../../shared/page/account/sign-in-place.ts';
import { request } from '../bridge.ts';
import { appState } from '../state.ts';
import { openSignIn } from './sign-in-dialog.ts';
import { openYourAccount } from './your-account.ts';

let asking = false;

export async function openAccount(mode: Mode = 'login'): Promise<void> {
  const dialog = document.getElementById('account-dialog') as HTMLDialogElement;
  if (asking || dialog.open) return;
  asking = true;
  // Before it opens: nothing moves under the pointer.
  const saved = await request('saved-login').catch(() => undefined);
  asking = false;
  show(mode, saved);
}

function show(mode: Mode, saved: SavedLogin | undefined, email?: string): void {
  const { account, accountSessionExpired: expired = false } = appState() ?? {};
  if (account && !expired && email === undefined) {
    openYourAccount({ account, saved, signInAgain: (address = '') => show('login', saved, address) });
  } else {
    openSignIn({ mode, saved, expired: expired || email !== undefined, email });
  }
}
