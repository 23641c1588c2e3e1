// Sends to all members of a room. With 500 members, a write for each message and member would take seconds:
// whatever a room gets in one turn of the event loop is written to each member once, at the turn's end.
import type { ServerMessage } from '../shared/chat/chat-protocol.ts';
import { type Output, textFrame } from './output.ts';
import type { Room } from './rooms.ts';

export interface FanOut {
  message(room: Room, json: string): void;
  /** Tells the members how many they are, once for all who come and go in this turn. */
  presence(room: Room): void;
  /** Sends a room's messages now: before somebody joins, leaves or gets the history that holds them. */
  flush(room: Room): void;
}

export function createFanOut(): FanOut {
  const messages = new Map<Room, Buffer[]>();
  const presence = new Set<Room>();
  let isFlushDue = false;

  const later = () => {
    if (!isFlushDue) setImmediate(flushAll);
    isFlushDue = true;
  };
  const flushAll = () => {
    isFlushDue = false;
    const frames = new Map(messages);
    for (const room of presence) {
      const news: ServerMessage = { type: 'presence', room: room.id, count: room.members.size };
      frames.set(room, [...(frames.get(room) ?? []), textFrame(JSON.stringify(news))]);
    }
    messages.clear();
    presence.clear();
    write(frames);
  };
  return {
    message(room, json) {
      const frame = textFrame(`{"type":"message","message":${json}}`);
      const waiting = messages.get(room);
      if (waiting) waiting.push(frame);
      else messages.set(room, [frame]);
      later();
    },
    presence(room) {
      presence.add(room);
      later();
    },
    flush(room) {
      const frames = messages.get(room);
      if (!frames) return;
      messages.delete(room);
      write([[room, frames]]);
    },
  };
}

function write(rooms: Iterable<readonly [Room, readonly Buffer[]]>): void {
  const reached = new Set<Output>();
  for (const [room, frames] of rooms) {
    const together = Buffer.concat(frames);
    for (const { output } of room.members) {
      if (!reached.has(output)) {
        if (!output.keepsUp()) continue;
        output.hold();
        reached.add(output);
      }
      output.write(together);
    }
  }
  for (const output of reached) output.release();
}
