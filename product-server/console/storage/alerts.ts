// What the owner hears of the storage on every page.
import type { StorageActions } from '../../../app/shared/console/storage-actions.ts';
import { healthOfSpace } from '../../disk.ts';
import type { Ground } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';

type Alerts = StorageActions['admin-storage-alerts']['out'];

export const storageAlerts =
  ({ disk, clock }: Pick<Ground, 'disk' | 'clock'>) =>
  async (): Promise<Alerts> => {
    const space = await disk();
    const health = space ? healthOfSpace(space.percent) : 'ok';
    const at = seconds(clock.now());
    if (!space || health === 'ok') return { health: 'ok', alerts: [], at };
    const left = space.percent.toLocaleString('de-DE', { maximumFractionDigits: 1 });
    const message = `Auf dem Dateisystem des Servers sind noch ${left} % frei.`;
    return { health: health === 'critical' ? 'critical' : 'attention', alerts: [{ message }], at };
  };
