// The parts of the sign-in form. Everything is always there, and hidden where it isn't asked for: people who go back to
// their registration find what they typed.
import { html, nothing, type TemplateResult } from 'lit-html';
import { EMAIL_LENGTH, PASSWORD_CHARACTERS, USER_NAME_PATTERN } from '../../shared/account/account-limits.ts';
import { MAIL_ADDRESS_PATTERN } from '../../shared/account/mail-addresses.ts';
import { choices } from '../kit/choices.ts';
import { codeField } from '../kit/code-field.ts';
import { icon } from '../kit/icon.ts';
import { label } from '../kit/label.ts';
import { passwordField } from '../kit/password-field.ts';
import { t } from '../texts.ts';
import { type AskAddresses, suggestAddresses } from './address-suggestions.ts';
import { addressFields, birthField, nameFields } from './personal-fields.ts';
import {
  captionOf,
  hasPassword,
  isNewPassword,
  isRegistering,
  type Method,
  type Mode,
  type Place,
} from './sign-in-place.ts';
import { textField } from './text-field.ts';

export interface SignInNow {
  readonly place: Place;
  /** The address that stands in the form at first. */
  readonly email: string;
  readonly smsAvailable: boolean;
  readonly busy: boolean;
  /** How many seconds it takes until another code may be asked for. */
  readonly secondsLeft: number;
  readonly quickest?: (() => unknown) | undefined;
  /** The fields about the institution that a new member speaks for. */
  readonly institution: Node;
  readonly addresses: AskAddresses;
}

export interface SignInActions {
  choose(mode: Mode): void;
  chooseMethod(method: Method): void;
  forgot(): void;
  back(): void;
  resend(): unknown;
  /** Somebody has typed into the code's field. */
  typed(): void;
  /** These two are there only where the host has them. */
  readonly passkey: (() => unknown) | undefined;
  readonly browser: (() => unknown) | undefined;
}

export function signInFields(now: SignInNow, actions: SignInActions): TemplateResult {
  const { place } = now;
  const { mode, step, elsewhere } = place;
  const registering = isRegistering(place);
  return html`${choices({
    look: 'lines',
    label: t('Konto'),
    options: [
      { value: 'login', label: t('Anmelden'), id: 'account-login-tab' },
      { value: 'register', label: t('Konto erstellen'), id: 'account-register-tab' },
    ],
    chosen: mode === 'reset' ? undefined : mode,
    panel: 'account-fields',
    choose: actions.choose,
  })}
  <div id="account-fields" role="tabpanel" aria-label=${captionOf(place)} class="fields ${registering ? 'registering' : ''}"
    ${suggestAddresses(registering ? now.addresses : undefined)}>
    ${methods(now, actions)}
    <p class="note" ?hidden=${!elsewhere}>${t('Wähle im Browser zwischen E-Mail-Code, Passwort und Passkey. E-Mail-Code und Passwort kannst du zusätzlich mit einer Authenticator-App schützen.')}</p>
    ${now.institution}
    ${textField({
      id: 'account-username',
      name: 'username',
      label: t('Benutzername'),
      autocomplete: 'nickname',
      className: 'w3',
      hidden: !registering,
      required: true,
      autofocus: true,
      // Phones write a blank after a word that they proposed.
      pattern: `${USER_NAME_PATTERN} *`,
      maxlength: 24,
      rule: t(
        'Bitte einen Benutzernamen mit 3 bis 24 Zeichen wählen: Buchstaben von a bis z ohne Akzente, Ziffern und, nach dem ersten Zeichen, auch _ . und -',
      ),
    })}
    ${textField({
      id: 'account-email',
      name: 'email',
      label: t('E-Mail-Adresse'),
      value: now.email,
      type: 'email',
      autocomplete: mode === 'register' ? 'email' : 'username',
      className: 'w3',
      hidden: step === 'authenticator' || elsewhere,
      required: true,
      readonly: step !== 'entry',
      autofocus: true,
      ...(registering ? { pattern: MAIL_ADDRESS_PATTERN } : {}),
      maxlength: EMAIL_LENGTH,
      rule: t('Bitte eine gültige E-Mail-Adresse eingeben.'),
    })}
    ${code(now, actions)} ${passwords(place)}
    <fieldset ?hidden=${!registering} ?disabled=${!registering}>
      ${birthField('account-reg-')}
      ${nameFields('account-reg-', {}, 'w3')} ${addressFields('account-reg-')}
      <p id="account-required-hint" class="note all">${t('Deine Anschrift ist freiwillig.')}</p>
    </fieldset>
    <label class="account-bot-trap" aria-hidden="true">${t('Dieses Feld bitte leer lassen')}
      <input name="website_confirmation" tabindex="-1" autocomplete="off"></label>
  </div>`;
}

/** The choice of the proof with which somebody signs in. */
function methods({ place, smsAvailable, quickest }: SignInNow, actions: SignInActions): TemplateResult {
  const { mode, method, step } = place;
  const sms = { value: 'sms', label: t('SMS-Code'), id: 'account-method-sms' } as const;
  return html`<div id="account-login-method" class="methods" ?hidden=${mode !== 'login' || step !== 'entry'}>
    ${
      actions.passkey
        ? html`<button type="button" id="account-method-passkey" class="btn line big" @click=${actions.passkey}>${icon('key', 's')}${t('Mit Passkey anmelden')}</button>`
        : nothing
    }
    ${quickest?.() ?? nothing}
    ${choices<Method>({
      look: 'pills',
      label: t('Womit du dich anmeldest'),
      options: [
        { value: 'code', label: t('E-Mail-Code'), id: 'account-method-code' },
        ...(smsAvailable ? [sms] : []),
        { value: 'password', label: t('Passwort'), id: 'account-method-password' },
      ],
      chosen: method,
      choose: actions.chooseMethod,
    })}
    <button type="button" id="account-forgot" class="btn small quiet out"
      @click=${actions.forgot}>${t('Passwort vergessen?')}</button>
    ${method === 'sms' ? html`<p class="note">${t('SMS ist für bestätigte Mobilnummern verfügbar.')}</p>` : nothing}
  </div>`;
}

function code({ place, busy, secondsLeft: seconds }: SignInNow, { typed, resend }: SignInActions): TemplateResult {
  const { mode, method, step } = place;
  const authenticator = step === 'authenticator';
  const mailed = mode === 'login' && method === 'sms' ? t('Code aus deiner SMS') : t('Code aus deiner E-Mail');
  const rest = busy || seconds > 0;
  return html`<div id="account-code-section" ?hidden=${step === 'entry'} @input=${typed}>
    ${codeField({
      id: 'account-code',
      name: 'code',
      label: authenticator ? t('Sechsstelliger Code aus deiner Authenticator-App') : mailed,
      disabled: step === 'entry',
    })}
    <div class="under">
      <p class="note">${
        authenticator
          ? t('Die Bestätigung ist fünf Minuten lang möglich.')
          : t('Der Code gilt 10 Minuten und nur einmal. Bei einem neuen Code ist der vorherige ungültig.')
      }</p>
      <button type="button" id="account-resend" class="btn small line ${seconds ? 'counting' : ''}" ?hidden=${authenticator}
        ?disabled=${rest} @click=${resend}>${
          seconds ? t('Neuer Code in {seconds} s', { seconds }) : t('Neuen Code senden')
        }</button>
    </div>
  </div>`;
}

function passwords(place: Place): TemplateResult {
  const fresh = isNewPassword(place);
  return html`${passwordField({
    id: 'account-password',
    name: 'password',
    label: fresh && place.mode !== 'register' ? t('Neues Passwort') : t('Passwort'),
    autocomplete: fresh ? 'new-password' : 'current-password',
    className: 'w2',
    hidden: !hasPassword(place),
    help: place.mode === 'register' ? { id: 'account-password-help', text: t('Mindestens 10 Zeichen.') } : undefined,
    ...(fresh ? { atLeast: PASSWORD_CHARACTERS, rule: t('Das Passwort braucht mindestens 10 Zeichen.') } : {}),
  })}
  ${passwordField({
    id: 'account-confirm-password',
    name: 'passwordConfirmation',
    label: t('Passwort wiederholen'),
    autocomplete: 'new-password',
    className: 'w2',
    hidden: !fresh,
  })}`;
}

export function signInButtons({ place, busy }: SignInNow, { back, browser }: SignInActions): TemplateResult {
  const { mode, step, elsewhere } = place;
  const begin = html`<button type="button" id="account-browser" class="btn main" autofocus aria-disabled=${busy || nothing}
    @click=${browser}>${label(t('Konto im Browser erstellen ↗'))}</button>`;
  return html`${elsewhere ? begin : nothing}
    <button id="account-submit" class="btn main" ?hidden=${elsewhere} aria-disabled=${busy || nothing}>${captionOf(place)}</button>
    <button type="button" id="account-back" class="btn quiet" ?hidden=${step === 'entry' && mode !== 'reset'}
      @click=${back}>${t('Zurück')}</button>`;
}

export function signInElsewhere({ place }: SignInNow, { browser }: SignInActions, more?: unknown) {
  if (!browser || place.step !== 'entry' || place.elsewhere) return nothing;
  return html`<div class="elsewhere"><button type="button" id="account-browser" class="btn small quiet"
    @click=${browser}>${label(t('Im Browser anmelden ↗'))}</button>${place.mode === 'login' ? more : nothing}</div>`;
}
