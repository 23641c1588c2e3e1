// The backup of the whole server: how it stands, and how one is started and stopped.
import { html, nothing, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import {
  executionNotes,
  isActiveJob,
  jobName,
  jobProgress,
  phaseName,
} from '../../../../shared/console/backup-jobs.ts';
import { backupPolicyNotes } from '../../../../shared/console/backup-window.ts';
import { bytes, number, toTheSecond } from '../../../../shared/console/formats.ts';
import type { SystemBackup, SystemBackupJob } from '../../../../shared/console/storage-actions.ts';
import { openEdit } from '../blocks/dialogs.ts';
import { note } from '../blocks/note.ts';
import { panel } from '../blocks/panel.ts';
import { press } from '../blocks/press.ts';
import { num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { factList, openSettings, storageFold } from './parts.ts';

const SHOWN = 3;

function start(page: Page, { scope, security, consistency }: SystemBackup): void {
  openEdit(page, {
    heading: 'Private Systemsicherung anfordern',
    send: 'Sicherung anfordern',
    ready: ({ element }) => element.querySelector<HTMLInputElement>('[name=confirmed]')?.checked === true,
    fields: ({ redraw }) => html`${[scope, security, consistency].filter(Boolean).map((text) => html`<p>${text}</p>`)}
      <label class="check"><input type="checkbox" name="confirmed" @change=${redraw}><span
        >Ich möchte jetzt die Bereitstellung, privaten Konfigurationen, Datenbanken und Medien sichern.</span></label>`,
    async submit() {
      await page.ask('admin-system-backup-start', { confirmed: true });
      await page.refresh();
    },
  });
}

function stopButton(page: Page, { id, cancelRequested }: SystemBackupJob, preview: boolean): TemplateResult {
  if (cancelRequested) return html`<button type="button" class="btn line small" disabled>Stopp angefordert</button>`;
  const stop = press(page, async () => {
    await page.ask('admin-system-backup-cancel', { id, confirmed: true });
    await page.refresh();
  });
  return html`<button type="button" class="btn line small" ?disabled=${preview || !page.may('admin-system-backup-cancel')}
    @click=${stop}>Sicherung stoppen</button>`;
}

function card(page: Page, job: SystemBackupJob, preview: boolean): TemplateResult {
  const name = jobName(job);
  const { created, updated, files, phase, error, manifestSha256 } = job;
  return html`<li><b>${name}</b>${isActiveJob(job) ? stopButton(page, job, preview) : nothing}
    <progress aria-label=${name} max="100" value=${jobProgress(job) ?? nothing}></progress>
    ${note(
      `${toTheSecond(created)} · Letzter Fortschritt ${toTheSecond(updated)} · ${number(files)} Dateien · ${bytes(job.bytes)} erfasst`,
      `Neu gespeichert ${bytes(job.newBytes)} · Wiederverwendet ${bytes(job.reusedBytes)} · Phase ${phaseName(phase)}`,
    )}
    ${error ? html`<p class="status err" role="alert">${error}</p>` : nothing}
    ${manifestSha256 ? html`<code class="raw">${manifestSha256}</code>` : nothing}</li>`;
}

const earlierBackups = (jobs: readonly SystemBackupJob[]) =>
  storageFold(
    `Weitere ${jobs.length} Systemsicherungen anzeigen`,
    table(
      ['Beginn', 'Status', num('Dateien'), num('Erfasste Größe'), 'Letzter Fortschritt'],
      jobs.map((job) => ({
        key: job.id,
        cells: [toTheSecond(job.created), jobName(job), number(job.files), bytes(job.bytes), toTheSecond(job.updated)],
      })),
    ),
  );

function whyNot(isActive: boolean, preview: boolean): string {
  if (preview) return 'In der isolierten Vorschau ist der Start absichtlich gesperrt.';
  return isActive
    ? 'Ein Sicherungsauftrag ist bereits gespeichert; bestätigte Zwischenstände und Fortsetzung bleiben nach Schließen dieser Seite erhalten.'
    : 'Dateien werden in bestätigte SHA-256-Blöcke zerlegt. Bereits vorhandene identische Blöcke benötigen keinen zweiten Speicherplatz.';
}

export function systemBackup(page: Page, backup: SystemBackup, preview: boolean): TemplateResult {
  const { ready, ageWarning, reason, damage, lastCompletedAt, schedule, executionPolicy, executionStatus, jobs } =
    backup;
  const { enabled, intervalHours, nextAt } = schedule;
  const isActive = jobs.some(isActiveJob);
  const rests = preview || !ready || isActive || !page.may('admin-system-backup-start');
  const next = enabled ? 'wird beim nächsten Server-Arbeiterlauf bestimmt' : 'kein automatischer Start';
  const about = [backup.format, backup.scope, backup.consistency, backup.security, backup.retention, backup.restore];
  return panel(
    {
      title: 'Vollständige Systemsicherung',
      detail: 'Serverseitig · ohne laufenden PC',
      health: jobs[0]?.state === 'failed' ? 'critical' : ready && !ageWarning && !damage ? 'ok' : 'attention',
    },
    note(reason),
    damage ? html`<p>${damage}</p>` : nothing,
    ageWarning
      ? html`<p>Die letzte bestätigte Systemsicherung fehlt im aktuellen Bestand oder ist älter als das eingestellte Warnalter.</p>`
      : nothing,
    factList(
      ...(ageWarning ? [] : [['Letzte bestätigte Systemsicherung', toTheSecond(lastCompletedAt)] as const]),
      [
        'Automatische Systemsicherung',
        enabled ? `Aktiv · Mindestabstand ${number(intervalHours)} Stunden` : 'Ausgeschaltet',
      ],
      ['Nächster geplanter Start', nextAt ? toTheSecond(nextAt) : next],
    ),
    page.mayOpen('feature-center')
      ? html`<div class="acts"><button type="button" class="btn line small" @click=${openSettings(page)}
          >Zeitplan, Aufbewahrung &amp; Warnalter einstellen</button></div>`
      : nothing,
    note(...backupPolicyNotes(executionPolicy), ...(executionStatus ? executionNotes(executionStatus) : [])),
    html`<div class="acts"><button type="button" class="btn main small" ?disabled=${rests}
      @click=${() => start(page, backup)}>Vollständige Systemsicherung anstoßen</button></div>`,
    note(whyNot(isActive, preview)),
    html`<ul class="backups">${repeat(
      jobs.slice(0, SHOWN),
      ({ id }) => id,
      (job) => card(page, job, preview),
    )}</ul>`,
    jobs.length > SHOWN ? earlierBackups(jobs.slice(SHOWN)) : nothing,
    storageFold(
      'Umfang, Konsistenz, Aufbewahrung & Wiederherstellung',
      about.filter(Boolean).map((text) => note(text)),
    ),
  );
}
