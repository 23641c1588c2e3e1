// Unlocks the console for this sign-in: by a passkey, the authenticator's code, or a recovery code.

import { html, nothing, render } from 'lit-html';
import { supportedHost } from '../../../../page/account/passkey-ceremony.ts';
import { wishForCursor } from '../../../../page/kit/cursor.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { note } from '../blocks/note.ts';
import { codeForm, recoveryForm } from './code-forms.ts';
import { deviceButton, passkeyHelp, usable } from './devices.ts';
import { type Answer, messageLine, passkeysOf, type Request, type Status, unlocksByCode } from './parts.ts';

export interface Controller {
  dispose(): void;
  /** Refuses to draw the form anew: a poll would disturb whoever types a code. */
  refresh(): false;
}

export interface ChallengeOptions {
  readonly request: Request;
  onVerified?(answer: Answer): unknown;
  readonly status?: Status;
  readonly offerPasskey?: boolean;
}

const LASTS =
  'Die Freigabe gilt bis zu acht Stunden für diese Sitzung. Ein neuer Login oder eine Passwortänderung benötigt eine neue Bestätigung.';
const ONCE = ' Ein schon benutzter Authenticator-Code wird nicht erneut angenommen.';

/**
 * Whether the second factor was reset meanwhile: nobody has a code for it any more, and whoever asked sets up a new
 * one.
 */
const isGone = ({ twoFactor }: Answer) => twoFactor?.enabled === false;

/** Where the cursor goes: to the first way in that there is. */
const FIRST = ['[data-passkey]', '[name=code]', 'a, summary'];

export async function challenge(host: HTMLElement, options: ChallengeOptions): Promise<Controller> {
  const { request, onVerified, offerPasskey = true } = options;
  const wish = wishForCursor();
  let disposed = false;
  const clear = () => render(nothing, host);
  const controller: Controller = {
    dispose() {
      disposed = true;
      clear();
    },
    refresh: () => false,
  };
  // Without an answer about the account, both codes are offered.
  const knownStatus = options.status ?? (await request('admin-twofactor-status').catch(() => undefined))?.twoFactor;
  if (disposed) return controller;
  const status = knownStatus ?? {};

  async function verify(fields: object): Promise<void> {
    const answer = await request('admin-twofactor-verify', fields).catch(async (error): Promise<Answer> => {
      // The console may be unlocked already, and only the answer was lost: no code counts twice.
      const now = await request('admin-twofactor-status').catch(() => undefined);
      if (now?.twoFactor && (now.twoFactor.required === false || isGone(now))) return now;
      throw error;
    });
    if (disposed) return;
    if (answer.twoFactor?.required && !isGone(answer))
      throw UserError.of('Die Sicherheitsprüfung ist noch nicht abgeschlossen.');
    clear();
    await onVerified?.(answer);
  }

  function passkey(): unknown {
    if (!offerPasskey) return nothing;
    if (!usable() || !status.passkeysAvailable || passkeysOf(status).length === 0) {
      return status.passkeyOnly || !supportedHost() ? passkeyHelp(status, true) : nothing;
    }
    return deviceButton({ request }, 'Mit Passkey entsperren', {
      action: 'admin-twofactor-verify',
      operation: 'verify',
      look: 'main big',
      done: (proof) => verify({ passkeyOperation: 'verify-finish', ...proof }),
    });
  }

  const byCode = unlocksByCode(status);
  const title = byCode ? 'Kein Zugriff auf den Authenticator?' : 'Kein Zugriff auf den Passkey?';
  const hasCodes = !knownStatus || (status.recoveryRemaining ?? 0) > 0;
  render(
    html`<section class="panel unlock"><h2 class="sr">Control Room entsperren</h2>${messageLine()}
      <p>Bestätige den persönlichen Schutz für diese angemeldete Sitzung.</p>
      ${passkey()}
      ${byCode ? codeForm({ seats: true, submit: (code) => verify({ code }) }) : nothing}
      ${hasCodes ? recoveryForm(title, (recoveryCode) => verify({ recoveryCode })) : nothing}
      ${note(byCode ? LASTS + ONCE : LASTS)}</section>`,
    host,
  );
  wish.give(FIRST.map((selector) => host.querySelector<HTMLElement>(selector)).find(Boolean));
  return controller;
}
