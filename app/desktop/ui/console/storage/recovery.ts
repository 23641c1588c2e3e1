// How a single backup would be restored, and whether it may be trusted. Nothing is restored from here.
import { html, nothing, type TemplateResult } from 'lit-html';
import { icon } from '../../../../page/kit/icon.ts';
import { bytes, toTheSecond } from '../../../../shared/console/formats.ts';
import type {
  BackupInventoryEntry,
  RecoveryPreparation,
  Verification,
} from '../../../../shared/console/storage-actions.ts';
import { openReading } from '../blocks/dialogs.ts';
import { note } from '../blocks/note.ts';
import { type BadgeKind, badge } from '../blocks/signs.ts';
import { isOnWeb } from '../host.ts';
import type { Page } from '../page.ts';
import { openProtected, toDevelopment } from './parts.ts';

const CHECKED: Readonly<Record<Verification, readonly [words: string, kind: BadgeKind]>> = {
  verified: ['Prüfsumme bestätigt', 'online'],
  mismatch: ['Prüfsumme stimmt NICHT überein', 'blocked'],
  'checksum-calculated': ['Prüfsumme berechnet', 'unknown'],
  'server-check-required': ['Prüfung über geschützten Serverzugang erforderlich', 'attention'],
  'preparation-required': ['Isolierte Vorprüfung erforderlich', 'attention'],
  open: ['Prüfung offen', 'unknown'],
};

const DOWNLOAD = 'Ausgewählte Sicherung geschützt herunterladen';

/**
 * A link that saves a backup. The app's own window saves nothing: there the protected one opens, where this link works.
 */
const download = (page: Page, path: string, name: string): TemplateResult =>
  isOnWeb()
    ? html`<a class="btn line" href=${path} download=${name}>${icon('download', 's')}${DOWNLOAD}</a>`
    : html`<button type="button" class="btn line" @click=${openProtected(page, 'storage')}>${icon('download', 's')}${DOWNLOAD}</button>`;

function prepared(page: Page, found: RecoveryPreparation): TemplateResult {
  const { backup, verification, downloadUnavailableReason, downloadPath, steps } = found;
  const { state, note: about, sha256 } = verification;
  const [words, kind] = CHECKED[state] ?? CHECKED.open;
  const size = backup.bytes === null ? 'Release-Journal' : bytes(backup.bytes);
  return html`${note(`Ausgewählt: ${backup.name} · ${size} · ${toTheSecond(backup.at)}`)}
    <div class="checked">${badge([words, about].filter(Boolean).join(' · '), kind)}${
      sha256 ? html`<code class="raw">${sha256}</code>` : nothing
    }</div>
    ${downloadUnavailableReason ? note(downloadUnavailableReason) : nothing}
    ${downloadPath ? download(page, downloadPath, backup.name) : nothing}
    ${backup.kind === 'release' ? toDevelopment(page, 'Arbeitsstand & sicheren Wiederanlauf öffnen') : nothing}
    ${
      state === 'mismatch'
        ? html`<p class="status err" role="alert">Diese Sicherung nicht zur Wiederherstellung verwenden. Die Abweichung muss zuerst untersucht werden.</p>`
        : nothing
    }
    <ol class="recovery">${steps.map((step) => html`<li>${step}</li>`)}</ol>
    ${note('Es wurde keine Wiederherstellung ausgeführt. Ein Live-Datenbankwechsel erfordert Wartung, Vorabsicherung und eine gezielte Freigabe.')}`;
}

export const prepareRecovery = (page: Page, { id, name }: Pick<BackupInventoryEntry, 'id' | 'name'>): unknown =>
  openReading(page, {
    heading: `Wiederherstellung vorbereiten · ${name}`,
    loading: 'Die Auswahl wird geprüft. Es werden keine aktiven Dateien oder Nutzerdaten ersetzt.',
    keeps: true,
    leave: 'Schließen',
    load: () => page.ask('admin-storage-recovery', { id }),
    body: (found) => prepared(page, found),
  });
