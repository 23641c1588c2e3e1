// The password is changed with the account: the console never sees it.
import { html } from 'lit-html';
import { PRODUCT_HOST } from '../../../../shared/build-settings.ts';
import { note } from '../blocks/note.ts';
import { panel } from '../blocks/panel.ts';
import { host, isOnWeb } from '../host.ts';
import { type Open, view } from '../page.ts';
import { securityLayout } from './layout.ts';

const ACCOUNT = '/konto.html#account-password-settings';
/** The account's page. Each host has a sign-in of its own: people who are signed in at this one stay there. */
const account = () => new URL(ACCOUNT, isOnWeb() ? location.origin : `https://${PRODUCT_HOST}`).href;

export const open: Open = (page) =>
  view({
    draw: () =>
      securityLayout(
        page,
        'security-password',
        html`<div class="sheet security">${panel(
          { title: 'Passwort im Tivora-Konto verwalten' },
          html`<p>Mit diesem Passwort meldest du dich auch im Control Room an. Vor der Änderung bestätigt Tivora deine Identität.</p>`,
          host.preview || host.offline
            ? note('Dein Passwort kannst du im veröffentlichten Control Room mit einer aktiven Onlineanmeldung ändern.')
            : html`<div class="acts"><a class="btn main" href=${account()} target="_blank" rel="noopener noreferrer">Passwort im Tivora-Konto ändern ↗</a></div>`,
        )}</div>`,
      ),
  });
