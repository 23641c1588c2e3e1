// "App prüfen und reparieren": looks at once what is the matter, and offers what can be done about it.
import { html, type TemplateResult } from 'lit-html';
import { count } from '../../../page/kit/count.ts';
import { bringForward, type OpenDialog, openDialog } from '../../../page/kit/dialog.ts';
import { failureText } from '../../../page/kit/failure.ts';
import { exactTime } from '../../../page/kit/time.ts';
import { toast } from '../../../page/kit/toast.ts';
import { t, tAny } from '../../../page/texts.ts';
import type { AppState } from '../../../shared/app-state.ts';
import type { HandoffPhase, RepairReport } from '../../../shared/updates/repair-report.ts';
import { request } from '../ground/bridge.ts';
import { appState, onState } from '../ground/state.ts';
import { repairsItself } from './update-view.ts';

const PHASES: Readonly<Record<HandoffPhase, () => string>> = {
  'waiting-parent': () => t('Windows-Helfer bereit · wartet auf App-Ende'),
  'installer-started': () => t('Installation gestartet'),
  'installation-complete': () => t('Installation abgeschlossen'),
  'installation-failed': () => t('Installation meldete einen Fehler'),
  'installer-unconfirmed': () => t('Installationsabschluss noch nicht bestätigt'),
  failed: () => t('Übergabe fehlgeschlagen'),
  'failed-reopened': () => t('Bisherige App wieder geöffnet'),
  'verified-dry-run': () => t('Isolierter Trockenlauf geprüft'),
};

let currentDialog: OpenDialog | undefined;
/** Outlives the dialogue: what is under way goes on while it is closed, and is found there again. */
let status = '';
let failed = false;
let busy = false;
let report: RepairReport | undefined;
/** What the box says while its answer is on the way. */
let pendingChoice: boolean | undefined;

const isOpen = () => currentDialog !== undefined && !currentDialog.signal.aborted;

function say(text: string, isFailure = false): void {
  status = text;
  failed = isFailure;
  currentDialog?.redraw();
}
/** Tells how something ended, also to somebody who has closed the dialogue meanwhile. */
function tellEnd(text: string, isFailure = false): void {
  say(text, isFailure);
  if (!isOpen()) toast(text, isFailure ? { tone: 'bad' } : {});
}

type Action = 'inspect-app' | 'prepare-repair' | 'retry-update' | 'restore-interface' | 'download-archive';
async function run(name: Action, meanwhile = status): Promise<void> {
  if (busy) return;
  busy = true;
  say(meanwhile, failed && meanwhile === status);
  const reply = await request(name).catch((error) => ({ ok: false, error: failureText(error) }) as const);
  busy = false;
  // The dialogue makes the first check by itself: whoever has closed it doesn't wait for the result.
  const tell = name === 'inspect-app' ? say : tellEnd;
  if (!reply.ok) return tell(tAny(reply.error ?? t('Die Prüfung konnte nicht abgeschlossen werden.')), true);
  if ('repair' in reply) report = reply.repair;
  tell(('message' in reply && reply.message && tAny(reply.message)) || t('Prüfung abgeschlossen.'));
}
const inspect = () => run('inspect-app', t('Installierte App und Updatehelfer werden geprüft …'));

async function provide(event: Event): Promise<void> {
  const isOn = (event.target as HTMLInputElement).checked;
  pendingChoice = isOn;
  currentDialog?.redraw();
  const reply = await request('archive-automatic', { enabled: isOn }).catch(
    (error) => ({ ok: false, error: failureText(error) }) as const,
  );
  pendingChoice = undefined;
  if (!reply.ok) return tellEnd(tAny(reply.error ?? t('Einstellung nicht gespeichert.')), true);
  tellEnd(
    isOn
      ? t('Das neueste geprüfte Installer-ZIP wird automatisch im Downloads-Ordner bereitgestellt.')
      : t('Automatische ZIP-Bereitstellung ausgeschaltet.'),
  );
}

export function openRepair(): void {
  const state = appState();
  if (!state || !repairsItself(state)) {
    toast(
      t('Die native App-Reparatur steht in der Windows-App zur Verfügung. Die Hilfe bleibt im Browser erreichbar.'),
    );
    return;
  }
  if (currentDialog && isOpen()) bringForward(currentDialog);
  else currentDialog = newDialog(state);
  void inspect();
}

function newDialog(opened: AppState): OpenDialog {
  const button = (text: string, kind: string, press: () => unknown): TemplateResult =>
    html`<button type="button" class="btn ${kind}" ?disabled=${busy} @click=${press}>${text}</button>`;

  const dialog = openDialog({
    heading: t('App prüfen und reparieren'),
    className: 'repair',
    body: () => html`<p>${t('Wir prüfen zuerst die Ursache. Eine Reparatur betrifft nur den Updatebereich; Konten, Chats, Entwürfe und Browser-Kopplungen bleiben erhalten.')}</p>
      <p class="note">${t('Ein Oberflächen-Rücksprung ersetzt keinen defekten installierten App-Kern. Die App installiert ausschließlich eine frisch geprüfte veröffentlichte Aktualisierung.')}</p>
      <label class="check"><input type="checkbox" ?disabled=${pendingChoice !== undefined} @change=${provide}
        .checked=${pendingChoice ?? (appState() ?? opened).config.recoveryZipAuto}>
        <span>${t('Neuestes Installer-ZIP automatisch im Downloads-Ordner bereithalten')}</span></label>
      <p class="status ${failed ? 'err' : ''}" role="status">${status}</p>
      ${report ? findings(report) : ''}`,
    foot: ({ close }) => [
      button(t('Erneut prüfen'), 'line', inspect),
      button(t('Updatebereich reparieren'), 'line', () =>
        run('prepare-repair', t('Frische Updateangaben und Download werden geprüft …')),
      ),
      button(t('Geprüftes Update installieren'), 'main', () =>
        run('retry-update', t('Windows-Übergabe wird vorbereitet …')),
      ),
      button(t('Oberfläche wiederherstellen'), 'quiet', () => run('restore-interface')),
      button(t('Neueste Version als ZIP herunterladen'), 'quiet', () =>
        run('download-archive', t('Signierte Veröffentlichungsangaben und ZIP-Inhalt werden geprüft …')),
      ),
      button(t('Schließen'), 'quiet out', close),
    ],
  });
  onState(dialog.redraw, dialog.signal);
  return dialog;
}

function findings({ build, failure, helper, inventoryComplete, lastReceipt, partialDownloads, version }: RepairReport) {
  const rows = [
    [t('Installierter Kern'), `${version} · Build ${build}`],
    [
      t('Unabhängiger Updatehelfer'),
      helper === 'verified' ? t('Vorhanden und geprüft') : t('Nicht verfügbar · alternativer Übergabeweg wird geprüft'),
    ],
    [
      t('Unterbrochene Downloads'),
      [count(partialDownloads), ...(inventoryComplete ? [] : [t('Unvollständiger Bestand')])].join(' · '),
    ],
    [
      t('Letzte Übergabe'),
      lastReceipt
        ? `${PHASES[lastReceipt.phase]?.() ?? lastReceipt.phase} · ${exactTime(Date.parse(lastReceipt.at))}`
        : t('Noch keine bestätigte Windows-Übergabe'),
    ],
    [
      t('Gespeicherter Updatefehler'),
      failure ? `${failure.code} · Build ${failure.build}` : t('Kein gespeicherter Übergabefehler'),
    ],
  ];
  return html`<dl>${rows.map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>`;
}
