// What operators are answered about the server's storage and its backups.
import { literal, object } from 'valibot';
import type { STORAGE_ACTIONS, StorageActions, StorageReport } from '../../../app/shared/console/storage-actions.ts';
import { healthOfSpace, SCARCE } from '../../disk.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import { id } from '../../shapes.ts';
import type { Area } from '../console-answers.ts';
import { storageAlerts } from './alerts.ts';
import { mayEditMirror } from './mirror-answers.ts';

const unable = () => Refused.of('Dieser Server kann noch keine Sicherungen machen.', 503);

export function storageArea(ground: Ground): Area<StorageActions, typeof STORAGE_ACTIONS> {
  const { clock, disk, mirror } = ground;
  return {
    answers: {
      'admin-storage': {
        takes: object({}),
        async run(_, operator): Promise<StorageReport> {
          const space = await disk();
          return {
            at: seconds(clock.now()),
            fresh: true,
            cached: false,
            context: { preview: false },
            server: {
              health: space ? healthOfSpace(space.percent) : 'warning',
              freeBytes: space?.free ?? null,
              freePercent: space?.percent ?? null,
              totalBytes: space?.total ?? null,
              quotaNote: 'Gemessen ist das Dateisystem, auf dem der Server seine Daten hat.',
            },
            local: mirror.local(),
            thresholds: { warningFreePercent: SCARCE.warning, criticalFreePercent: SCARCE.critical },
            scan: { note: '' },
            groups: [],
            databases: [],
            backups: {
              project: [],
              database: [],
              release: [],
              sourceStates: {},
              inventoryState: 'missing',
              truncated: false,
              projectVersions: 0,
            },
            retention: { items: [], note: '' },
            recovery: { note: '' },
            localMirror: { ...mirror.state(), canEdit: mayEditMirror(ground, operator) },
          };
        },
      },
      'admin-storage-alerts': { takes: object({}), run: storageAlerts(ground) },
      'admin-storage-recovery': {
        takes: object({ id }),
        run() {
          throw unable();
        },
      },
      'admin-system-backup-start': {
        takes: object({ confirmed: literal(true) }),
        run() {
          throw unable();
        },
      },
      'admin-system-backup-cancel': {
        takes: object({ id, confirmed: literal(true) }),
        run() {
          throw unable();
        },
      },
    },
  };
}
