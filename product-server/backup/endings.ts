// How a backup stands once its thread has ended, and what operators read of it.
import type { SystemBackupJob } from '../../app/shared/console/storage-actions.ts';
import { SCARCE } from '../disk.ts';
import { isFull } from '../storage.ts';
import type { Ending } from './thread.ts';

const FULL = `Angehalten: Auf dem Dateisystem des Servers bleiben ${SCARCE.critical} % frei. Schaffe Platz, und starte die Sicherung noch einmal. Was sie schon hat, bleibt erhalten.`;
const FAULTY =
  'SQLite findet in der Datenbank einen Fehler. Diese Sicherung zählt nicht; die früheren bleiben, wie sie sind.';
const FAILED = 'Ein unerwarteter Fehler hat die Sicherung angehalten. Er steht in der Ausgabe des Servers.';

type Ended = Partial<SystemBackupJob>;

const failed = (error: string): Ended => ({ state: 'failed', phase: 'failed', error });

/** `written`: its new bytes. */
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
      const { sha256, summary } = ending.captured;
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
      };
    }
  }
}
