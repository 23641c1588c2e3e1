import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { UserError } from '../../../../shared/user-error.ts';
import type { Reply } from '../host.ts';
import { createCalls } from './calls.ts';

test('what takes long is told once, and taken back by the very request that took long', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const waiting: ((reply: Reply) => void)[] = [];
  const told: string[] = [];
  const call = createCalls({
    host: { offline: false, call: () => new Promise((done) => waiting.push(done)) },
    notice: {
      slow: (number, seconds) => told.push(`${number} takes over ${seconds} s`),
      ended: (number) => told.push(`${number} ended`),
    },
    timeout: () => 5400,
  });
  const first = call('state');
  t.mock.timers.tick(5000);
  const second = call('state');
  t.mock.timers.tick(400);
  waiting[1]?.({ ok: false, code: 409 });
  const error = await second.catch((failure: UserError) => [failure.status, failure.message]);
  assert.deepEqual(error, [409, 'Die Anfrage konnte nicht abgeschlossen werden.']);
  waiting[0]?.({ ok: true });
  await first;
  t.mock.timers.tick(9999);
  assert.deepEqual(told, ['1 takes over 5 s', '2 ended', '1 ended']);
});
