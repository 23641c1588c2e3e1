// What a report of the storage proves, and what it doesn't: nothing that is old or was read in part counts as confirmed.
import { isFresh, number, percent } from './formats.ts';
import type { Health } from './shell-actions.ts';
import type { BackupKind, StorageReport } from './storage-actions.ts';

/** The kinds of backups in the order in which they are listed. */
export const BACKUP_KINDS = ['project', 'database', 'release'] as const satisfies readonly BackupKind[];

/** Whatever isn't clearly fine or critical needs somebody's eye. */
export const levelOf = (health: string | undefined): Health =>
  health === 'ok' || health === 'critical' ? health : 'attention';

export const percentFree = (value: number): string => `${percent(value)} frei`;

export interface StorageStanding {
  /** The report is about a copy for trying things out. */
  readonly preview: boolean;
  readonly fresh: boolean;
  readonly localFresh: boolean;
  readonly server: Health;
  /** Each kind of backup could be read. */
  readonly readable: boolean;
  /** At least one kind couldn't be read to its end. */
  readonly partial: boolean;
  isReadable(kind: BackupKind): boolean;
  isPartial(kind: BackupKind): boolean;
}

export function standingOf(report: StorageReport, now: number, isPreview = false): StorageStanding {
  const { at, fresh: isMeasured, local, backups } = report;
  const stateOf = (kind: BackupKind) => backups.sourceStates[kind] ?? backups.inventoryState;
  const isReadable = (kind: BackupKind) => ['ok', 'missing', 'partial'].includes(stateOf(kind));
  const isPartial = (kind: BackupKind) => stateOf(kind) === 'partial';
  const fresh = isMeasured !== false && isFresh(at, now);
  return {
    preview: isPreview || report.context.preview === true,
    fresh,
    localFresh: local.fresh === true && isFresh(local.at, now),
    server: fresh ? levelOf(report.server.health) : 'attention',
    readable: BACKUP_KINDS.every(isReadable),
    partial: BACKUP_KINDS.some(isPartial),
    isReadable,
    isPartial,
  };
}

const atLeast = (count: number, isLess: boolean, words: string) => `${isLess ? `${words} ` : ''}${number(count)}`;

const SHORT: Readonly<Record<BackupKind, string>> = { project: 'Projekt', database: 'Datenbank', release: 'Release' };

/** How many backups there are, and of which kinds. */
export function backupCounts(
  { backups }: StorageReport,
  standing: StorageStanding,
): readonly [all: string, by: string] {
  const { readable, partial, isReadable, isPartial } = standing;
  const sum = BACKUP_KINDS.reduce((sum, kind) => sum + backups[kind].length, 0);
  const by = BACKUP_KINDS.map((kind) => {
    const count = isReadable(kind) ? atLeast(backups[kind].length, isPartial(kind), 'mindestens') : 'unbekannt';
    return `${count} ${SHORT[kind]}`;
  });
  return [readable ? atLeast(sum, partial || backups.truncated, 'Mindestens') : 'Unbekannt', by.join(' · ')];
}

export const projectVersions = ({ backups }: StorageReport, { isReadable, isPartial }: StorageStanding): string =>
  isReadable('project') ? atLeast(backups.projectVersions, isPartial('project'), 'Mindestens') : 'Unbekannt';

/** What needs somebody's attention, the server's own disk first. */
export function storageNotes({ local }: StorageReport, standing: StorageStanding): string[] {
  const { preview, fresh, localFresh, server, readable } = standing;
  const notes: (string | false)[] = [
    !fresh &&
      'Der Servermessstand ist nicht aktuell bestätigt. Die letzten Werte bleiben sichtbar und erhalten keine grüne Freigabe.',
    fresh && server === 'critical' && 'Der freie Speicher des Host-Dateisystems liegt bei höchstens 5 %.',
    fresh && server === 'attention' && 'Der freie Speicher des Host-Dateisystems liegt bei höchstens 10 %.',
    !preview &&
      !localFresh &&
      (local.at
        ? 'Die lokale Speichermeldung ist nicht aktuell bestätigt. PC oder Verbindung können ausgeschaltet sein.'
        : 'Vom Entwicklungs-PC liegt noch keine Speichermeldung vor.'),
    !readable &&
      'Der Sicherungsbestand konnte nicht vollständig gelesen werden. Die Anzahl ist unbekannt; eine Null wäre kein bestätigter Messwert.',
  ];
  const disks = local.volumes
    .filter(({ health }) => health !== 'ok')
    .map(
      ({ label, freePercent }) =>
        `${label}: ${percentFree(freePercent)}${localFresh ? '' : ' · letzter bekannter Stand'}.`,
    );
  return [...notes.filter((note) => note !== false), ...disks];
}

export function notesHealth({ local }: StorageReport, { server, localFresh }: StorageStanding): Health {
  const isFull = localFresh && local.volumes.some(({ health }) => health === 'critical');
  return server === 'critical' || isFull ? 'critical' : 'attention';
}
