import assert from 'node:assert/strict';
import { test } from 'node:test';
import { systemBackup } from '../../../tests/storage-report.ts';
import { storageAlerts, storageHealth } from './alerts.ts';

test('a disk that gets full is told by name, a PC that is off is not, and a broken backup is worse than an old one', async () => {
  const clock = { now: () => 5000, steady: () => 0 };
  const alertsFor = (percent: number, fresh: boolean, ...volumes: readonly number[]) =>
    storageAlerts({
      clock,
      disk: async () => ({ free: 1, total: 2, percent }),
      mirror: {
        local: () => ({ fresh, volumes: volumes.map((freePercent) => ({ label: 'Daten', freePercent })) }),
      } as never,
    })();
  assert.deepEqual(await alertsFor(10.04, true, 10.01), { health: 'ok', alerts: [], at: 5 });
  assert.deepEqual(await alertsFor(7.12, true, 5, 41), {
    health: 'critical',
    alerts: [{ message: 'Dateisystem des Servers: noch 7,1 % frei' }, { message: 'Daten: noch 5 % frei' }],
    at: 5,
  });
  const low = await alertsFor(7.12, false, 5);
  assert.deepEqual([low.health, low.alerts.length], ['attention', 1]);

  const [job] = systemBackup(5).jobs;
  const health = (changes: object) => storageHealth(low, { ...systemBackup(5), ...changes });
  assert.equal(health({ jobs: [{ ...job, state: 'failed' }] }).health, 'critical');
  const sound = { health: 'ok', alerts: [], at: 5 } as const;
  assert.equal(storageHealth(sound, { ...systemBackup(5), damage: 'files/1' }).health, 'attention');
  assert.equal(
    health({ ageWarning: true }).message,
    'Dateisystem des Servers: noch 7,1 % frei. Eine aktuelle Systemsicherung fehlt.',
  );
});
