// How much room there is, and what fills it: on the server and on the owner's PC.
import { html, nothing, type TemplateResult } from 'lit-html';
import { cssValues } from '../../../../page/kit/css-values.ts';
import { bytes, number, toTheSecond } from '../../../../shared/console/formats.ts';
import type { Health } from '../../../../shared/console/shell-actions.ts';
import type { StorageGroup, StorageReport } from '../../../../shared/console/storage-actions.ts';
import {
  backupCounts,
  levelOf,
  notesHealth,
  percentFree,
  projectVersions,
  type StorageStanding,
  storageNotes,
} from '../../../../shared/console/storage-standing.ts';
import { note } from '../blocks/note.ts';
import { figure, panel } from '../blocks/panel.ts';
import { badge } from '../blocks/signs.ts';
import { num, table } from '../blocks/table.ts';

const okIf = (is: boolean): Health => (is ? 'ok' : 'attention');

/** A meter of the used part: it is full when nothing is free any more. */
const usageMeter = ({ thresholds }: StorageReport, freePercent: number) =>
  html`<meter aria-hidden="true" min="0" max="100" low=${100 - thresholds.warningFreePercent} high=${100 - thresholds.criticalFreePercent}
    optimum="0" value=${100 - freePercent}></meter>`;

function figures(report: StorageReport, standing: StorageStanding): TemplateResult[] {
  const { server, local } = report;
  const { preview, fresh, localFresh, readable, partial } = standing;
  const [count, kinds] = backupCounts(report, standing);
  const isOld = fresh ? '' : ' · letzter bekannter Stand';
  const { freeBytes, freePercent } = server;
  return [
    figure({
      label: 'Server · Host-Dateisystem',
      value: freeBytes === null ? 'Unbekannt' : `${bytes(freeBytes)} frei`,
      health: standing.server,
      ...(freePercent === null
        ? { note: `Kein Messwert${isOld}` }
        : {
            chart: html`<small>${percentFree(freePercent)} · ${bytes(server.totalBytes)} gesamt${isOld}</small>${usageMeter(report, freePercent)}`,
          }),
    }),
    figure({
      label: preview ? 'Test-Sicherungen' : 'Private Sicherungen',
      value: count,
      note: kinds,
      health: okIf(readable && fresh && !partial),
    }),
    figure({
      label: preview ? 'Test-Projektstände' : 'Projektstände',
      value: projectVersions(report, standing),
      note: 'Unterschiedliche Versionsnummern der erfassten Projektsicherungen',
      health: okIf(standing.isReadable('project') && !standing.isPartial('project') && fresh),
    }),
    ...local.volumes.map((volume) =>
      figure({
        label: `Entwicklungs-PC · ${volume.label}`,
        value: `${bytes(volume.freeBytes)} frei`,
        health: localFresh ? levelOf(volume.health) : 'attention',
        chart: html`<small>${percentFree(volume.freePercent)} · ${localFresh ? 'aktuell' : 'veraltet'}</small>${usageMeter(report, volume.freePercent)}`,
      }),
    ),
  ];
}

export function space(report: StorageReport, standing: StorageStanding): TemplateResult {
  const notes = storageNotes(report, standing);
  const tiles = html`<div class="row disks">${figures(report, standing)}</div>`;
  if (notes.length === 0) return tiles;
  const hints = panel(
    { title: 'Speicherhinweise', health: notesHealth(report, standing) },
    html`<ul class="hints">${notes.map((text) => html`<li>${text}</li>`)}</ul>`,
  );
  return html`<div class="row split rooms">${hints}${tiles}</div>`;
}

export function measured(
  { at, cached, local, server, scan }: StorageReport,
  { fresh }: StorageStanding,
): TemplateResult {
  const source = `${cached ? 'aus 60-Sekunden-Cache' : 'neu erfasst'}${fresh ? '' : ' · nicht aktuell bestätigt'}`;
  return panel(
    { title: 'Messstand & Grenzen', health: okIf(fresh) },
    note(
      `Serverinventar: ${toTheSecond(at)} · ${source}. Lokaler Stand: ${local.at ? toTheSecond(local.at) : 'noch nicht vorhanden'}.`,
    ),
    [server.quotaNote, scan.note].filter(Boolean).map((text) => note(text)),
  );
}

function groups(given: readonly StorageGroup[]): TemplateResult {
  const most = Math.max(1, ...given.map(({ bytes: size }) => size));
  return table(
    ['Bereich', num('Dateigröße'), num('Dateien'), 'Messung'],
    given.map(({ label, bytes: size, files, complete }) => ({
      key: label,
      cells: [
        label,
        html`<span class="amount" ${cssValues({ share: size / most })}>${complete ? '' : 'Mindestens '}${bytes(size)}</span>`,
        number(files),
        complete ? 'Vollständig' : badge('Begrenzt · Mindestwert', 'attention'),
      ],
    })),
  );
}

export function spent({ groups: own, local }: StorageReport, { fresh, localFresh }: StorageStanding): TemplateResult {
  const isWhole = (given: readonly StorageGroup[]) => given.every(({ complete }) => complete);
  const isLocalKnown = local.groups.length === 0 || (localFresh && isWhole(local.groups));
  return panel(
    { title: 'Wo wird Speicher verwendet?', health: okIf(fresh && isWhole(own) && isLocalKnown) },
    html`<div class="spent">${groups(own)}${
      local.groups.length > 0 ? html`<div><h3>Entwicklungs-PC</h3>${groups(local.groups)}</div>` : nothing
    }</div>`,
  );
}

export const databases = ({ databases: found }: StorageReport, { fresh }: StorageStanding): TemplateResult =>
  panel(
    { title: 'Datenbanken & laufende Schreibdateien', health: okIf(fresh) },
    found.length > 0
      ? html`<div class="databases">${table(
          [
            'Datenbank',
            'Datei',
            ...['Datenbank', 'WAL', 'Gemeinsamer Speicher', 'Letzte Dateiänderung'].map((label) => ({
              label,
              num: true as const,
            })),
          ],
          found.map(({ label, name, bytes: size, walBytes, sharedMemoryBytes, at }) => ({
            key: name,
            cells: [label, name, bytes(size), bytes(walBytes), bytes(sharedMemoryBytes), toTheSecond(at)],
          })),
          { look: 'list dense' },
        )}</div>`
      : note('In diesem begrenzten Messstand wurden keine freigegebenen Datenbankdateien erfasst.'),
    note(
      'WAL enthält noch nicht vollständig übertragene SQLite-Schreibvorgänge. Dateigrößen stammen aus dem Dateisystem; private Tabellen und Nachrichten werden für diese Übersicht nicht gelesen.',
    ),
  );
