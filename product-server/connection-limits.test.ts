import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { test } from 'node:test';
import { createPlaces } from './connection-limits.ts';

test('who holds connections open keeps nobody out, and whoever is there stays', () => {
  const come = createPlaces(({ sender = '' }) => sender, 200);
  function connect(remoteAddress: string, bytesRead: number) {
    const socket = Object.assign(new EventEmitter(), { remoteAddress, bytesRead, isOpen: true, destroy });
    function destroy() {
      socket.isOpen = false;
      socket.emit('close');
    }
    come(socket as unknown as Socket);
    return socket;
  }
  const pupils = Array.from({ length: 90 }, () => connect('a school', 500));
  const elsewhere = connect('a home', 0);
  const silent = Array.from({ length: 1000 }, () => connect('a school', 0));
  assert.equal(silent.filter(({ isOpen }) => isOpen).length, 10);
  const late = connect('a school', 500);
  assert.ok([...pupils, elsewhere, late].every(({ isOpen }) => isOpen));
  // Once nobody is silent any more, those make room who say nothing new.
  const more = Array.from({ length: 100 }, () => connect('a school', 500));
  assert.ok(more.at(-1)?.isOpen);
  assert.equal([...pupils, ...silent, late, ...more].filter(({ isOpen }) => isOpen).length, 100);
});
