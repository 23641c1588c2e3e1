// What the settings say of updates: how one hears of them, and how the app stands.
import { html, nothing, type TemplateResult } from 'lit-html';
import { toast } from '../../../page/kit/toast.ts';
import { t } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { request } from '../ground/bridge.ts';
import { requestOrTell } from '../ground/request-or-tell.ts';
import { check, install } from './update-requests.ts';
import { installedLabel, isBusy } from './update-view.ts';
import { updateStatus } from './updates-dialog.ts';

async function testNotice(): Promise<void> {
  if (!(await requestOrTell('test-notice', undefined))) return;
  toast(t('Testmeldung an Windows übergeben. Falls sie fehlt: Windows-Benachrichtigungen und „Nicht stören“ prüfen.'), {
    longer: true,
  });
}

export const noticeButtons = ({ capabilities }: AppState): TemplateResult => html`<div class="acts">
    <button type="button" id="test-notification" class="btn line" @click=${testNotice}>${t('Testmeldung anzeigen')}</button>
    ${
      capabilities.platform === 'win32'
        ? html`<button type="button" id="notification-settings" class="btn line" @click=${() => request('notification-settings')}>${t('Windows-Einstellungen öffnen')}</button>`
        : nothing
    }
  </div>`;

export function appUpdate(state: AppState): TemplateResult {
  const { update } = state;
  const busy = isBusy(update);
  return html`<h3>${t('App aktualisieren')}</h3>
    <p id="app-version" class="note">${t('Installierte Version: {version}', { version: installedLabel(state) })}</p>
    ${updateStatus('update-status', update)}
    <div class="acts">
      <button type="button" id="check-update" class="btn line" ?disabled=${busy} @click=${check}>${t('Nach Update suchen')}</button>
      ${
        update.canInstall
          ? html`<button type="button" id="install-update" class="btn soft" ?disabled=${busy} @click=${install}>${t('Update installieren')}</button>`
          : nothing
      }
    </div>`;
}
