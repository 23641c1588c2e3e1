// "Tivora aktualisieren": the state of updates, and what can be done about it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { drawNews } from '../../../page/kit/blind-press.ts';
import { bringForward, type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState, UpdateState } from '../../../shared/app-state.ts';
import { appState, onState } from '../ground/state.ts';
import { check, install } from './update-requests.ts';
import { installedLabel, isBusy, isTransferring, progressDetail } from './update-view.ts';

let currentDialog: OpenDialog | undefined;

/** The state in words. A download isn't read aloud, as its numbers change several times a second. */
export const updateStatus = (id: string, update: UpdateState): TemplateResult =>
  html`<div id=${id} class="status ${update.status === 'error' ? 'err' : ''}" role="status"
    aria-live=${isTransferring(update) ? 'off' : 'polite'}><p>${tAny(update.message)}</p></div>`;

function progress(update: UpdateState): TemplateResult {
  const value = update.status === 'installing' ? undefined : (update.percent ?? 0);
  return html`<div class="progress" ?hidden=${!isTransferring(update)}>
    ${
      value === undefined
        ? html`<progress id="updates-progress" max="100" aria-label=${t('Update-Download')}></progress>`
        : html`<progress id="updates-progress" max="100" .value=${value} aria-label=${t('Update-Download')}></progress>`
    }
    <p class="note">${progressDetail(update)}</p>
  </div>`;
}

/** The focus is on the way out, because the dialogue may open under somebody who is typing. */
function body({ update }: AppState, close: () => void): TemplateResult {
  const busy = isBusy(update);
  return html`${updateStatus('updates-status', update)}
    <div class="acts">
      ${
        update.canInstall
          ? html`<button type="button" id="updates-install" class="btn main big" ?disabled=${busy} @click=${install}>${t('Herunterladen & neu starten')}</button>`
          : nothing
      }
      <button type="button" id="updates-check" class="btn line big" ?disabled=${busy} @click=${check}>${t('Nach Update suchen')}</button>
      <button type="button" class="btn quiet big out" autofocus @click=${close}>${t('Schließen')}</button>
    </div>
    ${progress(update)}
    <p class="note">${t('Deine Einstellungen, dein Zugangscode und deine Browser-Kopplungen bleiben erhalten. Das Installationsfenster zeigt den Fortschritt. Tivora startet danach automatisch. Neue Versionen werden bei laufender App auch minimiert per Windows-Benachrichtigung angekündigt.')}</p>`;
}

export function openUpdates(): void {
  const state = appState();
  if (!state) return;
  if (!currentDialog || currentDialog.signal.aborted) {
    const dialog = openDialog({
      into: 'updates-dialog',
      className: 'updates',
      above: t('IMMER AUF DEM NEUESTEN STAND'),
      heading: t('Tivora aktualisieren'),
      intro: () =>
        html`<p id="updates-version" class="note">${t('Installierte Version: {version}', { version: installedLabel(state) })}</p>`,
      body: ({ close }) => body(appState() ?? state, close),
    });
    currentDialog = dialog;
    // When an update is found, its button comes up where the search was: the same press would restart the app.
    onState(() => drawNews(dialog.redraw), dialog.signal);
  } else {
    bringForward(currentDialog);
  }
  if (['idle', 'current', 'error'].includes(state.update.status)) void check();
}
