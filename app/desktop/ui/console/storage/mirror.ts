// The copy of the backups on the owner's PC: how far it is, and what the owner tells it.
import { html, nothing, type TemplateResult } from 'lit-html';
import { backupPolicyNotes } from '../../../../shared/console/backup-window.ts';
import { bytes, number, toTheSecond } from '../../../../shared/console/formats.ts';
import type { LocalMirrorState, MirrorAnswer, MirrorWorkerReport } from '../../../../shared/console/mirror-actions.ts';
import { mirrorProgress, mirrorStand } from '../../../../shared/console/mirror-rules.ts';
import type { SystemBackupJob } from '../../../../shared/console/storage-actions.ts';
import { note } from '../blocks/note.ts';
import { panel } from '../blocks/panel.ts';
import type { Page } from '../page.ts';
import { commands, ORDERS } from './mirror-commands.ts';
import { editMirror } from './mirror-settings.ts';
import { factList } from './parts.ts';

const ANSWERS: Readonly<Record<MirrorAnswer, string>> = {
  accepted: 'vom PC angenommen; Abschluss noch offen',
  completed: 'Aktionsabschluss gemeldet',
  rejected: 'vom PC abgewiesen',
  'cancelled-before-delivery': 'vor Übergabe zurückgenommen',
};

function progress(worker: MirrorWorkerReport): TemplateResult {
  const { verifiedObjects, totalObjects, verifiedBytes, totalBytes, fullVerified, policyRevision, errorCode } = worker;
  return html`<progress aria-label="Bestätigter lokaler Fortschritt" max="100" value=${mirrorProgress(worker) ?? nothing}></progress>
    ${note(`${number(verifiedObjects)} von ${number(totalObjects)} Blöcken · ${bytes(verifiedBytes)} von ${bytes(totalBytes)}`)}
    ${note(
      fullVerified
        ? 'Übertragung, alle Objekte, jede SQLite-Datenbank und Wiederaufbaupakete sind durch den lokalen Prüfer bestätigt.'
        : 'Eine Übertragung ist noch kein vollständiger Prüfbeleg. TAR-, SQLite- und Wiederaufbauprüfung müssen erfolgreich abgeschlossen sein.',
      ...(policyRevision === undefined ? [] : [`Vom PC bestätigter Sicherungsfensterstand: ${number(policyRevision)}`]),
    )}
    ${errorCode ? html`<code class="raw">${errorCode}</code>` : nothing}`;
}

function waitingOrderText({ commandExpired, delivery, executionPolicy }: LocalMirrorState): string {
  if (commandExpired) return 'Abgelaufene Vormerkung';
  if (delivery !== 'policy-deferred') return 'Noch nicht bestätigter Auftrag';
  return executionPolicy
    ? 'Vorgemerkt · wartet auf erlaubtes Sicherungsfenster oder Arbeitsende'
    : 'Vorgemerkt · aktuelle Serverfreigabe fehlt';
}

function stand(page: Page, mirror: LocalMirrorState, jobs: readonly SystemBackupJob[], preview: boolean): unknown {
  const { settings, worker, fresh, lastSeenAt, manualHold, desired, lastCommand, migration, canEdit } = mirror;
  if (!settings) return nothing;
  const applied = worker?.settingsRevision === undefined ? 'noch nicht bestätigt' : number(worker.settingsRevision);
  const lastSeen = lastSeenAt ? toTheSecond(lastSeenAt) : 'noch keine';
  return html`${
    manualHold
      ? html`<p>Automatik bleibt nach deiner Pause oder deinem Abbruch angehalten. Erst ein bewusst bestätigter manueller Start oder Weiter-Auftrag hebt diese Sperre auf.</p>`
      : nothing
  }<b class="stand">${mirrorStand(mirror)}</b>
    ${factList(
      ['Letzte PC-Meldung', `${lastSeen} · ${fresh ? 'aktuell bestätigt' : 'Verbindung nicht aktuell bestätigt'}`],
      [
        'Automatik dieser Steuerung',
        `${settings.enabled ? 'eingeschaltet' : 'ausgeschaltet'} · Einstellungen gespeichert: ${number(settings.revision)} · vom PC übernommen: ${applied}`,
      ],
    )}
    ${worker ? html`<div class="done">${progress(worker)}</div>` : nothing}
    ${factList(
      ...(desired
        ? [[waitingOrderText(mirror), `${ORDERS[desired.action]} · ${toTheSecond(desired.issuedAt)}`] as const]
        : []),
      ...(lastCommand
        ? [
            [
              'Letzte Auftragsbestätigung',
              `${ORDERS[lastCommand.action]} · ${ANSWERS[lastCommand.ackState] ?? 'nicht bestätigt'} · ${toTheSecond(lastCommand.ackAt)}`,
            ] as const,
          ]
        : []),
    )}
    ${commands(page, mirror, jobs, preview)}
    <div class="acts"><button type="button" class="btn line small" ?disabled=${preview || !canEdit}
      @click=${() => editMirror(page, settings)}>Automatik &amp; Sicherheitsbudgets einstellen</button></div>
    ${migration ? note(migration) : nothing}
    ${note(
      preview
        ? 'Vorschau: alle Änderungen und Aufträge sind gesperrt. Die gezeigten Werte stammen aus der getrennten Testumgebung.'
        : 'Nur der angemeldete Inhaber mit bestätigtem Zwei-Faktor-Schutz kann diese Einstellungen und Aufträge ändern.',
    )}`;
}

export function mirrorView(
  page: Page,
  mirror: LocalMirrorState,
  jobs: readonly SystemBackupJob[],
  preview: boolean,
): TemplateResult {
  const { worker, fresh } = mirror;
  return panel(
    {
      title: 'Lokale vollständige Sicherung',
      detail: 'Geschützter PC-Arbeiter · getrennt von der Serversicherung',
      health: worker?.phase === 'failed' ? 'critical' : fresh && worker?.fullVerified ? 'ok' : 'attention',
    },
    note(mirror.note),
    note(...backupPolicyNotes(mirror.executionPolicy)),
    stand(page, mirror, jobs, preview),
  );
}
