// A new e-mail address takes two codes: whoever holds only one of the two mailboxes changes nothing.
import { html, type TemplateResult } from 'lit-html';
import { currentPassword, formAnswer } from '../../../page/account/security-forms.ts';
import { textField } from '../../../page/account/text-field.ts';
import { codeField } from '../../../page/kit/code-field.ts';
import { cancel, openForm } from '../../../page/kit/form.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import { EMAIL_LENGTH } from '../../../shared/account/account-limits.ts';
import { MAIL_ADDRESS_PATTERN } from '../../../shared/account/mail-addresses.ts';
import { keepMailStep, mailStep } from '../mail-step.ts';
import { type AccountPage, item } from '../section.ts';

export const emailItem = (page: AccountPage): TemplateResult =>
  item({
    id: 'account-email-settings',
    heading: page.user.email,
    text: page.user.emailVerified
      ? t('Bestätigt. Hierher kommen deine Anmeldecodes.')
      : t('Noch nicht bestätigt. Hierher kommen deine Anmeldecodes.'),
    act: html`<button type="button" class="btn line" aria-label=${t('E-Mail-Adresse ändern')}
      @click=${() => askForAddress(page)}>${t('Ändern')}</button>`,
  });

function askForAddress(page: AccountPage): void {
  openForm({
    heading: t('E-Mail-Adresse ändern'),
    send: t('Codes senden'),
    fields: () => html`${textField({
      id: 'account-new-email',
      name: 'email',
      label: t('Neue E-Mail-Adresse'),
      type: 'email',
      autocomplete: 'email',
      required: true,
      autofocus: true,
      pattern: MAIL_ADDRESS_PATTERN,
      maxlength: EMAIL_LENGTH,
      rule: t('Bitte eine gültige E-Mail-Adresse eingeben.'),
    })}
    ${currentPassword()}`,
    more: cancel,
    submit(form) {
      const password = String(form.get('currentPassword'));
      // The server tells the address in small letters once it has changed.
      const email = String(form.get('email')).toLowerCase();
      const asked = page.ask('email-change-request', { email, currentPassword: password });
      return formAnswer(asked, ({ requestId, message }) => {
        keepMailStep({ newAddress: { user: page.user.id, email, requestId, message } });
        // The next dialogue opens once this one is closed.
        setTimeout(askForCodes, 0, page);
      });
    },
  });
}

/** Asks for both codes, also when somebody was there before the page was loaded anew. */
export function askForCodes(page: AccountPage): void {
  const step = mailStep().newAddress;
  if (step?.user !== page.user.id) return;
  const { email, requestId, message } = step;
  const { element, signal } = openForm({
    heading: t('E-Mail-Adresse ändern'),
    send: t('Neue Adresse bestätigen'),
    fields: () => html`<p>${tAny(message)}</p>
      ${codeField({ name: 'oldCode', label: t('Code an {email}', { email: page.user.email ?? '' }) })}
      ${codeField({ name: 'newCode', label: t('Code an {email}', { email }) })}
      <p class="note">${t('Eine Änderung meldet alle anderen Geräte ab.')}</p>`,
    more: cancel,
    async submit(form) {
      const [oldCode, newCode] = [form.get('oldCode'), form.get('newCode')].map(String) as [string, string];
      // When the server tells the new address already, only an answer was lost.
      if (page.user.email !== email) await page.ask('email-change-confirm', { requestId, oldCode, newCode });
      toast(t('Deine neue E-Mail-Adresse gilt. Alle anderen Geräte sind abgemeldet.'));
      void page.refresh();
      return { ok: true };
    },
  });
  // Anyone who comes back from their mail clicks anywhere in the window.
  element.dataset.explicitClose = 'true';
  signal.addEventListener('abort', () => keepMailStep({}));
}
