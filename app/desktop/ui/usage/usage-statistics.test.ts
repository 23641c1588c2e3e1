import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AppState } from '../../../shared/app-state.ts';
import type { UsageRecord } from '../../../shared/usage/usage.ts';
import { createUsageStatistics, USAGE_PREFERENCE } from './usage-statistics.ts';

const MIRA = { id: 'a'.repeat(32), username: 'Mira', usageAgeGroup: '30-44', createdAt: 1 } as const;

function openStatistics(saves = async () => ({ ok: true })) {
  const records: UsageRecord[] = [];
  let state = {
    profileKey: 'one',
    account: MIRA,
    config: { serverUrl: 'x' },
    rendererPrefs: {},
  } as unknown as AppState;
  let now = Date.parse('2026-05-31T23:59:00Z');
  const statistics = createUsageStatistics({
    state: () => state,
    async save({ value }) {
      const reply = await saves();
      if (reply.ok) state = { ...state, rendererPrefs: { [USAGE_PREFERENCE]: value } };
      return reply;
    },
    async send(record) {
      records.push(record);
    },
    now: () => now,
  });
  return {
    ...statistics,
    sent: () => records.splice(0).map(({ dimension, bucket }) => `${dimension} ${bucket}`),
    stored: () => JSON.parse(state.rendererPrefs?.[USAGE_PREFERENCE] ?? '{}'),
    switchTo: (account: AppState['account']) => (state = { ...state, account }),
    pass: (time: number) => (now += time),
  };
}

test('each group is told once a month, and what follows from the account is never stored', async () => {
  const usage = openStatistics();
  await Promise.all([usage.report(), usage.report()]);
  await usage.report();
  assert.deepEqual(usage.sent(), ['age 30-44', 'tenure longer']);
  const reported = { age: '2026-05', tenure: '2026-05' };
  assert.deepEqual(usage.stored(), { enabled: true, month: '2026-05', reported });
  usage.pass(60_000);
  await usage.store(usage.owner(), { ...usage.consent(), age: 'unspecified', gender: 'female' });
  await usage.report();
  assert.deepEqual(usage.sent(), ['gender female', 'tenure longer']);
  usage.pass(31 * 86_400_000);
  await usage.store(usage.owner(), { ...usage.consent(), enabled: false });
  await usage.report();
  assert.deepEqual(usage.sent(), []);
});

test('nothing is sent that could not be marked, and nothing in another’s name', async () => {
  const refused = openStatistics(async () => ({ ok: false }));
  await refused.report();
  assert.deepEqual(refused.sent(), []);

  let saved = (_: { ok: boolean }) => {};
  const usage = openStatistics(() => new Promise((done) => (saved = done)));
  const mira = usage.owner();
  const running = usage.report();
  usage.switchTo(null);
  saved({ ok: true });
  await running;
  assert.deepEqual(usage.sent(), []);
  await assert.rejects(usage.store(mira, { enabled: true }), /erneut öffnen/);
});
