// All backups that the server found, the newest first. Searching among them asks the server nothing.
import { html, nothing, type TemplateResult } from 'lit-html';
import { bytes, number, toTheSecond } from '../../../../shared/console/formats.ts';
import type { BackupInventoryEntry, BackupKind, StorageReport } from '../../../../shared/console/storage-actions.ts';
import { BACKUP_KINDS, type StorageStanding } from '../../../../shared/console/storage-standing.ts';
import { filters } from '../blocks/filters.ts';
import { note } from '../blocks/note.ts';
import { panel } from '../blocks/panel.ts';
import { named, num, table } from '../blocks/table.ts';
import type { Page } from '../page.ts';
import { storageFold } from './parts.ts';
import { prepareRecovery } from './recovery.ts';

const SHOWN = 3;
const KINDS: Readonly<Record<BackupKind, string>> = {
  project: 'Projekt',
  database: 'Datenbank',
  release: 'Release',
};
const FILTERS = { all: 'Alle Sicherungen', ...KINDS, release: 'Release & Wiederanlauf' };

/** What somebody searches for, kept as long as the console is open. */
const retainedViews = {
  live: { search: '', kind: 'all' },
  preview: { search: '', kind: 'all' },
};
type BackupFilter = (typeof retainedViews)['live'];

const lower = (text: string) => text.toLocaleLowerCase('de');

function findBackups(backups: StorageReport['backups'], { search, kind }: BackupFilter): BackupInventoryEntry[] {
  const words = lower(search.trim());
  return BACKUP_KINDS.flatMap((each) => backups[each])
    .filter((entry) => kind === 'all' || entry.kind === kind)
    .filter(({ name, version = '' }) => [name, version].some((text) => lower(text).includes(words)))
    .toSorted((one, other) => other.at - one.at);
}

function versionOf({ version, draft, publishedVersion }: BackupInventoryEntry): string {
  if (!version) return 'Nicht erfasst';
  return draft ? `${version} · Arbeitsstand, öffentlich ${publishedVersion ?? '—'}` : version;
}

function rows(page: Page, entries: readonly BackupInventoryEntry[]): TemplateResult {
  const mayPrepare = page.may('admin-storage-recovery');
  const hint = mayPrepare ? nothing : 'Diese Funktion ist für dein Verwaltungskonto nicht freigegeben.';
  return table(
    [named('Zeit'), 'Sicherung', 'Art', num('Größe'), 'Version', 'Wiederherstellung'],
    entries.map((entry) => ({
      key: entry.id,
      cells: [
        toTheSecond(entry.at),
        `${entry.name}${entry.current ? ' · aktuelles Projektarchiv' : ''}`,
        KINDS[entry.kind],
        entry.bytes === null ? `${number(entry.files)} Dateien im Journal` : bytes(entry.bytes),
        versionOf(entry),
        html`<button type="button" class="btn line small" ?disabled=${!mayPrepare} title=${hint}
          @click=${() => prepareRecovery(page, entry)}>Prüfen &amp; vorbereiten</button>`,
      ],
    })),
    { look: 'list dense', empty: 'Keine passenden Sicherungen.' },
  );
}

export function inventory(page: Page, { backups }: StorageReport, standing: StorageStanding): TemplateResult {
  const { preview, readable, partial, fresh } = standing;
  const choice = retainedViews[preview ? 'preview' : 'live'];
  const entries = findBackups(backups, choice);
  const nothingFound = readable
    ? 'Keine passenden Sicherungen im erfassten Inventar.'
    : 'Der Sicherungsbestand ist nicht vollständig bestätigt. Keine passenden Einträge im bisher gelesenen Inventar.';
  return panel(
    {
      title: 'Vorhandene Sicherungen',
      detail: 'Neueste zuerst',
      health: readable && fresh && !partial ? 'ok' : 'attention',
    },
    filters({
      search: { label: 'Sicherungen suchen', placeholder: 'Sicherung oder Version suchen', live: true },
      choices: [{ name: 'kind', label: 'Sicherungsart', options: FILTERS, list: true }],
      values: choice,
      change(values) {
        Object.assign(choice, values);
        page.redraw();
      },
    }),
    entries.length > 0 ? html`<div class="inventory">${rows(page, entries.slice(0, SHOWN))}</div>` : note(nothingFound),
    entries.length > SHOWN
      ? storageFold(
          `Weitere ${entries.length - SHOWN} Sicherungen anzeigen`,
          html`<div class="inventory">${rows(page, entries.slice(SHOWN))}</div>`,
        )
      : nothing,
    note(
      'Dateiname und Dateigröße sind kein Integritätsnachweis. „Prüfen & vorbereiten“ prüft Projektdateien ausdrücklich; die automatische Seitenaktualisierung hasht keine großen Archive.',
    ),
    note(
      backups.truncated
        ? 'Die Liste wurde sicher begrenzt. Weitere Sicherungen können auf dem Server liegen.'
        : 'Alle im begrenzten Inventar gefundenen Sicherungen sind aufgelistet.',
    ),
  );
}
