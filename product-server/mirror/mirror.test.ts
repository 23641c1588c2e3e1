import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import type { MirrorCommand } from '../../app/shared/console/mirror-actions.ts';
import type { ServerActions } from '../../app/shared/server-actions.ts';
import { layAccount } from '../../tests/accounts.ts';
import { openAlone } from '../../tests/endpoint.ts';
import { giveFactor } from '../../tests/second-factor.ts';
import { migrateAll } from '../all-migrations.ts';
import { openLayers } from '../server-actions.ts';
import { openSettings } from '../settings.ts';
import { openMirror } from './mirror.ts';
import type { AskPc, ForPc, PcReport } from './pc.ts';

const HOUR = 3_600_000;
const WINDOW = {
  schema: 1,
  timeZone: 'Europe/Berlin',
  startMinute: 0,
  endMinute: 1439,
  revision: 1,
  serverAt: 0,
} as const;

function openPc() {
  let now = Date.parse('2026-08-22T10:00Z');
  const clock = { now: () => now, steady: () => now };
  const asked: ForPc[] = [];
  let answer: PcReport | 'off' | 'lost' = 'off';
  const pc: AskPc = async (told) => {
    asked.push(told);
    if (answer === 'lost') throw new Error('The answer was lost');
    return answer === 'off' ? undefined : answer;
  };
  const hours = { eligible: true };
  const database = new DatabaseSync(':memory:');
  migrateAll(database);
  const settings = openSettings({ database, clock });
  const mirror = openMirror({ settings, clock, pc, policy: () => ({ ...WINDOW, ...hours }) });
  return {
    mirror,
    hours,
    asked,
    pass: (time: number) => (now += time),
    says: (given: typeof answer) => (answer = given),
    /** Gives an order as the page sends it, from what it was last shown. */
    order(command: MirrorCommand['command'], given: Partial<MirrorCommand> = {}) {
      const { controlRevision, worker, desired } = mirror.state();
      const { jobId = null, revision = null, runNonce = null, snapshotId } = worker ?? {};
      mirror.order({
        command,
        confirmed: true,
        controlRevision,
        ...{ jobId, revision, runNonce },
        ...(snapshotId && { snapshotId }),
        ...(desired && { commandId: desired.commandId }),
        ...given,
      });
    },
  };
}

const report = (worker: Partial<PcReport['worker']>, answer?: PcReport['answer']): PcReport => ({
  worker: {
    ...{ jobId: 'job', revision: 1, runNonce: 'run', snapshotId: 'one', phase: 'pulling', fullVerified: false },
    ...worker,
  },
  ...(answer && { answer }),
  volumes: [{ label: 'Daten (D:)', freeBytes: 5e9, freePercent: 5 }],
  groups: [],
});

test('an order waits for the PC and its hours, goes there once, and is told as it was answered', async () => {
  const { mirror, order, asked, says, pass, hours } = openPc();
  order('start', { snapshotId: 'one' });
  assert.throws(() => order('start', { snapshotId: 'two' }), { status: 409 });
  // The PC is off: the order can still be taken back.
  await mirror.look();
  order('cancel-pending');
  assert.equal(mirror.state().lastCommand?.ackState, 'cancelled-before-delivery');

  hours.eligible = false;
  order('start', { snapshotId: 'one' });
  assert.equal(mirror.state().delivery, 'policy-deferred');
  await mirror.look();
  assert.equal(asked.at(-1)?.order, undefined);
  hours.eligible = true;
  says('lost');
  await assert.rejects(mirror.look());
  const id = asked.at(-1)?.order?.id ?? '';
  // The PC may have begun with it.
  assert.throws(() => order('cancel-pending'), { status: 409 });
  says(report({}, { id, state: 'accepted' }));
  await mirror.look();
  const { desired, lastCommand, worker, fresh } = mirror.state();
  assert.deepEqual(
    [asked.at(-1)?.order?.id, desired, lastCommand?.ackState, worker?.phase, fresh],
    [id, undefined, 'accepted', 'pulling', true],
  );
  assert.deepEqual(mirror.local().volumes[0]?.health, 'critical');

  pass(HOUR);
  assert.deepEqual([mirror.state().fresh, mirror.local().fresh], [false, false]);
  hours.eligible = false;
  // Stopping needs no hours, and nothing starts by itself after it.
  order('pause');
  await mirror.look();
  assert.deepEqual([asked.at(-1)?.order?.action, mirror.state().manualHold], ['pause', true]);
});

test('somebody who looked at an older state changes nothing, and an order that nobody took makes room for the next', async () => {
  const { mirror, order, says, pass, asked } = openPc();
  says(report({ phase: 'paused' }));
  await mirror.look();
  for (const old of [{ controlRevision: 0 }, { revision: 0 }, { runNonce: null }, { snapshotId: 'two' }]) {
    assert.throws(() => order('resume', old), { status: 409 }, JSON.stringify(old));
  }
  // The PC takes no such order in this phase.
  assert.throws(() => order('verify'), { status: 409 });
  says('off');
  order('cancel');
  pass(25 * HOUR);
  assert.equal(mirror.state().commandExpired, true);
  await mirror.look();
  assert.equal(asked.at(-1)?.order, undefined);
  assert.throws(() => order('resume', { commandId: 'another' }), { status: 409 });
  order('resume');
  assert.deepEqual([mirror.state().desired?.action, mirror.state().manualHold], ['resume', false]);
});

test('only an owner with a second factor reaches the PC, and switching it on takes their password', async () => {
  const server = openAlone<keyof ServerActions>(openLayers, ['Mira=owner']);
  const { id, password } = await layAccount(server, 'Mira');
  const { token } = server.accounts.signIn(id);
  const mirrorOf = async () =>
    (await server.ask('admin-storage', {}, token)).localMirror as { canEdit: boolean; settings: { revision: number } };
  const save = async (password?: string, enabled = true) => {
    const { settings } = await mirrorOf();
    const { revision, ...values } = settings;
    const fields = { revision, values: { ...values, enabled }, ...(password && { password }) };
    return (await server.ask('admin-backup-mirror-settings', fields, token)).status;
  };
  assert.deepEqual([(await mirrorOf()).canEdit, await save(password)], [false, 403]);
  giveFactor(server, id, token);
  assert.equal((await mirrorOf()).canEdit, true);
  assert.deepEqual([await save(), await save('wrong'), await save(password), await save()], [403, 403, 200, 200]);
  const command = { command: 'start', controlRevision: 1, confirmed: true, snapshotId: 'one' };
  const nobody = { jobId: null, revision: null, runNonce: null };
  // This server has made no backup.
  assert.equal((await server.ask('admin-backup-mirror-command', { ...command, ...nobody }, token)).status, 404);
});
