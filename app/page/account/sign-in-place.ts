// Where somebody stands on their way in, and what their page says there.
import type { Text } from '../../shared/texts/sources.ts';
import { t } from '../texts.ts';

export type Mode = 'login' | 'register' | 'reset';
export type Method = 'code' | 'sms' | 'password';

export interface Place {
  readonly mode: Mode;
  /** How somebody signs in; the first two get a code sent. */
  readonly method: Method;
  readonly step: 'entry' | 'code' | 'authenticator';
  /** The account has no password yet: a new one goes along with the code. */
  readonly choosesPassword: boolean;
  /** The account begins in the person's own browser: here is nothing to fill in. */
  readonly elsewhere: boolean;
}

/** A step that waits for a code that is on its way. Without that code, this lets nobody in. */
export interface Waiting {
  readonly place: Place;
  readonly email: string;
  readonly requestId: string;
  readonly message: Text;
  /** As `Date.now()` tells it: a page that is loaded anew knows it, too. */
  readonly sentAt: number;
  /** After how many seconds another code may be asked for, and after how many this one ends. */
  readonly nextAfter: number;
  readonly endsAfter: number;
}

/** How many seconds ago the code was sent. Nobody waits longer because their clock was set back since. */
export const ageOf = ({ sentAt }: Waiting): number => Math.max(0, (Date.now() - sentAt) / 1000);

export const startOf = (mode: Mode, elsewhere = false): Place => ({
  mode,
  method: 'code',
  step: 'entry',
  choosesPassword: false,
  elsewhere,
});

/** The fields of a new account are shown. */
export const isRegistering = ({ mode, step, elsewhere }: Place): boolean =>
  mode === 'register' && step === 'entry' && !elsewhere;

/** A password is typed here. */
export const hasPassword = ({ mode, method, step, choosesPassword, elsewhere }: Place): boolean =>
  choosesPassword ||
  (mode === 'reset'
    ? step === 'code'
    : step === 'entry' && !elsewhere && (mode === 'register' || method === 'password'));

/** The password is a new one, and typed twice. */
export const isNewPassword = (place: Place): boolean =>
  hasPassword(place) && (place.mode !== 'login' || place.choosesPassword);

export function headingOf({ mode, method, step, choosesPassword }: Place): string {
  if (step === 'authenticator') return t('Anmeldung bestätigen.');
  if (mode === 'reset') return step === 'entry' ? t('Passwort vergessen?') : t('Lege dein neues Passwort fest.');
  if (step === 'code') {
    if (choosesPassword) return t('Dein Passwort festlegen.');
    return mode === 'login' && method === 'sms' ? t('Schau in deine SMS.') : t('Ein Blick in dein Postfach.');
  }
  return mode === 'register' ? t('Dein Platz in der Community.') : t('Willkommen zurück.');
}

/** The words of the main button. */
export function captionOf({ mode, method, step, choosesPassword }: Place): string {
  if (step === 'authenticator') return t('Mit Authenticator bestätigen');
  if (mode === 'reset') return step === 'entry' ? t('Code zum Zurücksetzen senden') : t('Neues Passwort speichern');
  if (step === 'code') {
    if (choosesPassword) return t('Passwort festlegen & anmelden');
    return mode === 'register' ? t('Konto bestätigen & anmelden') : t('Mit Code anmelden');
  }
  if (mode === 'register') return t('Konto erstellen & Code senden');
  if (method === 'password') return t('Mit Passwort anmelden');
  return method === 'sms' ? t('Anmeldecode per SMS senden') : t('Anmeldecode senden');
}

/** The server's texts don't say which field they mean, but they name it. */
export function fieldOf(refusal: string, { step }: Place): string | undefined {
  if (step !== 'entry') return refusal.includes('Code') ? 'code' : undefined;
  if (refusal.includes('Benutzername')) return 'username';
  return refusal.includes('Passwort') ? 'password' : undefined;
}
