// Passkeys of the console work at one address only. Everywhere else, also in the app's own window, the page names it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { answerOf, available, supportedHost } from '../../../../page/account/passkey-ceremony.ts';
import type { PasskeyAnswer, PasskeyQuestion } from '../../../../shared/account/passkey-actions.ts';
import { PRODUCT_HOST } from '../../../../shared/build-settings.ts';
import type { FactorActions } from '../../../../shared/console/factor-actions.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { note } from '../blocks/note.ts';
import { host } from '../host.ts';
import { type FactorView, type Request, type Status, whileBusy } from './parts.ts';

const SECURITY = `https://${PRODUCT_HOST}/control-room/?page=security#security`;

const REASONS: Readonly<Record<string, string>> = {
  AbortError: 'Der Passkey wurde nicht bestätigt. Du kannst es erneut versuchen.',
  NotAllowedError: 'Der Passkey wurde nicht bestätigt. Du kannst es erneut versuchen.',
  InvalidStateError: 'Dieser Passkey ist bereits eingerichtet.',
};

/** Why a passkey wasn't given, in words for readers: browsers tell it only by the error's name. */
function reasonOf(error: unknown): string {
  const { name = '', message = '' } = (error ?? {}) as Partial<Error>;
  if (message === 'PASSKEY_NOT_RETURNED') return 'Der Passkey-Dialog wurde geschlossen.';
  return REASONS[name] ?? (message || 'Die Passkey-Prüfung ist derzeit nicht verfügbar.');
}

/** Lets the device answer a question, with a new passkey or with one that it has. */
export async function ceremony(act: 'create' | 'get', question: Partial<PasskeyQuestion>): Promise<PasskeyAnswer> {
  const { publicKey = {}, challengeToken = '' } = question;
  try {
    return { challengeToken, credential: await answerOf(act, publicKey) };
  } catch (error) {
    throw UserError.of(reasonOf(error), { cause: error });
  }
}

export const usable = (): boolean => !host.offline && available();

/** Asks the server for a question, and lets a passkey answer it. */
export const proof = async (
  request: Request,
  action: keyof FactorActions,
  passkeyOperation: string,
  fields: object = {},
): Promise<PasskeyAnswer> => ceremony('get', await request(action, { ...fields, passkeyOperation }));

export interface DeviceButton {
  readonly action: keyof FactorActions;
  /** The operation without its ending: the server's question for it ends in `-options`. */
  readonly operation: string;
  readonly fields?: () => object;
  readonly look?: string;
  done(proof: PasskeyAnswer): Promise<unknown>;
}

export const deviceButton = (
  { request }: Pick<FactorView, 'request'>,
  words: string,
  { action, operation, fields = () => ({}), look = 'line', done }: DeviceButton,
): TemplateResult => {
  const work = async () => done(await proof(request, action, `${operation}-options`, fields()));
  return html`<button type="button" class="btn ${look}" data-passkey @click=${whileBusy(work)}>${words}</button>`;
};

function elsewhere(unlocking: boolean): TemplateResult {
  const [what, words] = unlocking
    ? ['Entsperre den Control Room dort mit deinem Passkey.', 'Control Room mit Passkey im Browser öffnen']
    : [
        'Öffne dort „Sicherheit“, um deinen Passkey einzurichten oder die Authenticator-App umzustellen.',
        'Passkey-Einstellungen im Browser öffnen',
      ];
  return html`<div class="elsewhere-passkey">${note(`Passkeys für den Control Room sind an ${PRODUCT_HOST} gebunden. ${what}`)}
    <a class="btn line" href=${SECURITY} target="_blank" rel="noopener noreferrer">${words}</a></div>`;
}

export function passkeyHelp({ passkeyOnly }: Status, unlocking = false): TemplateResult | typeof nothing {
  if (host.offline) return note('Passkey-Einstellungen benötigen eine Onlineverbindung zum Control Room.');
  if (!supportedHost()) return elsewhere(unlocking);
  if (!available()) {
    return note(
      'Dieser Browser stellt keine Passkey-Funktion bereit. Öffne die Sicherheitseinstellungen in einem Browser mit Passkey-Unterstützung.',
    );
  }
  return passkeyOnly
    ? note(
        'Der Server hat die Passkey-Funktion für diese Sitzung gerade nicht bestätigt. Prüfe die Verbindung oder entsperre den Control Room mit einem gespeicherten Wiederherstellungscode.',
      )
    : nothing;
}
