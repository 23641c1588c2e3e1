// What operators hear of the storage on every page: which disk gets full, the server's or one of the owner's PC, and
// whether there is a backup to rely on.
import { percent } from '../../../app/shared/console/formats.ts';
import type { LocalMirrorState } from '../../../app/shared/console/mirror-actions.ts';
import type { PageHealth } from '../../../app/shared/console/shell-actions.ts';
import type { StorageActions, SystemBackup } from '../../../app/shared/console/storage-actions.ts';
import { healthOfSpace } from '../../disk.ts';
import type { Ground } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';

type Alerts = StorageActions['admin-storage-alerts']['out'];

export const storageAlerts =
  ({ disk, clock, mirror }: Pick<Ground, 'disk' | 'clock' | 'mirror'>) =>
  async (): Promise<Alerts> => {
    const space = await disk();
    const { fresh, volumes } = mirror.local();
    const disks = [
      ...(space ? [{ label: 'Dateisystem des Servers', freePercent: space.percent }] : []),
      // Nobody knows how full the disks of a PC are that is off.
      ...(fresh ? volumes : []),
    ];
    const scarce = disks.filter(({ freePercent }) => healthOfSpace(freePercent) !== 'ok');
    const isCritical = scarce.some(({ freePercent }) => healthOfSpace(freePercent) === 'critical');
    return {
      health: isCritical ? 'critical' : scarce.length > 0 ? 'attention' : 'ok',
      alerts: scarce.map(({ label, freePercent }) => ({ message: `${label}: noch ${percent(freePercent)} frei` })),
      at: seconds(clock.now()),
    };
  };

/** How the page stands as a whole, for those who haven't opened it. */
export function storageHealth(
  { health, alerts, at }: Alerts,
  { jobs, ageWarning, damage }: SystemBackup,
  { worker }: Pick<LocalMirrorState, 'worker'> = {},
): PageHealth {
  const isBroken = jobs[0]?.state === 'failed';
  const isCopyBroken = worker?.phase === 'failed';
  const messages = [
    ...alerts.map(({ message }) => `${message}.`),
    isBroken && 'Die letzte Systemsicherung ist nicht vollständig.',
    isCopyBroken && 'Die lokale Sicherung auf dem PC ist fehlgeschlagen.',
    ageWarning && 'Eine aktuelle Systemsicherung fehlt.',
    damage !== undefined && 'Sicherungen haben Schäden, die der Server nicht beheben kann.',
  ].filter((message) => message !== false);
  return {
    health:
      isBroken || isCopyBroken
        ? 'critical'
        : health === 'ok' && (ageWarning || damage !== undefined)
          ? 'attention'
          : health,
    checkedAt: at,
    message: messages.join(' ') || 'Freier Speicher und Systemsicherung in Ordnung',
  };
}
