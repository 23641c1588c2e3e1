import assert from 'node:assert/strict';
import { test } from 'node:test';
import { liveModel } from './live-model.ts';

const NOW = 1_700_000_000;
const about = (page: string, reply: object) =>
  liveModel(page, reply, NOW).rows.map(({ id, value, health }) => [id, value, health]);

test('a page shows what its answer reports, and nothing that it doesn’t', () => {
  const probe = { reachable: true, ms: 1234, checkedAt: NOW };
  for (const [page, reply, rows] of [
    ['overview', {}, []],
    ['overview', { counts: { users: '5', posts: 3 } }, [['count-posts', 3, 'ok']]],
    [
      'system',
      { services: { x: probe }, serverTime: NOW, databaseMs: 250 },
      [
        ['x', '1.234 ms', 'ok'],
        ['database', '250 ms', 'attention'],
      ],
    ],
    ['users', { items: [1, 2] }, [['displayed', 2, 'ok']]],
    [
      'ai',
      { at: NOW, workers: [{ health: 'blocked', usage: { remaining: 0 } }, {}] },
      [
        ['worker-0', null, 'critical'],
        ['worker-1', null, 'attention'],
        ['quota-0', 0, 'attention'],
      ],
    ],
    [
      'storage',
      {
        at: NOW,
        server: { health: 'ok' },
        backups: {
          inventoryState: 'ok',
          sourceStates: { project: 'partial', release: 'denied' },
          project: [1, 2, 3],
          database: [],
          release: [1],
        },
        local: { fresh: true, at: String(NOW), volumes: [{ health: 'ok', freePercent: 12.5 }] },
      },
      [
        ['disk', null, 'ok'],
        ['backup-project', 'Mindestens 3', 'attention'],
        ['backup-database', 0, 'ok'],
        ['backup-release', null, 'attention'],
        // Only a number counts as a time.
        ['local-0', '12,5 % frei', 'attention'],
      ],
    ],
  ] as const) {
    assert.deepEqual(about(page, reply), rows, page);
  }
  const old = liveModel('storage', { at: NOW, fresh: false, server: {}, backups: {}, local: {} }, NOW);
  assert.equal(old.sourceFresh, false);
  assert.match(old.rows[0]?.detail ?? '', /^Letzter bekannter Servermessstand/);
});
