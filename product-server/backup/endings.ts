// How a backup stands once its thread has ended, and what operators read of it.
import { number } from '../../app/shared/console/formats.ts';
import type { SystemBackupJob } from '../../app/shared/console/storage-actions.ts';
import { SCARCE } from '../disk.ts';
import { isFull } from '../storage.ts';
import type { Ending } from './thread.ts';
import type { Losses } from './unfinished.ts';

const FULL = `Angehalten: Auf dem Dateisystem des Servers müssen ${SCARCE.critical} % frei bleiben. Schaffe Platz, und starte die Sicherung noch einmal. Was sie schon hat, bleibt erhalten.`;
const FAULTY =
  'SQLite findet in der Datenbank einen Fehler. Diese Sicherung zählt nicht; die früheren bleiben, wie sie sind.';
const FAILED = 'Ein unerwarteter Fehler hat die Sicherung angehalten. Er steht in der Ausgabe des Servers.';

/** More names than these help nobody. */
const NAMED = 5;

const listed = (names: readonly string[]) =>
  `${names.slice(0, NAMED).join(', ')}${names.length > NAMED ? ` und ${number(names.length - NAMED)} weitere` : ''}`;

function damageOf({ backups, files }: Losses): string | undefined {
  const told = [
    backups.length > 0 && `Beschädigt und nicht mehr wiederherzustellen: ${listed(backups.map(({ name }) => name))}.`,
    files.size > 0 &&
      `In Sicherungen beschädigt, und auf dem Server nicht mehr da: ${listed([...files].map(([path, name]) => `${path} (${name})`))}.`,
  ].filter((text) => text !== false);
  return told.length > 0
    ? `${told.join(' ')} Wer die Listen dieser Sicherungen löscht, liest das nach der nächsten nicht mehr.`
    : undefined;
}

type Ended = { readonly [Key in keyof SystemBackupJob]?: SystemBackupJob[Key] | undefined };

const failed = (error: string): Ended => ({ state: 'failed', phase: 'failed', error });

/** `written`: how many bytes the backup wrote anew. */
export function afterBackup(ending: Exclude<Ending, { readonly kind: 'rest' }>, written: number): Ended {
  switch (ending.kind) {
    case 'stop':
      return { state: 'cancelled', phase: 'cancelled' };
    case 'full':
      return failed(FULL);
    case 'faulty':
      return failed(FAULTY);
    case 'failed':
      return failed(isFull(ending.error) ? FULL : FAILED);
    case 'done': {
      const { sha256, summary, lost } = ending.captured;
      const { files, bytes } = summary;
      const newBytes = Math.min(bytes, written);
      return {
        state: 'completed',
        phase: 'completed',
        files,
        bytes,
        newBytes,
        reusedBytes: bytes - newBytes,
        manifestSha256: sha256,
        damage: damageOf(lost),
      };
    }
  }
}
