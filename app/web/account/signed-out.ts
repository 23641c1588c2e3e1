// The account page of who isn't signed in: the same form as in the app.
import { html, type TemplateResult } from 'lit-html';
import { t } from '../../desktop/ui/i18n/runtime.ts';
import type { AskSignIn } from '../../shared/page/account/asking.ts';
import { createSignInForm } from '../../shared/page/account/sign-in-form.ts';
import { headingOf, type Mode } from '../../shared/page/account/sign-in-place.ts';
import { statusLine } from '../../shared/page/kit/status.ts';
import { ask } from './ask.ts';

export interface SignedOut {
  draw(): TemplateResult;
  close(): void;
}

export function openSignedOut(given: { readonly mode: Mode; redraw(): void; signedIn(): unknown }): SignedOut {
  const { mode, redraw, signedIn } = given;
  const element = () => document.getElementById('account-form') as HTMLElement;
  const form = createSignInForm({ ask: ask as unknown as AskSignIn, element, redraw, signedIn }, mode);
  return {
    close: form.close,
    draw: () => html`<main class="sign-in">
      <header><h1 id="account-heading">${headingOf(form.place)}</h1></header>
      <form id="account-form" novalidate @submit=${form.submit}>
        ${form.fields()}
        <footer>${form.buttons()}${statusLine(form.status)}
          <p class="note">${t('Deine E-Mail-Adresse bleibt privat. Melde dich per E-Mail-Code oder mit deinem Passwort an.')}</p></footer>
      </form></main>`,
  };
}
