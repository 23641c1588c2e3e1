// What operators are answered about the server's storage and its backups.
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import { literal, maxLength, object, pipe, string } from 'valibot';
import type { STORAGE_ACTIONS, StorageActions, StorageReport } from '../../../app/shared/console/storage-actions.ts';
import { healthOfSpace, SCARCE } from '../../disk.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { id } from '../../schemas.ts';
import { seconds } from '../../seconds.ts';
import type { Area } from '../console-answers.ts';
import { storageAlerts, storageHealth } from './alerts.ts';
import { createInventory, entryOf } from './inventory.ts';
import { mayEditMirror } from './mirror-answers.ts';
import { createPageRecovery, projectsOf, releasesOf } from './page-backups.ts';
import { createRecovery } from './recovery.ts';
import { createSpaceUsed } from './space-used.ts';
import { retentionOf, systemBackupOf } from './system-backup.ts';

/** The most backups that a page gets: it has no use for more. */
const MOST = 200;
const DATABASE = 'server.sqlite';

async function databasesIn(folder: string): Promise<StorageReport['databases']> {
  const [file, log, shared] = await Promise.all(
    ['', '-wal', '-shm'].map((part) => stat(join(folder, `${DATABASE}${part}`)).catch(() => undefined)),
  );
  if (!file) return [];
  return [
    {
      label: 'Konten, Chats und Second Layer',
      name: DATABASE,
      bytes: file.size,
      walBytes: log?.size ?? 0,
      sharedMemoryBytes: shared?.size ?? 0,
      at: seconds(Math.max(file.mtimeMs, log?.mtimeMs ?? 0)),
    },
  ];
}

export function storageArea(ground: Ground): Area<StorageActions, typeof STORAGE_ACTIONS> {
  const { disk, mirror, folder, backups } = ground;
  const inventory = createInventory(backups.place);
  const spaceUsed = createSpaceUsed(ground);
  const prepare = createRecovery(ground);
  const alerts = storageAlerts(ground);
  const preparePages = createPageRecovery(ground);

  return {
    answers: {
      'admin-storage': {
        takes: object({}),
        async run(_, operator): Promise<StorageReport> {
          const [space, used, databases, backupInventory] = await Promise.all([
            disk(),
            spaceUsed(operator.anew),
            databasesIn(folder),
            inventory(),
          ]);
          const [project, release] = [projectsOf(ground), releasesOf(ground)];
          return {
            at: seconds(used.at),
            // Nothing is confirmed of a disk that nobody can measure.
            fresh: space !== undefined,
            cached: used.cached,
            context: { preview: false },
            server: {
              health: space ? healthOfSpace(space.percent) : 'warning',
              freeBytes: space?.free ?? null,
              freePercent: space?.percent ?? null,
              totalBytes: space?.total ?? null,
              quotaNote:
                'Gemessen ist das Dateisystem, auf dem der Server seine Daten hat. Ein gebuchtes Kontingent kann kleiner sein.',
            },
            local: mirror.local(),
            thresholds: { warningFreePercent: SCARCE.warning, criticalFreePercent: SCARCE.critical },
            scan: { note: 'Gezählt wird im Ordner des Servers, je Bereich bis zu eine Million Dateien.' },
            groups: used.groups,
            databases,
            backups: {
              project,
              database: backupInventory.backups.slice(0, MOST).map(entryOf),
              release,
              sourceStates: { project: 'ok', database: backupInventory.state, release: 'ok' },
              inventoryState: 'ok',
              truncated: backupInventory.backups.length > MOST,
              projectVersions: new Set(project.flatMap(({ version }) => version ?? [])).size,
            },
            retention: retentionOf(ground),
            recovery: {
              note: 'Eine Sicherung wird immer in einen leeren Ordner geholt, nie über den laufenden Server.',
            },
            systemBackup: systemBackupOf(ground, backupInventory),
            localMirror: { ...mirror.state(), canEdit: mayEditMirror(ground, operator) },
          };
        },
      },
      'admin-storage-alerts': { takes: object({}), run: alerts },
      'admin-storage-recovery': {
        takes: object({ id: pipe(string(), maxLength(100)) }),
        async run({ id }) {
          const backup = (await inventory()).backups.find((each) => each.id === id);
          const prepared = backup ? await prepare(backup) : await preparePages(id);
          if (!prepared) throw Refused.of('Diese Sicherung gibt es nicht mehr.', 404);
          return prepared;
        },
      },
      'admin-system-backup-start': {
        takes: object({ confirmed: literal(true) }),
        async first(_, { log }) {
          log({ kind: 'backup', id: await backups.start() });
          return () => ({});
        },
      },
      'admin-system-backup-cancel': {
        takes: object({ id, confirmed: literal(true) }),
        async first({ id }, { log, foundDone }) {
          log({ kind: 'backup', id });
          if (!(await backups.cancel(id))) foundDone();
          return () => ({});
        },
      },
    },
    health: {
      storage: async () => storageHealth(await alerts(), systemBackupOf(ground, await inventory()), mirror.state()),
    },
  };
}
