// The one dialogue about the account: guests sign in or register, and members who are signed in find what is theirs.

import type { Mode } from '../../../page/account/sign-in-place.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { SavedLogin } from '../../../shared/account/account-requests.ts';
import { request } from '../ground/bridge.ts';
import { openSignIn, openYourAccount } from '../ground/dialogues.ts';
import { appState } from '../ground/state.ts';

const EMAIL_KEY = 'tivora-sign-in-again';
const OWNER = 'tivora-page-owner';

const dialog = () => document.getElementById('account-dialog') as HTMLDialogElement | null;
let asking = false;
/** The address of the member who opened the dialogue. When a sign-in ends, the last snapshot may be without it. */
let openedForEmail = '';

/** An address that is given leads to the sign-in, whatever the last snapshot says. */
export async function openAccount(mode: Mode = 'login', email?: string, forPost = false): Promise<void> {
  // A script may ask for the dialogue before the window is drawn.
  if (asking || dialog()?.open !== false) return;
  asking = true;
  // The dialogue opens only when this is known, so that no button comes up later and moves the others.
  const saved = await request('saved-login').catch(() => undefined);
  await show(mode, saved, email, forPost).finally(() => {
    asking = false;
  });
}

async function show(mode: Mode, saved: SavedLogin | undefined, email?: string, forPost = false): Promise<void> {
  const { account, accountSessionExpired: expired = false } = appState() ?? {};
  openedForEmail = account?.email ?? '';
  if (account && !expired && email === undefined) {
    await openYourAccount({
      account,
      saved,
      signInAgain: (address = '') => show('login', saved, address),
      wentToSettings() {
        openedForEmail = '';
      },
    });
  } else {
    await openSignIn({ mode, saved, expired: expired || email !== undefined, email, forPost });
  }
}

/** When a sign-in ends by itself, the page loads anew: anyone who was just here goes on where they were. */
export function openAccountAgain(): void {
  const email = sessionStorage.getItem(EMAIL_KEY);
  sessionStorage.removeItem(EMAIL_KEY);
  const before = sessionStorage.getItem(OWNER);
  const { account, accountSessionExpired } = appState() ?? {};
  sessionStorage.setItem(OWNER, account?.id ?? '');
  if (accountSessionExpired && email !== null) void openAccount('login', email);
  // What the user was just saving is gone from the screen, and not saved: a message says why.
  else if (accountSessionExpired && before) {
    toast(t('Deine Anmeldung ist abgelaufen. Melde dich erneut an.'), { tone: 'bad' });
  }
  window.addEventListener('pagehide', () => {
    if (!dialog()?.open) return;
    const typed = dialog()?.querySelector<HTMLInputElement>('#account-email')?.value;
    sessionStorage.setItem(EMAIL_KEY, typed ?? openedForEmail);
  });
}
