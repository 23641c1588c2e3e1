// The account dialogue of a guest: the shared sign-in form, and the password that may be kept on this computer.

import { html, nothing, type TemplateResult } from 'lit-html';
import { appealButton } from '../../../page/account/appeal-dialog.ts';
import { createSignInForm } from '../../../page/account/sign-in-form.ts';
import { ageOf, headingOf, type Mode, type Place, type Waiting } from '../../../page/account/sign-in-place.ts';
import { wishForCursor } from '../../../page/kit/cursor.ts';
import { type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { keepTyped } from '../../../page/kit/form.ts';
import { icon } from '../../../page/kit/icon.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { BrowserSignIn, SavedLogin } from '../../../shared/account/account-requests.ts';
import { askSignIn, done } from '../ground/asking.ts';
import { request } from '../ground/bridge.ts';
import { sayAfterReload } from './after-reload.ts';
import { openAppeal } from './appeal.ts';

/** The last code that was asked for here. People close the dialogue to read their mail, and come back with it. */
let lastCode: Waiting | undefined;

/** Somebody who asks for a new account, or for another address, begins there. */
const codeFor = (mode: Mode, email = lastCode?.email) =>
  lastCode && mode === 'login' && email === lastCode.email && ageOf(lastCode) < lastCode.endsAfter
    ? lastCode
    : undefined;

export interface SignInWishes {
  readonly mode: Mode;
  readonly saved: SavedLogin | undefined;
  /** The last sign-in has ended. */
  readonly expired: boolean;
  readonly email?: string | undefined;
  /** The guest was about to write a post, which waits for the sign-in. */
  readonly forPost?: boolean;
}

export function openSignIn({ mode, saved: savedAtOpening, expired, email, forPost = false }: SignInWishes): void {
  const element = document.getElementById('account-dialog') as HTMLDialogElement;
  function fillIn(mail: string): HTMLInputElement | null {
    const field = element.querySelector<HTMLInputElement>('#account-email');
    if (field) field.value = mail;
    return field;
  }
  let saved = savedAtOpening;
  let dialog: OpenDialog | undefined;

  const form = createSignInForm(
    {
      element: () => element,
      redraw() {
        // Anyone who comes back with a code clicks anywhere in the window: that must not close the dialogue.
        if (form.place.step !== 'entry') element.dataset.explicitClose = 'true';
        dialog?.redraw();
      },
      quickest: () => (saved?.email ? savedButton(saved.email) : nothing),
      async ask(action, fields) {
        // Where nobody could choose, as while a keyring is locked, a password that is kept stays.
        const remember = element.querySelector<HTMLInputElement>('#account-remember:enabled');
        const own = action === 'login' && remember ? { rememberPassword: remember.checked } : {};
        const answer = await askSignIn(action, { ...fields, ...own });
        // Anyone who closes the dialogue meanwhile is signed in all the same.
        if ('credentialSaved' in answer) welcome(answer.credentialSaved);
        return answer;
      },
      signedIn: () => dialog?.close(),
      passkey: signInWithPasskey,
      browser: (at) => openElsewhere({ mode: at }),
      keep(code) {
        lastCode = code;
      },
      browserRegistration: true,
    },
    mode,
    codeFor(mode, email),
  );

  async function openElsewhere(wish: BrowserSignIn): Promise<void> {
    await done(request('browser-sign-in', wish));
    dialog?.close();
    // The browser may open behind this window: without a message, nothing would seem to have happened.
    const text =
      wish.mode === 'register'
        ? t('Die Registrierung ist im Browser geöffnet.')
        : t('Die Anmeldung ist im Browser geöffnet.');
    toast(text, { longer: true });
  }
  async function signInWithPasskey(signal: AbortSignal): Promise<boolean> {
    const giveUp = () => void request('browser-sign-in', { mode: 'passkey-cancel' }).catch(() => {});
    signal.addEventListener('abort', giveUp);
    try {
      const { user } = await done(request('browser-sign-in', { mode: 'passkey', presentation: 'app' }));
      if (user) welcome(false);
      return user !== undefined;
    } finally {
      signal.removeEventListener('abort', giveUp);
    }
  }
  const passkeyElsewhere = () =>
    html`<button type="button" id="account-passkey-browser" class="btn small quiet"
      @click=${() => form.leave(() => openElsewhere({ mode: 'passkey', presentation: 'browser' }))}>${t('Mit Passkey im Browser anmelden')}${icon('ext', 'xs')}</button>`;

  const savedButton = (mail: string) =>
    html`<button type="button" id="account-saved-login" class="btn line big wraps" @click=${useSaved}>${icon('key', 's')}
      <span>${t('Mit gespeichertem Passwort anmelden · {email}', { email: mail })}</span></button>`;
  async function useSaved(): Promise<void> {
    const { email: before = '' } = saved ?? {};
    const wish = wishForCursor();
    await form.enter(async () => {
      const answer = await done(request('use-saved-login'));
      if ('credentialSaved' in answer) welcome(false);
      return answer;
    });
    if (dialog?.signal.aborted || form.place.step !== 'entry') return;
    saved = await request('saved-login').catch(() => saved);
    dialog?.redraw();
    // The saved password no longer fitted and was forgotten, and the button that had the focus went with it.
    if (!saved?.saved) wish.give(fillIn(before));
  }

  const intro = () => {
    if (forPost) return t('Melde dich an. Danach öffnet sich dein Beitrag zur gewählten Seite.');
    return expired && form.place.mode === 'login'
      ? t('Deine Anmeldung ist abgelaufen. Melde dich erneut an.')
      : t('Im Webseiten-Chat bist du auch als Gast dabei. Mit einem Konto kannst du im Second Layer mitgestalten.');
  };

  dialog = openDialog({
    into: 'account-dialog',
    className: 'sign-in',
    above: t('DEIN TIVORA-KONTO'),
    heading: () => headingOf(form.place),
    intro: () => html`<p id="account-intro" class="intro">${intro()}</p>`,
    submit: form.submit,
    body: () => html`${form.fields()} ${rememberBox(form.place, saved?.available === true)}`,
    foot: ({ close }) => html`${form.buttons()}
      <button type="button" class="btn quiet out" ?hidden=${isDetour(form.place)} @click=${close}>${t('Als Gast fortfahren')}</button>
      ${statusLine(form.status)} ${form.elsewhere(passkeyElsewhere())}
      <p class="note">${t('Deine E-Mail-Adresse bleibt privat. Melde dich per E-Mail-Code oder mit deinem Passwort an.')}</p>
      <div class="elsewhere">${appealButton(openAppeal)}</div>`,
  });
  // Other modules look for this id to learn whether somebody is signing in.
  element.querySelector('form')?.setAttribute('id', 'account-form');
  keepTyped(dialog);
  dialog.signal.addEventListener('abort', form.close);
  if (email) fillIn(email);
}

const welcome = (credentialSaved: boolean) =>
  sayAfterReload(
    credentialSaved ? 'Du bist angemeldet. Dein Passwort wurde sicher gespeichert.' : 'Du bist angemeldet.',
  );

/** Whether the step leads back to the sign-in, from where one can also go on as a guest. */
const isDetour = ({ mode, step }: Place) => step === 'authenticator' || mode === 'reset';

/** Stands beside the password's field only: its tick goes when that field goes. */
function rememberBox({ mode, method, step }: Place, available: boolean): TemplateResult | typeof nothing {
  if (mode !== 'login' || step !== 'entry' || method !== 'password') return nothing;
  return html`<label class="check"><input type="checkbox" id="account-remember" ?disabled=${!available}>
    <span>${t('Passwort auf diesem Computer sicher speichern')}</span>
    <span class="note">${
      available
        ? t(
            'Nur nach erfolgreicher Anmeldung und deiner Auswahl: verschlüsselt durch den Passwortspeicher des Betriebssystems. Auf gemeinsam genutzten Computern ausgeschaltet lassen.',
          )
        : t('Der sichere Betriebssystemspeicher ist momentan nicht verfügbar.')
    }</span></label>`;
}
