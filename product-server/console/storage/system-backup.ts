// How backups of the whole server stand, and what operators read about them.
import type { StorageReport, SystemBackup } from '../../../app/shared/console/storage-actions.ts';
import { hasCome } from '../../backup/backups.ts';
import type { Ground } from '../../endpoint.ts';
import { operatingOf } from '../../operating.ts';
import { KEPT } from '../../publishing/states.ts';
import { seconds } from '../../seconds.ts';
import type { BackupInventory } from './inventory.ts';

const HOUR = 3_600_000;

const READY = 'Der Server sichert Datenbank, Dateien und veröffentlichte Seiten, während er läuft.';
const UNABLE =
  'Sicherungen gehen gerade nicht: Beim Start war kein Platz, und der Server hat seine Datenbank für sich allein. Schaffe Platz, und starte ihn neu.';

const TEXTS = {
  format:
    'Jede Datei ist in Blöcke zerlegt, die nach ihrem SHA-256-Wert heißen. Zu jeder Sicherung gehört eine Liste (Manifest), die alle ihre Dateien und Blöcke nennt.',
  scope:
    'Enthalten sind die Datenbank, die Dateien der Mitglieder, die veröffentlichten Seiten und die Store-Pakete. Nicht enthalten sind die Schlüssel des Servers, die Zertifikate, der Postausgang und die Kopien veröffentlichter App-Versionen.',
  consistency:
    'Die Datenbank wird so gesichert, wie sie in einem Augenblick war. Jede Datei, die sie dann nennt, ist dabei.',
  security:
    'Eine Sicherung enthält private Unterhaltungen. Sie bleibt im Ordner des Servers und lässt sich nicht herunterladen.',
  retention:
    'Nichts wird automatisch gelöscht. Wer Platz braucht, löscht im Ordner des Servers unter „backups/manifests“ die Liste, die so heißt wie die Sicherung im Inventar. Blöcke, die dann keine andere mehr braucht, verschwinden mit der nächsten Sicherung.',
  restore:
    'Unter „Vorhandene Sicherungen“ nennt „Prüfen & vorbereiten“ den Befehl, der eine Sicherung in einen leeren Ordner holt und dabei jeden Block prüft.',
};

type Needs = Pick<Ground, 'backups' | 'clock' | 'settings'>;

export function systemBackupOf({ backups, clock, settings }: Needs, inventory: BackupInventory): SystemBackup {
  const lastBackup = inventory.backups.find(({ summary }) => hasCome(summary.at, clock.now()));
  const { systemBackupWarningHours: limit } = operatingOf(settings).now().values;
  const existingIds = new Set(inventory.backups.map(({ id }) => id));
  const isKnown = inventory.state !== 'unreadable';
  // A backup whose list somebody has removed by hand isn't shown any more.
  const jobs = backups.jobs().filter(({ id, manifestSha256 }) => !manifestSha256 || !isKnown || existingIds.has(id));
  const pauseReason = jobs.find(({ executionState }) => executionState === 'paused')?.pauseReason;
  const isReady = backups.isReady();
  const damage = jobs.find(({ state }) => state === 'completed')?.damage;
  return {
    ready: isReady,
    ageWarning: !lastBackup || clock.now() - lastBackup.summary.at > limit * HOUR,
    reason: isReady ? READY : UNABLE,
    ...(damage !== undefined && { damage }),
    ...(lastBackup && { lastCompletedAt: seconds(lastBackup.summary.at) }),
    schedule: backups.schedule(),
    executionPolicy: backups.policy(),
    executionStatus: {
      state: backups.isRunning() ? 'active' : pauseReason ? 'paused' : 'idle',
      ...(pauseReason && !backups.isRunning() && { pauseReason }),
    },
    jobs,
    ...TEXTS,
  };
}

export function retentionOf({ settings }: Pick<Ground, 'settings'>): StorageReport['retention'] {
  const { systemBackupRetentionDays: days } = operatingOf(settings).now().values;
  return {
    items: [
      { kind: 'Systemsicherungen', policy: `Mindestens ${days} Tage geplant · nichts wird automatisch gelöscht` },
      { kind: 'Veröffentlichte Seiten', policy: `Die letzten ${KEPT} Stände` },
      { kind: 'Änderungsprotokoll', policy: 'Unbegrenzt' },
      { kind: 'Postausgang', policy: 'Die letzten 500 Mails, ebenso viele an alle' },
    ],
    note: TEXTS.retention,
  };
}
