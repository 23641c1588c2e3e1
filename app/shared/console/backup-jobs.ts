// How a backup of the whole server stands, in words.
import { ownOf } from '../word-for.ts';
import { backupPauseName } from './backup-window.ts';
import type { BackupState, SystemBackup, SystemBackupJob } from './storage-actions.ts';

interface State {
  readonly label: string;
  /** No other backup may be started meanwhile. */
  readonly active?: true;
  /** The progress in percent; missing while nobody knows. */
  readonly done?: number;
}

const STATES: Readonly<Record<BackupState, State>> = {
  queued: { label: 'Wartet auf den Serverarbeiter', active: true },
  running: { label: 'Sicherungsauftrag gespeichert', active: true },
  completed: { label: 'Sicherung vollständig bestätigt', done: 100 },
  failed: { label: 'Sicherung nicht vollständig', done: 0 },
  cancelled: { label: 'Sicherung gestoppt', done: 0 },
  paused_window: { label: 'Pausiert · außerhalb des Sicherungsfensters', active: true },
  paused_work: { label: 'Pausiert · Arbeitsvorgang hat Vorrang', active: true },
  revalidation_required: { label: 'Quelle geändert · bestätigten Stand neu prüfen', active: true },
};
const PHASES: Readonly<Record<SystemBackupJob['phase'], string>> = {
  queued: 'Warteschlange',
  files: 'Dateien',
  sqlite: 'SQLite-Online-Sicherung',
  completed: 'Abgeschlossen',
  failed: 'Angehalten',
  cancelled: 'Gestoppt',
};
type Execution = NonNullable<SystemBackup['executionStatus']>;
const EXECUTION: Readonly<Record<Execution['state'], string>> = {
  active: 'Begrenzter Sicherungsabschnitt läuft',
  idle: 'Kein Sicherungsabschnitt läuft',
  paused: 'Sicherungsabschnitt pausiert',
  'inspection-required': 'Prozessende nicht bestätigt · weitere Sicherungsarbeit bleibt gesperrt',
  'not-yet-observed': 'Ausführungsstand noch nicht beobachtet',
};
const OUT_OF_TIME =
  'Die SQLite-Einheit wurde am sicheren Zeitlimit angehalten. Bereits bestätigte Dateien und Blöcke bleiben erhalten; die unbestätigte SQLite-Einheit muss vollständig neu geprüft werden.';

const stateOf = ({ state }: Pick<SystemBackupJob, 'state'>): State => ownOf(STATES, state) ?? { label: state };

export const isActiveJob = (job: Pick<SystemBackupJob, 'state'>): boolean => stateOf(job).active === true;
export const jobProgress = (job: Pick<SystemBackupJob, 'state'>): number | undefined => stateOf(job).done;
export const phaseName = (phase: string): string => ownOf(PHASES, phase) ?? phase;

export function jobName(job: Pick<SystemBackupJob, 'state' | 'executionState' | 'pauseReason'>): string {
  if (job.executionState !== 'paused') return stateOf(job).label;
  return backupPauseName(job.pauseReason) ?? 'Sicherungsauftrag pausiert';
}

export function executionNotes({ state, pauseReason }: Execution): string[] {
  const told = ownOf(EXECUTION, state) ?? 'Ausführungsstand nicht bestätigt';
  if (!pauseReason) return [told];
  if (pauseReason === 'SQLITE_UNIT_BUDGET_EXCEEDED') return [told, OUT_OF_TIME];
  return [told, backupPauseName(pauseReason) ?? pauseReason];
}
