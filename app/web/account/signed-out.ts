// The account page for people who aren't signed in: the same form as in the app.
import { html, nothing, type TemplateResult } from 'lit-html';
import type { AskSignIn } from '../../page/account/asking.ts';
import { available } from '../../page/account/passkey-ceremony.ts';
import { login } from '../../page/account/passkeys.ts';
import { createSignInForm } from '../../page/account/sign-in-form.ts';
import { hasPassword, headingOf, isRegistering, type Mode, type Place } from '../../page/account/sign-in-place.ts';
import type { Field } from '../../page/kit/sending.ts';
import { statusLine } from '../../page/kit/status.ts';
import { t } from '../../page/texts.ts';
import { type Ask, passkeysBy } from './ask.ts';
import type { HandOff } from './hand-off.ts';
import { keepMailStep, mailStep } from './mail-step.ts';

export interface SignedOut {
  draw(): TemplateResult;
  close(): void;
}

interface SignedOutParts {
  readonly ask: Ask;
  readonly mode: Mode;
  readonly handOff: HandOff | undefined;
  redraw(): void;
  signedIn(): unknown;
}

export function openSignedOut({ ask, mode, handOff, redraw, signedIn }: SignedOutParts): SignedOut {
  const element = () => document.getElementById('account-form') as HTMLElement;
  const { signIn, registration } = mailStep();
  const passkey = (signal: AbortSignal) => login(passkeysBy(ask), signal).then(() => true);
  const form = createSignInForm(
    {
      ask: ask as unknown as AskSignIn,
      element,
      redraw,
      signedIn,
      ...(available() ? { passkey } : {}),
      keep: (signIn) => keepMailStep(signIn ? { signIn } : {}),
    },
    registration ? 'register' : mode,
    signIn,
  );
  // The form can be filled in once it is drawn.
  if (registration) queueMicrotask(() => fillIn(element(), registration));
  const keepTyped = () => {
    if (isRegistering(form.place)) keepMailStep({ registration: typedIn(element()) });
  };
  return {
    close: form.close,
    draw: () => html`<main class="sign-in">
      <header><h1 id="account-heading">${headingOf(form.place)}</h1>${handOff?.warning() ?? nothing}</header>
      <form id="account-form" novalidate @submit=${form.submit} @change=${keepTyped}>
        ${form.fields()} ${savingNote(form.place)}
        <footer>${form.buttons()}</footer>${statusLine(form.status)}
        <p class="note">${t('Deine E-Mail-Adresse bleibt privat. Melde dich per E-Mail-Code oder mit deinem Passwort an.')}</p>
      </form></main>`,
  };
}

function typedIn(form: HTMLElement): Readonly<Record<string, string>> {
  const fields = form.querySelectorAll<Field>(':is(input, select):enabled:not([type=password], [type=checkbox])');
  return Object.fromEntries(Array.from(fields, ({ name, value }) => [name, value]));
}

function fillIn(form: HTMLElement, typed: Readonly<Record<string, string>>): void {
  for (const [name, value] of Object.entries(typed)) {
    const field = form.querySelector<Field>(`[name="${name}"]`);
    if (!field) continue;
    field.value = value;
    // Anyone who registers for an institution gets more fields by this.
    field.dispatchEvent(new Event('change'));
  }
}

const savingNote = (place: Place) =>
  place.mode === 'login' && place.step === 'entry' && hasPassword(place)
    ? html`<p class="note">${t('Passwort speichern: Dein Browser kann diese Anmeldung in seinem Passwortmanager speichern. Du entscheidest im Browser, ob du das möchtest.')}</p>`
    : nothing;
