// What the views of the second factor share: how they ask, what the server's status means, and a line for what went
// wrong. A view is drawn as a whole each time: nothing of an earlier one is left in it, no code and no message.
import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../../../page/kit/failure.ts';
import type { PasskeyQuestion } from '../../../../shared/account/passkey-actions.ts';
import type { AuthenticatorSetup, FactorActions, TwoFactorStatus } from '../../../../shared/console/factor-actions.ts';
import type { Page } from '../page.ts';

/** The server's status. An older server may leave some of it out. */
export interface Status extends Partial<TwoFactorStatus> {
  /** Whether this is the test account of an isolated preview. */
  readonly testAccount?: boolean;
}

export interface Answer extends Partial<PasskeyQuestion> {
  readonly twoFactor?: Status;
  readonly setup?: AuthenticatorSetup;
  readonly recoveryCodes?: readonly string[];
}
export type Request = (action: keyof FactorActions, fields?: object) => Promise<Answer>;

export const requestBy =
  (ask: Page['ask']): Request =>
  (action, fields = {}) =>
    ask(action, fields as never) as Promise<object>;

export interface FactorView {
  readonly status: Status;
  readonly request: Request;
  /** Draws the view anew after a change, and tells whoever shows it. */
  changed(): Promise<void>;
  redraw(): Promise<void>;
}

/** Whether the authenticator's code unlocks the console after a sign-in. */
export const unlocksByCode = ({ authenticatorEnabled, enabled }: Status): boolean =>
  authenticatorEnabled ?? enabled ?? true;

export const passkeysOf = ({ passkeys }: Status): NonNullable<Status['passkeys']> =>
  Array.isArray(passkeys) ? passkeys : [];

export const managesByCode = (status: Status): boolean =>
  status.passkeyManagementRequiresAuthenticator ?? unlocksByCode(status);

/** Whether a code confirms changes to passkeys. The first passkey always needs one: there is no other to confirm it. */
export const confirmsByCode = (status: Status): boolean => managesByCode(status) || passkeysOf(status).length === 0;

export const hasNames = ({ passkeyManagementRequiresAuthenticator: mode }: Status): boolean =>
  typeof mode === 'boolean';

/** The line for failures. It stands first in whatever holds forms and buttons, so that `tell` finds it. */
export const messageLine = (): TemplateResult => html`<div class="status err" role="alert"></div>`;

/** Shows a text in the nearest message line above the element. */
export function tell(element: Element, text: string): void {
  for (let place = element.parentElement; place; place = place.parentElement) {
    const line = place.querySelector(':scope > .status[role=alert]');
    if (!line) continue;
    line.textContent = text;
    if (text) line.scrollIntoView({ block: 'nearest' });
    return;
  }
}

/**
 * A button's handler: the button rests while it works. The second click of a double click may already meet what comes
 * next, and doesn't count.
 */
export const whileBusy =
  (work: () => Promise<unknown>) =>
  async (event: Event): Promise<void> => {
    if ((event as MouseEvent).detail > 1) return;
    const button = event.currentTarget as HTMLButtonElement;
    button.disabled = true;
    tell(button, '');
    try {
      await work();
    } catch (error) {
      tell(button, failureText(error, 'Die Sicherheitsprüfung ist momentan nicht verfügbar.'));
    } finally {
      button.disabled = false;
    }
  };
