// The last part of the settings: the way to the repair, and the installer as a reserve.
import { html, type TemplateResult } from 'lit-html';
import { failureText } from '../../../page/kit/failure.ts';
import type { OpenForm } from '../../../page/kit/form.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import { request } from '../ground/bridge.ts';
import { openRepair } from '../ground/dialogues.ts';
import { repairsItself } from './update-view.ts';

/** How the last download went. It goes on when the settings are closed. */
let statusText = '';
let loading = false;

async function downloadArchive({ redraw }: OpenForm): Promise<void> {
  if (loading) return;
  loading = true;
  redraw();
  const reply = await request('download-archive').catch((error) => ({ ok: false, error: failureText(error) }) as const);
  loading = false;
  statusText = reply.ok ? tAny(reply.message ?? t('Der Download wurde bereitgestellt.')) : tAny(reply.error ?? '');
  redraw();
}

export function repairSettings(state: AppState, form: OpenForm): TemplateResult {
  return html`${
    repairsItself(state)
      ? html`<h3>${t('App-Selbstreparatur')}</h3>
        <div class="acts"><button type="button" id="open-repair" class="btn line" @click=${openRepair}>${t('App prüfen und reparieren')}</button></div>`
      : ''
  }
    <h3>${t('Aktuelle PC-App als ZIP')}</h3>
    <p id="archive-note" class="note" role="status">${statusText || t('Das aktuelle Windows-Installationsarchiv bleibt als Reserve verfügbar. Herunterladen führt keine Installation aus.')}</p>
    <div class="acts"><button type="button" id="download-archive" class="btn line" ?disabled=${loading}
      @click=${() => downloadArchive(form)}>${t('Neueste PC-Version als ZIP herunterladen')}</button></div>`;
}
