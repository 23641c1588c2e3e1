import assert from 'node:assert/strict';
import { test } from 'node:test';
import { duration, model } from './publication-model.ts';
import type { PublicationProgress } from './publication-progress.ts';

const NOW = 1000;
const runningProgress: PublicationProgress = {
  phase: 'copy',
  workerState: 'active',
  operationPercent: 87.44,
  stagePercent: 64.26,
  started: NOW - 125,
  updated: NOW - 2,
};

test('a publication is told as far as the server has confirmed it', () => {
  const summaryOf = (change: PublicationProgress, age = 0) => {
    const { overall, percent, stagePercent, worker, attention, index, label } = model(
      { ...runningProgress, ...change },
      NOW,
      age,
    );
    return [overall, percent, stagePercent, worker, attention, index, label];
  };
  const count = { known: true, filesDone: 4, filesTotal: 8, bytesDone: 0, bytesTotal: 0 };
  const copying = 'Übernehmen und prüfen';
  const none = { stagePercent: undefined as never };
  for (const [name, found, expected] of [
    ['runs', summaryOf({}), [87.44, null, 64.3, 'active', false, 6, copying]],
    [
      'never through before its end',
      summaryOf({ operationPercent: 100 }),
      [99, null, 64.3, 'active', false, 6, copying],
    ],
    ['waits', summaryOf({ workerState: 'queued' }), [0, null, 64.3, 'queued', false, 6, copying]],
    [
      'counts files where nothing has a size',
      summaryOf({ transfer: count }),
      [87.44, 50, 64.3, 'active', false, 6, copying],
    ],
    [
      'isn’t confirmed',
      summaryOf({ transfer: { ...count, known: false } }),
      [87.44, null, 64.3, 'active', false, 6, copying],
    ],
    ['bytes', summaryOf({ ...none, bytesDone: 5e6, bytesTotal: 2e7 }), [87.44, null, 25, 'active', false, 6, copying]],
    ['says nothing new', summaryOf({ updated: NOW - 20 }), [87.44, null, 64.3, 'active', true, 6, copying]],
    ['isn’t heard of', summaryOf({}, 20), [87.44, null, 64.3, 'unknown', true, 6, copying]],
    [
      'failed',
      summaryOf({ phase: 'failed', failedPhase: 'copy' }, 60),
      [87.44, null, 64.3, 'failed', true, 6, 'Veröffentlichung angehalten'],
    ],
    [
      'broke off',
      summaryOf({ phase: 'interrupted', failedPhase: 'copy', workerState: 'inactive' }),
      [87.44, null, 64.3, 'interrupted', true, 6, 'Unterbrochen · Wiederaufnahme möglich'],
    ],
    [
      'is through',
      summaryOf({ phase: 'complete' }, 60),
      [100, 100, 100, 'complete', false, -1, 'Veröffentlichung abgeschlossen'],
    ],
  ] as const) {
    assert.deepEqual(found, expected, name);
  }
  const { steps } = model({ ...runningProgress, phase: 'failed', failedPhase: 'copy' }, NOW);
  assert.deepEqual(
    steps.map(({ state, percent }) => [state, percent]),
    [...Array(6).fill(['done', 100]), ['current', 64.3], ['waiting', 0]],
  );
});

test('areas are told in their order, and only with counts that can be right', () => {
  const transfer = { known: true, filesDone: 9, filesTotal: 8, bytesDone: 30, bytesTotal: 40 };
  const { areas } = model({
    ...runningProgress,
    areas: {
      plugin: { changed: false, transfer },
      website: { changed: true, transfer, stage: { phase: 'copy', filesDone: 9, filesTotal: 8 } },
      server: {},
    },
  });
  assert.deepEqual(
    areas.map(({ id, percent, transfer: found, stage }) => [id, percent, found?.known && found.filesDone, stage]),
    [
      ['website', 75, 8, null],
      ['plugin', null, 8, null],
    ],
  );
});

test('a run counts to its end, and then stands still', () => {
  const elapsed = (change: PublicationProgress) => model({ ...runningProgress, ...change }, NOW).elapsedText;
  assert.deepEqual(
    [elapsed({}), elapsed({ phase: 'stopped' }), elapsed({ started: undefined as never }), duration(59.9)],
    ['2 Min. 5 Sek.', '2 Min. 3 Sek.', 'nicht gesondert gemeldet', '59 Sek.'],
  );
});
