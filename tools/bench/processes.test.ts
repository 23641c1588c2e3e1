import assert from 'node:assert/strict';
import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { test } from 'node:test';
import { reply } from './processes.ts';

test('a process that has answered and ended has answered, also where its end is heard of first', async () => {
  const soon = new EventEmitter() as ChildProcess;
  const answer = reply(soon);
  soon.emit('exit', 0);
  await new Promise(setImmediate);
  soon.emit('message', 'done');
  soon.emit('disconnect');
  assert.equal(await answer, 'done');

  const silent = new EventEmitter() as ChildProcess;
  const none = reply(silent);
  silent.emit('disconnect');
  await assert.rejects(none, /without an answer/);
});
