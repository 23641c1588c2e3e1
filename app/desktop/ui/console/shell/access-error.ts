// Failures that only a new sign-in, or the second factor, can mend.
import { MAKER_HOST } from '../../../../shared/build-settings.ts';

export interface AccessError {
  readonly secondFactor: boolean;
  readonly login: boolean;
}

const SECURITY = new RegExp(`https://${MAKER_HOST.replaceAll('.', '\\.')}/control-room/#security\\b`);
const LOGIN = /Anmeldung (ist )?(abgelaufen|erforderlich)|Bitte (zuerst |erneut )?anmelden/i;

/** What a failure, as an error or as a reply, asks for. Older servers said it in words. */
export function accessError(failure: unknown): AccessError {
  const { status, code, message, error } = (failure ?? {}) as Readonly<Record<string, unknown>>;
  const number = Number(status ?? code);
  const text = String(message ?? error ?? '');
  return {
    secondFactor: number === 428 || (SECURITY.test(text) && /Authenticator|Zwei-Faktor/i.test(text)),
    login: number === 401 || LOGIN.test(text),
  };
}
