// TLS handshakes. Strangers pay nothing for their first word, and the answer to it takes the server as long as many
// requests do. So it begins once that word is there as a whole, and networks that want many handshakes take turns.
import type { Socket } from 'node:net';
import { type Clock, systemClock } from '../platform/time/clock.ts';
import { lineOf, type NetworkOf } from './networks.ts';

/** How many handshakes of one network begin at once, in each second: the others stand in line. */
const FREELY = 100;
/** How many of all lines begin before the server looks what else there is to do. */
const AT_A_TIME = 8;
/** In milliseconds: how long the lines wait for those who are at the door. The system lets them in one by one. */
const AT_THE_DOOR = 20;
/** In milliseconds: whoever says nothing for so long has to come again. */
const SILENCE = 120_000;
/** In bytes: usual first words have a tenth of it. */
const LONGEST = 16_384;

/** In TLS, messages come in records, each with a head that says what it holds, and how much. */
const RECORD = { head: 5, holdsHandshake: 22 };
const MESSAGE_HEAD = 4;

/** Whether the first message is whole, into however many records it was cut. What is no handshake can be refused at once. */
function isWhole(heard: Buffer): boolean {
  const parts: Buffer[] = [];
  for (let at = 0; at + RECORD.head <= heard.length; ) {
    if (heard[at] !== RECORD.holdsHandshake) return true;
    const from = at + RECORD.head;
    at = from + heard.readUInt16BE(from - 2);
    parts.push(heard.subarray(from, at));
  }
  const message = Buffer.concat(parts);
  return message.length >= MESSAGE_HEAD && message.length >= MESSAGE_HEAD + message.readUIntBE(1, 3);
}

/** Calls back once the first word is there. Whoever reads the socket then finds it in front of all else. */
function whenGreeted(socket: Socket, greeted: () => void): void {
  const leave = () => socket.destroy();
  let heard = Buffer.alloc(0);
  function hear(): void {
    for (let piece = socket.read(); piece !== null; piece = socket.read()) heard = Buffer.concat([heard, piece]);
    if (!isWhole(heard)) {
      if (heard.length > LONGEST) leave();
      return;
    }
    socket.off('readable', hear).setTimeout(0, leave).unshift(heard);
    greeted();
  }
  socket.on('error', leave).on('readable', hear).setTimeout(SILENCE, leave);
}

/** `begin` hands a connection to whatever shakes hands there. */
export function shakeHandsInTurn(
  networkOf: NetworkOf,
  begin: (socket: Socket) => void,
  { steady: now }: Clock = systemClock,
): (socket: Socket) => void {
  /** Who waits, by network. While there is anybody, `goOn` is due. */
  const lines = new Map<string, Socket[]>();
  /** How many have come in this second, by network. */
  const counts = new Map<string, number>();
  let countedSince = now();
  let hasCome = false;
  let waitsSince = now();

  function goOn(): void {
    if (hasCome && now() - waitsSince < AT_THE_DOOR) {
      hasCome = false;
      return void setImmediate(goOn);
    }
    for (let count = 0; count < AT_A_TIME; count++) {
      const [first] = lines;
      if (!first) return;
      const [network, line] = first;
      lines.delete(network);
      const socket = line.shift();
      if (line.length > 0) lines.set(network, line);
      if (socket && !socket.destroyed) begin(socket);
    }
    waitsSince = now();
    if (lines.size > 0) setImmediate(goOn);
  }
  function greeted(socket: Socket): void {
    const network = lineOf(networkOf({ sender: socket.remoteAddress }));
    if (now() - countedSince > 1000) {
      countedSince = now();
      counts.clear();
    }
    const count = (counts.get(network) ?? 0) + 1;
    counts.set(network, count);
    const line = lines.get(network);
    if (line) line.push(socket);
    else if (count <= FREELY) begin(socket);
    else {
      if (lines.size === 0) setImmediate(goOn);
      lines.set(network, [socket]);
    }
  }
  return (socket) => {
    hasCome = true;
    whenGreeted(socket, () => greeted(socket));
  };
}
