import assert from 'node:assert/strict';
import { EventEmitter } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { test } from 'node:test';
import { limitConnections, limitRequests } from './connection-limits.ts';

test('somebody who holds connections open keeps nobody out, and whoever is there stays', () => {
  const come = limitConnections(({ sender = '' }) => sender, 200);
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
  // Once nobody is silent any more, those who say nothing new make room.
  const more = Array.from({ length: 100 }, () => connect('a school', 500));
  assert.ok(more.at(-1)?.isOpen);
  assert.equal([...pupils, ...silent, late, ...more].filter(({ isOpen }) => isOpen).length, 100);
});

test('of connections that ask nothing, a network keeps the latest, and none that waits for an answer', () => {
  const { join, answer } = limitRequests(
    () => {},
    ({ sender = '' }) => sender,
    2,
  );
  function connect(remoteAddress: string) {
    const socket = Object.assign(new EventEmitter(), { remoteAddress, destroyed: false, destroy });
    function destroy() {
      socket.destroyed = true;
      socket.emit('close');
    }
    join(socket as unknown as Socket);
    return socket;
  }
  function ask(socket: object) {
    const response = new EventEmitter();
    answer({ socket } as IncomingMessage, response as ServerResponse);
    return () => response.emit('close');
  }
  const [polls, asked, elsewhere] = [connect('a school'), connect('a school'), connect('a home')];
  const answered = ask(polls);
  ask(asked)();
  const silent = Array.from({ length: 5 }, () => connect('a school'));
  const stay = [polls, asked, elsewhere, ...silent].map(({ destroyed }) => !destroyed);
  assert.deepEqual(stay, [true, false, true, false, false, false, true, true]);
  answered();
  assert.deepEqual([polls.destroyed, silent[3]?.destroyed], [false, true]);
});
