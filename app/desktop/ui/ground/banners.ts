// Banners, in which the app tells of itself: what went wrong, at the edge of every window, and the connection, above a
// chat.
import { html, nothing, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { icon } from '../../../page/kit/icon.ts';
import { label } from '../../../page/kit/label.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { SignInEnd } from '../../../shared/account/sign-in-end.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { request } from './bridge.ts';
import { openSettings } from './dialogues.ts';

export const errorBanner = ({ error }: AppState): TemplateResult =>
  html`<div id="error" class="status err trouble" role="alert" ?hidden=${!error}>
    <p title=${error && tAny(error)}>${error && tAny(error)}</p>
    <button type="button" class="btn icon small" title=${t('Hinweis schließen')} aria-label=${t('Hinweis schließen')}
      @click=${() => request('dismiss-error')}>${icon('close')}</button>
  </div>`;

/** Why the app has paused by itself. Nobody chose that, so it has to say so. */
const PAUSES = (): Readonly<Record<SignInEnd, string>> => ({
  expired: t('Deine Anmeldung ist abgelaufen. Tivora pausiert, damit dich niemand als Gast sieht.'),
  deleted: t('Dein Konto ist gelöscht. Tivora pausiert, damit dich niemand als Gast sieht.'),
  blocked: t('Dein Zugang ist gesperrt. Tivora pausiert, damit dich niemand als Gast sieht.'),
  unblocked: t(
    'Dein Zugang ist wieder offen, du kannst dich anmelden. Tivora pausiert, damit dich niemand als Gast sieht.',
  ),
  'signed-out': t('Du bist abgemeldet. Tivora pausiert, damit dich niemand als Gast sieht, wo du verborgen warst.'),
});

/** The message that the reader has closed. The next sign-in brings a new page, and with it the next message. */
let closedPause: SignInEnd | '' = '';

export const pauseBanner = ({ error, paused, signInEnd }: AppState): TemplateResult | typeof nothing => {
  const close = ({ currentTarget }: Event) => {
    closedPause = signInEnd;
    (currentTarget as Element).closest<HTMLElement>('#own-pause')?.toggleAttribute('hidden', true);
  };
  return !error && paused && signInEnd
    ? html`<div id="own-pause" class="status trouble" role="status" ?hidden=${live(closedPause === signInEnd)}>
    <p>${PAUSES()[signInEnd]}</p>
    <button type="button" class="btn small line" @click=${() => request('toggle-pause', false)}>${label(t('▶ Fortsetzen'))}</button>
    <button type="button" class="btn icon small" title=${t('Hinweis schließen')} aria-label=${t('Hinweis schließen')}
      @click=${close}>${icon('close')}</button>
  </div>`
    : nothing;
};

export const banners = ({ local, config }: AppState): TemplateResult => html`
  <div id="local-notice" class="status notice" ?hidden=${!local}>
    <p class="grow"><span class="eyebrow">${t('LOKAL VERBUNDEN')}</span>
      ${t('Wähle einen gemeinsamen Chatserver, um Menschen auf anderen Rechnern zu treffen.')}</p>
    <button type="button" class="btn small line" @click=${openSettings}>${label(t('Einrichten ↗'))}</button>
  </div>
  <div id="http-notice" class="status notice" ?hidden=${local || !config.serverUrl.startsWith('http:')}>
    <p class="grow"><span class="eyebrow">${t('UNVERSCHLÜSSELTE VERBINDUNG')}</span>
      ${t('Verwende HTTPS, um Nachrichten und Zugangsdaten auf dem Übertragungsweg zu schützen.')}</p>
  </div>`;
