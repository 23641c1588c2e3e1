import { html } from 'lit-html';
import { mountManagement } from '../../../page/account/passkey-management.ts';
import { passwordForm } from '../../../page/account/security-forms.ts';
import { openForm } from '../../../page/kit/form.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { passkeysBy } from '../ask.ts';
import { type AccountPage, item, type OpenSection } from '../section.ts';
import { openAuthenticator } from './authenticator.ts';

export const openSecurity: OpenSection = (page) => {
  const passkeys = document.createElement('div');
  // The passkeys draw themselves once their place stands in the page.
  queueMicrotask(() => mountManagement(passkeys, { request: passkeysBy(page.ask), user: page.user }));
  const authenticator = openAuthenticator(page);
  return {
    heading: t('Anmeldung & Sicherheit'),
    id: 'account-security',
    items: () => html`${password(page)}${authenticator()}${passkeys}`,
  };
};

function password(page: AccountPage) {
  const changed = () => {
    toast(t('Dein neues Passwort gilt. Alle anderen Geräte sind abgemeldet.'));
    void page.refresh();
  };
  return item({
    id: 'account-password-settings',
    heading: t('Passwort'),
    text: t('Eine Änderung meldet alle anderen Geräte ab.'),
    act: html`<button type="button" class="btn line" aria-label=${t('Passwort ändern')}
      @click=${() => openForm(passwordForm(page.manage, changed))}>${t('Ändern')}</button>`,
  });
}
