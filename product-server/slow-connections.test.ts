import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import { test } from 'node:test';
import { limitWaitingBytes } from './slow-connections.ts';

test('of one sender’s answers that nobody reads, those go that have waited longest', () => {
  const hold = limitWaitingBytes(100);
  const ended: string[] = [];
  function wait(name: string, sender: string, bytes: number) {
    const answer = Object.assign(new EventEmitter(), { destroy: () => ended.push(name) });
    hold(sender, answer, bytes);
    return answer;
  }
  wait('first', 'a stranger', 50);
  const read = wait('read', 'a stranger', 40);
  wait('elsewhere', 'a home', 90);
  read.emit('close');
  wait('second', 'a stranger', 50);
  assert.deepEqual(ended, []);
  wait('third', 'a stranger', 60);
  assert.deepEqual(ended, ['first', 'second']);
});
