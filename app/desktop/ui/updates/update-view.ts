// How the state of updates reads, wherever it shows.

import { count } from '../../../page/kit/count.ts';
import { t } from '../../../page/texts.ts';
import type { AppState, UpdateState } from '../../../shared/app-state.ts';
import { BYTES } from '../../../shared/formats.ts';

/** After so many seconds without new bytes, the download says that it waits. */
const STALLED_AFTER = 8;

export const installedLabel = ({ displayVersion, version }: AppState): string => displayVersion || version;
export const isTransferring = ({ status }: UpdateState): boolean => status === 'downloading' || status === 'installing';
export const isBusy = (update: UpdateState): boolean => update.status === 'checking' || isTransferring(update);
export const isAvailable = ({ availableVersion, status }: UpdateState): boolean =>
  availableVersion !== undefined || status === 'available';

/** Only an installed app can repair itself. */
export const repairsItself = ({ capabilities }: Pick<AppState, 'capabilities'>): boolean =>
  capabilities.appRepair === 1 && capabilities.nativeWindows;

/** What the button at the top says. */
export function updateLabel(update: UpdateState): string {
  if (isAvailable(update) && !isTransferring(update)) return t('✦ Aktualisieren');
  if (isBusy(update)) return t('↻ Prüfung / Update läuft …');
  return update.status === 'current' ? t('✓ Aktuell') : t('↻ Version prüfen');
}

export function updateTitle(update: UpdateState): string {
  const { availableVersion: version } = update;
  if (version !== undefined) return t('Version {version} verfügbar – Update öffnen', { version });
  return isAvailable(update) ? t('Neue Version verfügbar – Update öffnen') : t('Nach Updates suchen');
}

/** The line below the progress bar. */
export function progressDetail(update: UpdateState): string {
  const { status, percent = 0, bytesDone = 0, bytesTotal, elapsedSeconds = 0, waitingSeconds = 0 } = update;
  if (status === 'installing') {
    return t(
      'Windows-Installation wird vorbereitet. Die App schließt nach der bestätigten Übergabe; der Installationsassistent zeigt seinen eigenen Fortschritt.',
    );
  }
  if (status !== 'downloading') return '';
  return [
    `${count(percent)} %`,
    bytesTotal &&
      t('{done} von {total} MiB', { done: count(bytesDone / BYTES.MiB), total: count(bytesTotal / BYTES.MiB) }),
    t('{seconds} Sek.', { seconds: count(elapsedSeconds) }),
    waitingSeconds >= STALLED_AFTER &&
      t('Seit {seconds} Sekunden keine neuen Daten. Der Download wartet auf die Verbindung.', {
        seconds: count(waitingSeconds),
      }),
  ]
    .filter(Boolean)
    .join(' · ');
}
