// Opens the account page for the app's pages: guests sign in there, and members find their settings.
import type { BrowserSignInAnswer } from '../../shared/account/account-requests.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import { captureAccount } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, unchecked } from '../windows/handlers.ts';
import { accountBrowserUrl } from './account-page-address.ts';
import type { BrowserAccount, OpenInApp } from './browser-account.ts';

export interface AccountPageParts {
  readonly config: AppSettings;
  readonly browser: BrowserAccount;
  openAddress(url: string): Promise<void>;
  openInApp: OpenInApp;
  /** Gives up a sign-in that waits for an authenticator's code. */
  dropStep(): void;
}

const SETTINGS: readonly string[] = ['passkey-manage', 'security', 'email-settings'];

export function createAccountPageRequests(parts: AccountPageParts): HandlersOf<'browser-sign-in'> {
  const { browser, config } = parts;

  async function open(asked: unknown, from: string): Promise<{ readonly ok: boolean } & BrowserSignInAnswer> {
    const given = fieldsOf(asked);
    const mode = String(given.mode ?? 'login');
    const inApp = given.presentation === 'app';
    if (mode === 'passkey-cancel' || inApp || given.presentation === 'browser') {
      if (from !== 'main') throw new UserError('Die Passkey-Anmeldung gehört zum Hauptfenster.');
      if (mode === 'passkey-cancel') {
        browser.cancel(true);
        return { ok: true };
      }
      if (mode !== 'passkey') throw new UserError('Öffne die Passkey-Anmeldung im eigenen Kontodialog.');
      parts.dropStep();
      return browser.begin(mode, inApp ? parts.openInApp : undefined);
    }
    if (!captureAccount(config)) {
      parts.dropStep();
      return browser.begin(mode);
    }
    const address = accountBrowserUrl(config.serverUrl, SETTINGS.includes(mode) ? mode : 'login');
    if (!address.startsWith('https:')) throw new UserError('Bitte einen HTTPS-Server einstellen.');
    await parts.openAddress(address);
    return { ok: true };
  }

  return { 'browser-sign-in': unchecked((asked, from) => answer(() => open(asked, from))) };
}
