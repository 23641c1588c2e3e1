// The Control Room as a program to try. The button leads to the web, since the app's own window saves no files.
import { html, type TemplateResult } from 'lit-html';
import { toTheSecond } from '../../../../shared/console/formats.ts';
import type { ControlAppPackage } from '../../../../shared/console/operating-actions.ts';
import { panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { isOnWeb } from '../host.ts';
import type { Page } from '../page.ts';

export const controlApp = (page: Page, { version, url, sha256, verifiedAt }: ControlAppPackage): TemplateResult =>
  panel(
    { title: `Eigenständiger Control Room · Test-App ${version}`, detail: 'Dieselbe geschützte Serveroberfläche' },
    html`<p class="note">Die App verwendet ein eigenes Geräteprofil. Anmeldung und persönlicher Authenticator sind erforderlich; eine KI-Verbindung ist für die Verwaltung nicht nötig. Das Testpaket ist noch nicht Windows-signiert.</p>
      <div class="acts">${
        isOnWeb()
          ? html`<a class="btn line small" href=${url} target="_blank" rel="noopener">Windows-x64-Testpaket herunterladen</a>`
          : html`<button type="button" class="btn line small"
              @click=${press(page, () => page.call('protected', { page: 'feature-center' }))}>Zum geschützten Download im Control Room</button>`
      }</div>
      <code class="raw">${sha256}</code>
      <p class="note">Bei Bereitstellung SHA-geprüft: ${toTheSecond(verifiedAt)}</p>`,
  );
