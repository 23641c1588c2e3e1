// What stands between the services outside and their calls, on one database that outlives restarts.

import assert from 'node:assert/strict';
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { temporary } from '../../tests/temporary.ts';
import { migrateAll } from '../all-migrations.ts';
import { openSettings } from '../settings.ts';
import { openAi } from './ai.ts';
import type { Once } from './calls.ts';
import { NotDone } from './functions.ts';

function openServer() {
  const folder = temporary();
  const database = new DatabaseSync(join(folder, 'server.sqlite'));
  migrateAll(database);
  let now = Date.parse('2026-05-31T23:59:00Z');
  const clock = { now: () => now, steady: () => now };
  const settings = openSettings({ database, clock });
  return {
    folder,
    restart: () => openAi({ database, clock, settings, folder }),
    pass: (time: number) => (now += time),
  };
}

test('a key is kept sealed, known again by its mark, and changed only by who saw the last change', () => {
  const { folder, restart } = openServer();
  const ai = restart();
  const key = 'sk-typed-by-somebody';
  for (const slot of ['help', 'help-voice', 'feedback', 'development'] as const) {
    assert.equal(ai.keys.open(slot), undefined);
    const told = ai.keys.change(slot, 1, { key, projectLabel: 'Eins' });
    assert.doesNotMatch(JSON.stringify([told, ai.keys.now(slot)]), /typed/);
    assert.equal(restart().keys.open(slot), key);
  }
  const marks = new Set(['help', 'feedback'].map((slot) => ai.keys.now(slot as 'help').fingerprint));
  assert.equal(marks.size, 1);
  for (const file of globSync('**/*', { cwd: folder, withFileTypes: true }).filter((file) => file.isFile())) {
    assert.ok(!readFileSync(join(file.parentPath, file.name)).includes('typed'), file.name);
  }
  // The same change comes again after a lost answer; then another one by somebody who hasn't seen it.
  ai.keys.change('feedback', 1, { key, projectLabel: 'Eins' });
  assert.throws(() => ai.keys.change('feedback', 1, { key: 'sk-other' }), /Inzwischen/);
  ai.keys.change('feedback', 2, { enabled: true });
  assert.throws(() => ai.keys.change('feedback', 2, { key: '' }), /Inzwischen/);
  ai.keys.change('feedback', 3, { key: '' });
  assert.deepEqual([ai.keys.open('feedback'), ai.keys.now('feedback').configured], [undefined, false]);
});

test('uses count in whole days and months, over restarts, and all or none of them', () => {
  const { restart, pass } = openServer();
  const day = { of: 'help', per: 'day', most: 3 } as const;
  const own = { ...day, most: 2, visitor: 'a' } as const;
  const month = { of: 'help-tokens', per: 'month', most: 1000, amount: 400 } as const;
  assert.ok(restart().uses.take([day, own, month]));
  const { uses } = restart();
  assert.ok(uses.take([day, own, month]));
  for (const beyond of [[day, own], [day, month], [month]]) assert.equal(uses.take(beyond), undefined);
  assert.deepEqual([uses.now('help', 'day'), uses.now('help-tokens', 'month')], [2, 800]);
  assert.ok(uses.take([day, { ...own, visitor: 'b' }]));
  assert.equal(uses.take([day]), undefined);
  pass(60_000);
  assert.deepEqual(
    [uses.now('help', 'day'), uses.now('help', 'day', 'a'), uses.now('help-tokens', 'month')],
    [0, 0, 0],
  );
  assert.ok(uses.take([day, own, month]));
});

test('a paid call is made once, whatever happens to it', async (t) => {
  const log = t.mock.method(console, 'error', () => {});
  const { restart } = openServer();
  const ai = restart();
  const calledJobs: string[] = [];
  const call = (job: string, answer: () => Promise<number>): Once<number> => ({
    purpose: 'development',
    job,
    uses: [{ of: 'development-micros', per: 'month', most: 1000, amount: 400 }],
    ask(call) {
      calledJobs.push(call);
      return answer();
    },
    keep: (used) => ({ 'development-micros': used }),
  });
  const spent = () => ai.uses.now('development-micros', 'month');

  const answer = Promise.withResolvers<number>();
  const slow = ai.calls.once(call('slow', () => answer.promise));
  assert.equal(await ai.calls.once(call('slow', async () => 1)), 'running');
  assert.equal(restart().calls.of('development', 'slow')?.state, 'outcome-unknown', 'killed meanwhile');
  answer.resolve(300);
  assert.deepEqual([await slow, spent()], ['done', 300]);

  const fails = (error: Error) => async () => Promise.reject(error);
  assert.deepEqual([await ai.calls.once(call('refused', fails(new NotDone()))), spent()], ['not-done', 300]);
  assert.deepEqual([await ai.calls.once(call('refused', async () => 100)), spent()], ['done', 400]);
  for (const _ of ['at first', 'again']) {
    assert.deepEqual(
      [await ai.calls.once(call('lost', fails(new Error('Wrong key: sk-typed')))), spent()],
      ['outcome-unknown', 800],
    );
  }
  assert.equal(await ai.calls.once(call('dear', async () => 1)), 'limit');
  ai.calls.settle('development', 'lost', () => ({ 'development-micros': 50 }));
  assert.deepEqual([await restart().calls.once(call('lost', async () => 1)), spent()], ['done', 450]);
  assert.deepEqual(
    calledJobs,
    ['slow', 'refused', 'refused', 'lost'].map((job) => `development-${job}`),
  );
  // A call whose answer couldn't be kept doesn't go out again either.
  const keep = () => {
    throw new Error('The disk is full');
  };
  assert.equal(await ai.calls.once({ ...call('full', async () => 1), keep }), 'outcome-unknown');
  const said = log.mock.calls.map(({ arguments: words }) => words.join(' ')).join();
  assert.match(said, /The disk is full/);
  assert.doesNotMatch(said, /typed/);
});
