import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { timers } from '../../../platform/time/timers.ts';
import { settled } from '../../../tests/waiting.ts';
import type { Bridge, BridgeOptions } from './bridge.ts';
import { bridgeError, createBridgeRecovery } from './bridge-recovery.ts';

const options = { getToken: () => '', onTabs: () => {}, onDisconnect: () => {} };

function supervise(t: TestContext, start: (attempt: number) => Promise<unknown> = async () => {}) {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const log: string[] = [];
  let seconds = 0;
  let closes = true;
  let running: { options: BridgeOptions; listening: boolean } | undefined;
  const recovery = createBridgeRecovery(
    {
      options,
      async createBridge(given) {
        log.push(`start ${seconds}`);
        await start(log.length);
        const bridge = { options: given, listening: true };
        running = bridge;
        return {
          isListening: () => bridge.listening,
          async close() {
            log.push('close');
            bridge.listening = !closes;
          },
        } as Bridge;
      },
      onBridge: (bridge) => void log.push(bridge ? 'up' : 'down'),
      onState: () => {},
    },
    timers,
  );
  const pass = async (more: number) => {
    for (let each = 0; each < more; each++) {
      seconds++;
      t.mock.timers.tick(1000);
      await settled();
    }
  };
  const stuck = () => {
    closes = false;
  };
  const fail = async () => {
    running?.options.onClosed?.();
    await settled();
  };
  return { recovery, log, pass, fail, stuck, free: () => running && Object.assign(running, { listening: false }) };
}

test('a taken port is tried four times, and again when the machine wakes', async (t) => {
  const taken = Object.assign(new Error(), { code: 'EADDRINUSE' });
  let free = false;
  const { recovery, log, pass } = supervise(t, async () => {
    if (!free) throw taken;
  });
  const first = await recovery.ensure();
  assert.equal(bridgeError(first), 'Die lokale Browser-Verbindung wird erneut hergestellt.');
  await pass(60);
  assert.deepEqual(log, ['start 0', 'start 1', 'start 6', 'start 21']);
  assert.match(bridgeError(recovery.state()), /konnte nicht geöffnet werden/);
  free = true;
  assert.equal(bridgeError(await recovery.ensure()), '');
  assert.equal(recovery.state().ready, true);
});

test('a bridge that dies again and again is not restarted forever', async (t) => {
  const { recovery, log, pass, fail } = supervise(t);
  await recovery.ensure();
  for (const wait of [1, 5, 15]) {
    await fail();
    assert.equal(recovery.state().errorCode, 'BRIDGE_CLOSED');
    await pass(wait - 1);
    assert.equal(recovery.state().ready, false);
    await pass(1);
    assert.equal(recovery.state().ready, true);
  }
  await fail();
  await pass(60);
  assert.equal(recovery.state().exhausted, true);
  assert.equal(log.filter((event) => event.startsWith('start')).length, 4);
});

test('a start that fails is tried again, also when the machine woke meanwhile', async (t) => {
  let refuse = () => {};
  const { recovery, log, pass } = supervise(t, (attempt) => {
    return attempt > 1 ? Promise.resolve() : new Promise((_, fail) => (refuse = () => fail(new Error())));
  });
  const started = recovery.ensure();
  await settled();
  const woken = recovery.ensure();
  refuse();
  await Promise.all([started, woken]);
  await pass(1);
  assert.deepEqual(log, ['start 0', 'start 1', 'up']);
});

test('a start that the end overtook closes what it made, unseen', async (t) => {
  let begin = () => {};
  const { recovery, log } = supervise(t, () => new Promise<void>((done) => (begin = done)));
  const started = recovery.ensure();
  await settled();
  const stopped = recovery.stop();
  begin();
  await Promise.all([started, stopped]);
  assert.deepEqual(log, ['start 0', 'close']);
  await recovery.ensure();
  assert.equal(log.length, 2);
});

test('a bridge that won’t close keeps others from starting until it has let go', async (t) => {
  const { recovery, log, pass, fail, stuck, free } = supervise(t);
  await recovery.ensure();
  stuck();
  await fail();
  await pass(60);
  assert.match(bridgeError(await recovery.ensure()), /nicht sicher geschlossen/);
  assert.deepEqual(log, ['start 0', 'up', 'down', 'close']);
  free();
  assert.equal((await recovery.ensure()).ready, true);
});
