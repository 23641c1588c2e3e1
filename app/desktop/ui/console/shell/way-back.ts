// Beside a failure that only a new sign-in or the second factor can mend.
import { html, nothing, type TemplateResult } from 'lit-html';
import { accessError } from './access-error.ts';

/** `again` lets the reader show who they are. Nothing for all other failures. */
export function wayBack(
  error: unknown,
  again: () => unknown,
  look: 'alert' | 'way' = 'alert',
): TemplateResult | typeof nothing {
  const { secondFactor, login } = accessError(error);
  if (secondFactor) {
    return html`<div class=${look}><h2>Control Room authentifizieren</h2>
      <p>Bestätige deinen persönlichen Authenticator-Code. Danach kehrst du zu deinem Verwaltungsbereich zurück.</p>
      <div class="acts"><button type="button" class="btn main ${look === 'way' ? 'big' : 'small'}" @click=${again}>Hier erneut authentifizieren</button></div></div>`;
  }
  return login
    ? html`<div class=${look}><h2>Erneut anmelden</h2>
        <p>Deine Anmeldung ist abgelaufen. Melde dich wieder mit deinem berechtigten Tivora-Konto an.</p></div>`
    : nothing;
}
