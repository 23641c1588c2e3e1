// How the server tells of its storage: a disk that gets full, a backup under way, and a PC that copies the last one.
import type { LocalMirrorState } from '../app/shared/console/mirror-actions.ts';
import type {
  BackupInventoryEntry,
  BackupKind,
  StorageReport,
  SystemBackup,
  SystemBackupJob,
} from '../app/shared/console/storage-actions.ts';

const GIB = 1024 ** 3;
const MIB = 1024 ** 2;
const DAY = 86_400;
const DIGEST = '3d7f0b2a9c5e41868e1a4f6d0b93c72590b3f7e15a2c4d68b7f01e9c3a5d8246';

const job = (now: number, days: number): SystemBackupJob => ({
  id: String(days).padStart(32, 'a'),
  state: 'completed',
  phase: 'completed',
  created: now - days * DAY - 39_000,
  updated: now - days * DAY - 38_000,
  files: 12_486 - 95 * days,
  bytes: 36 * GIB,
  newBytes: 1.12 * GIB,
  reusedBytes: 34.9 * GIB,
  manifestSha256: DIGEST,
});

const jobs = (now: number): readonly SystemBackupJob[] => [
  {
    ...{ id: 'f'.repeat(32), state: 'running', phase: 'files', created: now - 319, updated: now - 2 },
    ...{ files: 11_902, bytes: 31.84 * GIB, newBytes: 214.7 * MIB, reusedBytes: 31.63 * GIB },
  },
  ...Array.from({ length: 13 }, (_, days) => job(now, days)),
];

const window = (now: number) =>
  ({
    schema: 1,
    timeZone: 'Europe/Berlin',
    ...{ startMinute: 0, endMinute: 1439, eligible: true, revision: 7, serverAt: now, windowEndAt: now + 35_000 },
  }) as const;

export const systemBackup = (now: number): SystemBackup => ({
  ready: true,
  ageWarning: false,
  reason: 'Der Server sichert Datenbank, Dateien und veröffentlichte Seiten, während er läuft.',
  lastCompletedAt: now - 38_000,
  schedule: { enabled: true, intervalHours: 24, nextAt: now + 48_000 },
  executionPolicy: window(now),
  executionStatus: { state: 'active' },
  jobs: jobs(now),
  scope: 'Gesichert werden die Datenbank, die Dateien der Mitglieder und die veröffentlichten Seiten.',
  consistency: 'Zu jedem Eintrag der Datenbank liegt seine Datei in der Sicherung.',
  security: 'Schlüssel, mit denen Zugänge versiegelt sind, gehören nicht dazu.',
  restore: 'Wiederhergestellt wird beim Start des Servers, in einen leeren Ordner.',
});

export const localMirror = (now: number): LocalMirrorState => ({
  note: 'Der PC holt sich eine fertige Systemsicherung vom Server und prüft sie vollständig.',
  executionPolicy: window(now),
  settings: {
    ...{ enabled: true, revision: 4, transferKiBps: 1024, sessionSeconds: 600, verifySeconds: 1800 },
    ...{ batchObjects: 4, batchSeconds: 45, cooldownSeconds: 900 },
  },
  worker: {
    ...{ jobId: 'job', revision: 12, runNonce: 'run', snapshotId: '0'.padStart(32, 'a'), phase: 'pulling' },
    ...{ fullVerified: false, settingsRevision: 4, policyRevision: 7, verifiedObjects: 5812, totalObjects: 9077 },
    ...{ verifiedBytes: 23.05 * GIB, totalBytes: 36.02 * GIB },
  },
  fresh: true,
  lastSeenAt: now - 25,
  manualHold: false,
  lastCommand: { action: 'start', ackState: 'accepted', ackAt: now - 2800 },
  controlRevision: 9,
  canEdit: true,
});

const backups = (kind: BackupKind, count: number, given: (at: number) => Partial<BackupInventoryEntry>) =>
  Array.from({ length: count }, (_, at) => ({
    ...{ id: `${kind}-${at}`, kind, name: `${kind}-${at}`, at: 0, bytes: 410 * MIB, files: 3918 },
    ...given(at),
  }));

export function storageReport(now: number, changes: Partial<StorageReport> = {}): StorageReport {
  const volume = (label: string, free: number, percent: number) =>
    ({
      label,
      freeBytes: free * GIB,
      freePercent: percent,
      health: percent > 10 ? 'ok' : 'warning',
    }) as const;
  const group = (label: string, size: number, files: number, complete = true) => ({
    ...{ label, bytes: size * GIB, files, complete },
  });
  return {
    at: now - 38,
    fresh: true,
    cached: true,
    context: { preview: false },
    server: {
      health: 'warning',
      freeBytes: 14.72 * GIB,
      freePercent: 9.2,
      totalBytes: 160 * GIB,
      quotaNote: 'Gemessen ist das Dateisystem des Servers. Ein gebuchtes Kontingent kann kleiner sein.',
    },
    local: {
      fresh: true,
      at: now - 25,
      volumes: [volume('System (C:)', 196.2, 41.3), volume('Daten (D:)', 66.1, 7.1), volume('Kopien (E:)', 160.2, 8.6)],
      groups: [group('Lokale Kopien', 108.4, 27_119), group('Projekt', 18.3, 96_402)],
    },
    thresholds: { warningFreePercent: 10, criticalFreePercent: 5 },
    scan: { note: '' },
    groups: [
      group('Systemsicherungen · Blöcke', 78.31, 318_204, false),
      group('Medien der Mitglieder', 33, 12_486),
      group('Datenbanken', 2.61, 6),
      group('Veröffentlichte Seiten', 0.4, 3918),
      group('Protokolle', 0.09, 61),
    ],
    databases: [
      {
        ...{ label: 'Konten, Chats und Second Layer', name: 'server.sqlite', bytes: 2.48 * GIB },
        ...{ walBytes: 18.2 * MIB, sharedMemoryBytes: 65_536, at: now },
      },
    ],
    backups: {
      project: backups('project', 24, (at) => ({
        name: `tivora-0.44.${13 - at}.zip`,
        at: now - 10_000 - at * DAY,
        version: `0.44.${13 - at}`,
        ...(at === 0 && { current: true, draft: true, publishedVersion: '0.44.12' }),
      })),
      database: backups('database', 14, (at) => ({ at: now - 40_000 - at * DAY, name: `Systemsicherung ${at}` })),
      release: backups('release', 9, (at) => ({ at: now - 70_000 - at * DAY, bytes: null })),
      sourceStates: { project: 'ok', database: 'ok', release: 'ok' },
      inventoryState: 'ok',
      truncated: false,
      projectVersions: 19,
    },
    retention: {
      items: [
        { kind: 'Systemsicherungen', policy: 'Mindestens 30 Tage; nichts wird von selbst gelöscht' },
        { kind: 'Änderungsprotokoll', policy: 'Unbegrenzt' },
      ],
      note: '',
    },
    recovery: { note: '' },
    systemBackup: systemBackup(now),
    localMirror: localMirror(now),
    ...changes,
  };
}
