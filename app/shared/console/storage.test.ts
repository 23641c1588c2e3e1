import assert from 'node:assert/strict';
import { test } from 'node:test';
import { storageReport, systemBackup } from '../../../tests/storage-report.ts';
import { executionNotes, isActiveJob, jobName } from './backup-jobs.ts';
import { backupClock, backupPolicyNotes } from './backup-window.ts';
import type { MirrorWorkerReport } from './mirror-actions.ts';
import { mirrorProgress, mirrorStand } from './mirror-rules.ts';
import type { StorageReport } from './storage-actions.ts';
import { backupCounts, notesHealth, projectVersions, standingOf, storageNotes } from './storage-standing.ts';

const NOW = 1_787_407_650;

test('what is old, unreadable or read in part is never told as confirmed', () => {
  const report = storageReport(NOW);
  const fresh = (age: number) => standingOf({ ...report, at: NOW - age }, NOW).fresh;
  assert.deepEqual([181, 180, -10, -11].map(fresh), [false, true, true, false]);

  const told = (changes: Partial<StorageReport>, isPreview = false) => {
    const given = storageReport(NOW, changes);
    const standing = standingOf(given, NOW, isPreview);
    return {
      counts: backupCounts(given, standing),
      versions: projectVersions(given, standing),
      notes: storageNotes(given, standing).map((note) => note.split(/(?<=[.;%]) /)[0]),
      health: notesHealth(given, standing),
    };
  };
  const sources = (sourceStates: StorageReport['backups']['sourceStates']) => ({
    backups: { ...report.backups, sourceStates },
  });
  assert.deepEqual(told(sources({ database: 'partial' })).counts, [
    'Mindestens 47',
    '24 Projekt · mindestens 14 Datenbank · 9 Release',
  ]);
  const unreadable = told(sources({ project: 'unreadable' }));
  assert.deepEqual(unreadable.counts, ['Unbekannt', 'unbekannt Projekt · 14 Datenbank · 9 Release']);
  assert.deepEqual([unreadable.versions, unreadable.notes.length], ['Unbekannt', 4]);

  const nobody = { fresh: false, at: null, volumes: [], groups: [] };
  const old = told({ at: NOW - 181, local: nobody });
  assert.deepEqual(old.notes, [
    'Der Servermessstand ist nicht aktuell bestätigt.',
    'Vom Entwicklungs-PC liegt noch keine Speichermeldung vor.',
  ]);
  // In the preview no PC is missing.
  assert.deepEqual(told({ server: { ...report.server, health: 'ok' }, local: nobody }, true).notes, []);
  const critical = {
    ...report.local,
    volumes: [{ label: 'D', freeBytes: 0, freePercent: 1, health: 'critical' }],
  } as const;
  assert.deepEqual(
    [told({ local: critical }).health, told({ local: { ...critical, fresh: false } }).health],
    ['critical', 'attention'],
  );
});

test('a backup’s state, its hours and why it rests are told in words', () => {
  assert.deepEqual([0, 1439, 1440, 0.5, undefined].map(backupClock), ['00:00', '23:59', '—', '—', '—']);
  const policy = systemBackup(NOW).executionPolicy;
  assert.ok(policy);
  const unconfirmed = ['Sicherungsfenster und Arbeitsvorrang sind aktuell nicht bestätigt.'];
  assert.deepEqual(backupPolicyNotes({ ...policy, timeZone: 'UTC' as never }), unconfirmed);
  assert.equal(backupPolicyNotes(policy).length, 3);

  const pauseReason = 'SQLITE_UNIT_BUDGET_EXCEEDED';
  assert.equal(jobName({ state: 'running', executionState: 'paused', pauseReason }), 'Sicherungsauftrag pausiert');
  assert.match(executionNotes({ state: 'paused', pauseReason })[1] ?? '', /^Die SQLite-Einheit wurde/);
  assert.deepEqual([isActiveJob({ state: 'paused_work' }), jobName({ state: 'new' as never })], [true, 'new']);
});

test('the copy on the PC is complete only once it was checked', () => {
  const worker = (phase: string, fullVerified = false): MirrorWorkerReport => ({
    ...{ jobId: '', revision: 1, runNonce: '', snapshotId: '', phase, fullVerified, verifiedBytes: 5, totalBytes: 5 },
  });
  assert.deepEqual(
    [worker('ready_to_verify'), worker('verified'), worker('verified', true)].map(mirrorProgress),
    [99, 99, 100],
  );
  assert.equal(mirrorStand({ worker: worker('verified'), fresh: true }), 'Prüfabschluss nicht bestätigt');
});
