// The ways back, beside a failure that only a new sign-in or the second factor can mend.
import { html, nothing, type TemplateResult } from 'lit-html';
import { LINK_HOSTS, MAKER_HOST } from '../../../../shared/build-settings.ts';
import { accessError } from './access-error.ts';

export interface WaysBack {
  /** Lets the reader show who they are, right here. */
  again(): unknown;
  /** Asks the app to open its protected window. */
  openProtected(): unknown;
}

/** Whether the page comes from one of our hosts: its reader is a stranger on the others, and no passkey works there. */
const isOnOurHost = () => LINK_HOSTS.includes(location.host);
const origin = () => (isOnOurHost() ? location.origin : `https://${MAKER_HOST}`);
/** Whether an app stands behind the page. */
const hasApp = () => !isOnOurHost() || window.opener !== null;

/** A link that opens beside the page: what is half-written there waits. */
const link = (path: string, words: string, size: string) =>
  html`<a class="btn line ${size}" href="${origin()}/${path}" target="_blank" rel="noopener">${words}</a>`;
const button = (press: () => unknown, words: string, look: string) =>
  html`<button type="button" class="btn ${look}" @click=${press}>${words}</button>`;

/** The ways back that mend a failure; nothing where none would. */
export function wayBack(
  error: unknown,
  { again, openProtected }: WaysBack,
  look: 'alert' | 'way' = 'alert',
): TemplateResult | typeof nothing {
  const { secondFactor, login } = accessError(error);
  if (!secondFactor && !login) return nothing;
  const size = look === 'way' ? 'big' : 'small';
  const inApp = (look: string) =>
    hasApp() ? button(openProtected, 'Geschützten Control Room in der App öffnen', `${look} ${size}`) : nothing;
  if (secondFactor) {
    return html`<div class=${look}><h2>Control Room authentifizieren</h2>
      <p>Bestätige deinen persönlichen Authenticator-Code. Danach kehrst du zu deinem Verwaltungsbereich zurück.</p>
      <div class="acts">${link('control-room/#security', 'Authenticator im geschützten Control Room öffnen', size)}${button(
        again,
        'Hier erneut authentifizieren',
        `main ${size}`,
      )}${inApp('line')}</div></div>`;
  }
  const page = encodeURIComponent(location.hash.slice(1) || 'overview');
  return html`<div class=${look}><h2>Erneut anmelden</h2>
    <p>Deine Anmeldung ist abgelaufen. Melde dich wieder mit deinem berechtigten Tivora-Konto an.</p>
    <div class="acts">${link(`control-login.html?page=${page}`, 'Zur sicheren Anmeldung', size)}${inApp('main')}</div></div>`;
}
