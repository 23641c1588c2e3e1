// Whether a backup is still what it was, and how one gets a server out of it. Nothing is restored from here.
import { resolve } from 'node:path';
import { number } from '../../../app/shared/console/formats.ts';
import type { RecoveryPreparation } from '../../../app/shared/console/storage-actions.ts';
import { startTask } from '../../backup/worker-tasks.ts';
import type { Ground } from '../../endpoint.ts';
import { operatingOf } from '../../operating.ts';
import { entryOf, type WholeBackup } from './inventory.ts';

/** In milliseconds: how long the check may take. The page may wait for less. */
const TIMEOUT = 10_000;
const MARGIN = 1500;

const PRIVATE = 'Diese Sicherung enthält private Unterhaltungen. Sie verlässt den Server nicht über den Control Room.';

/** Whatever is in it, a shell takes it as one word. */
const quoted = (word: string) =>
  process.platform === 'win32' ? `"${word}"` : `'${word.replaceAll("'", String.raw`'\''`)}'`;

/** The new folder stands beside the server's own: within a checkout, the private data might go into its history. */
const restoring = (folder: string, { id }: WholeBackup) =>
  `npx node product-server/main.ts --data ${quoted(folder)} --restore ${quoted(`${id}=${folder}-restored`)}`;

const stepsOf = (folder: string, backup: WholeBackup): string[] => [
  'Läuft der alte Server noch, zuerst unter „Buchhaltung & Belege“ die Buchungsdaten exportieren und die Kündigungen notieren, die seit dieser Sicherung eingegangen sind: Der neue Server weiß von beidem nichts.',
  'Den jetzigen Ordner des Servers aufheben, auch wenn er beschädigt ist: In ihm liegen alle Sicherungen und die Schlüssel.',
  `Die Sicherung in einen neuen Ordner neben dem jetzigen holen. Der Befehl prüft jeden Block und endet; der laufende Server merkt nichts davon: ${restoring(resolve(folder), backup)}`,
  'Aus dem alten Ordner „network.key“ und, falls vorhanden, „secret.key“ in den neuen kopieren: Sie sind in keiner Sicherung. Ohne „secret.key“ sind Zugänge zu anderen Diensten neu einzutragen, und wer den Control Room mit einem Authenticator öffnet, richtet ihn neu ein; der Start mit --reset-factor NAME lässt dafür hinein und schaltet auch den für die Anmeldung am Konto aus.',
  'Den Server anhalten, den alten Ordner umbenennen, den neuen an seine Stelle setzen und wie immer starten.',
  'Wer seit dieser Sicherung sein Konto oder etwas anderes gelöscht hat, wäre danach wieder da. Diese Fälle vorher notieren und noch einmal löschen. Auch Passwörter und Anmeldungen sind dann wie damals.',
  'Monate, die seit dieser Sicherung begonnen haben, bucht der neue Server nicht noch einmal ab, und seine Belege haben eine eigene Nummernreihe. Nicht wissen kann er, welche Mitgliedschaften seitdem bestellt, gekündigt oder erstattet wurden: Neu bestellte fehlen, ihre Zahlung ist beim Anbieter zu erstatten. Gekündigte und erstattete verlängern sich wieder und sind noch einmal zu beenden. Wer seitdem nach einer Sperre wieder Zugang bekam, ist wieder gesperrt. Ruhende Mitgliedschaften, die im ersten Monat nach dem Start weitergehen, werden erst einen Monat später wieder abgebucht: Der alte Server kann es schon getan haben.',
];

type Verification = RecoveryPreparation['verification'];

export function createRecovery({ backups, folder, settings }: Pick<Ground, 'backups' | 'folder' | 'settings'>) {
  /** Checks under way: somebody who presses twice has a backup read once. */
  const running = new Map<string, Promise<Verification>>();

  async function verify(backup: WholeBackup): Promise<Verification> {
    const { requestTimeoutMs } = operatingOf(settings).now().values;
    const milliseconds = Math.min(TIMEOUT, requestTimeoutMs - MARGIN);
    const manifest = { path: backup.path, name: backup.name, id: backup.id, sha256: backup.sha256 };
    const { state, files, damaged } = await startTask({ kind: 'check', place: backups.place, manifest, milliseconds })
      .ended;
    const { sha256, summary } = backup;
    const lost = summary.missing > 0 ? ` · ${number(summary.missing)} hatte der Server schon vorher verloren` : '';
    switch (state) {
      case 'sound':
        return { state: 'verified', note: `${number(files)} Dateien, jeder Block ist unverändert${lost}`, sha256 };
      case 'late':
        return {
          state: 'server-check-required',
          note: 'Alle Blöcke zu lesen dauert hier zu lange. Der Befehl unten prüft jeden',
          sha256,
        };
      case 'damaged':
        return {
          state: 'mismatch',
          note:
            files === 0
              ? 'Schon die Liste ist verändert'
              : `${number(damaged)} von ${number(files)} Dateien ${damaged === 1 ? 'weicht' : 'weichen'} ab`,
          sha256,
        };
    }
  }
  return async (backup: WholeBackup): Promise<RecoveryPreparation> => {
    const checking = running.get(backup.id) ?? verify(backup).finally(() => running.delete(backup.id));
    running.set(backup.id, checking);
    const { name, bytes, at, kind } = entryOf(backup);
    return {
      backup: { name, bytes, at, kind },
      verification: await checking,
      downloadUnavailableReason: PRIVATE,
      steps: stepsOf(folder, backup),
    };
  };
}
