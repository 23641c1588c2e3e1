// An authenticator app as a second proof: it learns its secret from a picture, and shows that it has it.
import { html, nothing, svg, type TemplateResult } from 'lit-html';
import { encode } from 'uqr';
import { currentPassword, formAnswer } from '../../../page/account/security-forms.ts';
import { codeField, digitsOnly } from '../../../page/kit/code-field.ts';
import { cancel, openForm } from '../../../page/kit/form.ts';
import { createSending } from '../../../page/kit/sending.ts';
import { statusLine } from '../../../page/kit/status.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import { CODE_PATTERN } from '../../../shared/account/account-limits.ts';
import { type AccountPage, item } from '../section.ts';

const ID = 'account-authenticator';

export function openAuthenticator(page: AccountPage): () => TemplateResult {
  /** What the app has to learn, between the password and its first code. */
  let setupSecrets: { readonly secret: string; readonly uri: string } | undefined;
  const leave = () => {
    setupSecrets = undefined;
    sending.say('');
  };
  const sending = createSending({
    element: () => document.getElementById(ID) as HTMLElement,
    redraw: page.redraw,
    gone: () => !setupSecrets,
    meanwhile: t('Bitte warten …'),
    async send(form) {
      await page.ask('authenticator-confirm', { code: String(form.get('code')) });
      setupSecrets = undefined;
      toast(t('Deine Authenticator-App ist eingerichtet.'));
      await page.refresh();
      return { ok: true };
    },
  });

  const begin = () =>
    openForm({
      heading: t('Authenticator-App einrichten'),
      send: t('Weiter'),
      fields: currentPassword,
      more: cancel,
      submit: (form) =>
        formAnswer(
          page.ask('authenticator-begin', { currentPassword: String(form.get('currentPassword')) }),
          (secrets) => {
            setupSecrets = secrets;
            page.redraw();
            // The field gets the focus once the dialogue is closed: that gives it back to its button.
            setTimeout(() => document.querySelector<HTMLInputElement>(`#${ID} input`)?.focus());
          },
        ),
    });
  const remove = () =>
    openForm({
      heading: t('Authenticator-App ausschalten?'),
      send: t('Ausschalten'),
      danger: true,
      fields: () => html`${currentPassword()}
        ${codeField({ name: 'code', label: t('Sechsstelliger Code aus deiner Authenticator-App') })}`,
      more: cancel,
      async submit(form) {
        const [password, code] = [form.get('currentPassword'), form.get('code')].map(String) as [string, string];
        await page.ask('authenticator-remove', { currentPassword: password, code });
        toast(t('Deine Authenticator-App ist ausgeschaltet.'));
        void page.refresh();
        return { ok: true };
      },
    });

  const setUp = ({ secret, uri }: NonNullable<typeof setupSecrets>) => html`<div class="setup">${qrCode(uri)}
    <form novalidate @submit=${sending.submit}>
      <p class="note">${t('Ohne Kamera:')} <code>${secret.replace(/(.{4})(?=.)/g, '$1 ')}</code></p>
      <div class="with"><label class="field"><span>${t('Sechsstelliger Code aus deiner Authenticator-App')}</span>
        <input name="code" class="input" inputmode="numeric" autocomplete="one-time-code" required
          pattern=${CODE_PATTERN} placeholder="000000" spellcheck="false" @input=${digitsOnly}></label>
        <button class="btn main" aria-disabled=${sending.busy || nothing}>${t('Einschalten')}</button></div>
      ${statusLine(sending.status)}
    </form></div>`;

  return () => {
    const heading = t('Authenticator-App');
    if (setupSecrets) {
      return item({
        id: ID,
        heading,
        text: t('Scanne das Bild mit der App und gib den Code ein, den sie dir zeigt.'),
        act: html`<button type="button" class="btn quiet" @click=${leave}>${t('Abbrechen')}</button>`,
        more: setUp(setupSecrets),
      });
    }
    const on = page.user.authenticator;
    return item({
      id: ID,
      heading,
      text: on
        ? t('Eingeschaltet: Nach Passwort oder E-Mail-Code fragt Tivora nach einem Code aus der App.')
        : t('Schütze E-Mail-Code und Passwort zusätzlich mit einem Code aus einer App auf deinem Telefon.'),
      act: html`<button type="button" class="btn line" aria-label=${on ? t('Authenticator-App ausschalten') : t('Authenticator-App einrichten')}
        @click=${on ? remove : begin}>${on ? t('Ausschalten') : t('Einrichten')}</button>`,
    });
  };
}

/** Cameras need dark on white, whatever the page's design. */
function qrCode(text: string): TemplateResult {
  const { data, size } = encode(text, { ecc: 'M', border: 3 });
  const dark = data.flatMap((row, y) => row.flatMap((on, x) => (on ? [`M${x} ${y}h1v1h-1z`] : [])));
  return html`<svg class="qr" viewBox="0 0 ${size} ${size}" shape-rendering="crispEdges" role="img"
    aria-label=${t('QR-Code für deine Authenticator-App')}>${svg`<path fill="#fff" d="M0 0h${size}v${size}H0z"/>
      <path fill="#082d50" d=${dark.join('')}/>`}</svg>`;
}
