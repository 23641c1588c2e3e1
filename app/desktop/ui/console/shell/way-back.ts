// Beside a failure that only a new sign-in or the second factor can mend.
import { html, nothing, type TemplateResult } from 'lit-html';
import { accessError } from './access-error.ts';

/** `again` lets the reader show who they are. Nothing for all other failures. */
export function wayBack(error: unknown, again: () => unknown): TemplateResult | typeof nothing {
  const { secondFactor, login } = accessError(error);
  if (secondFactor) {
    return html`<div class="alert" role="alert"><h3>Control Room authentifizieren</h3>
      <p>Bestätige deinen persönlichen Authenticator-Code. Danach kehrst du zu deinem Verwaltungsbereich zurück.</p>
      <div class="acts"><button type="button" class="btn main small" @click=${again}>Hier erneut authentifizieren</button></div></div>`;
  }
  return login
    ? html`<div class="alert" role="alert"><h3>Erneut anmelden</h3>
        <p>Deine Anmeldung ist abgelaufen. Melde dich wieder mit deinem berechtigten Tivora-Konto an.</p></div>`
    : nothing;
}
