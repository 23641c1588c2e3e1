// The account page: registering, signing in, and all that concerns one's account.
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { t, tAny } from '../../desktop/ui/i18n/runtime.ts';
import type { AccountRecord } from '../../shared/account/account-record.ts';
import type { AskManage } from '../../shared/page/account/asking.ts';
import type { Mode } from '../../shared/page/account/sign-in-place.ts';
import { failed, loading } from '../../shared/page/kit/states.ts';
import { toast } from '../../shared/page/kit/toast.ts';
import type { UserError } from '../../shared/user-error.ts';
import { startLanguage } from '../language.ts';
import { siteFoot, siteHead } from '../site-frame.ts';
import { ask } from './ask.ts';
import { openSignedIn } from './signed-in.ts';
import { openSignedOut, type SignedOut } from './signed-out.ts';

const dark = matchMedia('(prefers-color-scheme: dark)');
const showTheme = () => (document.documentElement.dataset.theme = dark.matches ? 'dark' : 'light');
dark.addEventListener('change', showTheme);
showTheme();
startLanguage();

const wished = new URLSearchParams(location.search).get('mode');
let mode: Mode = wished === 'register' || wished === 'reset' ? wished : 'login';
const content = document.getElementById('page') as HTMLElement;

let user: AccountRecord | undefined;
let signedOut: SignedOut | undefined;
let main = (): TemplateResult => html`<main>${loading()}</main>`;

function redraw(): void {
  const leave = html`<button type="button" id="account-logout" class="btn line" @click=${signOut}>${t('Abmelden')}</button>`;
  document.title = `${t('Dein Konto')} · Tivora`;
  render(html`${siteHead(user ? leave : nothing)}${main()}${siteFoot()}`, content);
}

async function signOut(): Promise<void> {
  try {
    await ask('logout', {});
  } catch (error) {
    if ((error as UserError).status !== 401) return toast(tAny((error as Error).message), { tone: 'bad' });
  }
  await refresh();
}

/** Asks who is signed in. The same person's page stays as it is. */
async function refresh(): Promise<void> {
  try {
    const before = user?.id;
    ({ user } = await ask('me', {}));
    if (user.id !== before) enter();
  } catch (error) {
    if ((error as UserError).status === 401) leave();
    else main = () => html`<main>${failed(tAny((error as Error).message), refresh)}</main>`;
  }
  redraw();
}

function enter(): void {
  signedOut?.close();
  signedOut = undefined;
  main = openSignedIn({
    get user() {
      return user as AccountRecord;
    },
    ask,
    manage: ask as unknown as AskManage,
    redraw,
    refresh,
  });
}

function leave(): void {
  user = undefined;
  if (signedOut) return;
  signedOut = openSignedOut({ mode, redraw, signedIn: refresh });
  main = signedOut.draw;
  // Who signs out comes back by signing in.
  mode = 'login';
}

redraw();
await refresh();
document.getElementById(location.hash.slice(1))?.scrollIntoView();
