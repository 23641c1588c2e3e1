// The settings begin with the account: there people look for it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { failureText } from '../../../page/kit/failure.ts';
import type { OpenForm } from '../../../page/kit/form.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { openAccount } from './account-dialog.ts';
import { supportButton } from './membership.ts';
import { signOut } from './sign-out.ts';

export function accountSettings(state: AppState, form: OpenForm): TemplateResult {
  const { account, accountSessionExpired } = state;
  const open = () => {
    form.close();
    void openAccount();
  };
  const leave = async () => {
    form.say(t('Bitte warten …'));
    await signOut().then(form.close, (error) => form.say(failureText(error), 'bad'));
  };
  return html`<div class="acts">
    <button type="button" id="settings-account" class="btn line" @click=${open}>${
      accountSessionExpired ? t('Erneut anmelden') : t('Konto verwalten / anmelden')
    }</button>
    ${
      account && !accountSessionExpired
        ? html`<button type="button" id="settings-logout" class="btn quiet" @click=${leave}>${t('Von Tivora abmelden')}</button>`
        : nothing
    }
    ${guard([], () => supportButton({ reportError: (text) => form.say(text, 'bad') }))}
  </div>`;
}
