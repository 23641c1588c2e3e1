// The rooms of the relay: who is in them, and what was said last.
import { type ChatMessage, KEPT_MESSAGES } from '../shared/chat/chat-protocol.ts';
import { saidAt } from '../shared/chat/said-at.ts';
import { UserError } from '../shared/user-error.ts';
import type { FanOut } from './fan-out.ts';
import type { Member } from './member.ts';

/** How many bytes all messages may take together. */
const MOST_BYTES = 64 * 1024 * 1024;

export interface Room {
  readonly id: string;
  readonly members: Set<Member>;
  /** Oldest first, each as its JSON text: it is sent as it stands, and takes no more memory than it counts. */
  readonly messages: string[];
  /** When the last message came. */
  lastAt: number;
}

export interface Rooms {
  readonly all: ReadonlyMap<string, Room>;
  join(id: string, member: Member): void;
  leave(room: Room, member: Member): void;
  /** Whether this request has brought one of the room's messages. */
  has(room: Room, requestId: string): boolean;
  /** Keeps a message that comes now, and sends it to all members. */
  say(room: Room, message: ChatMessage): void;
  /** A room's history as a message. */
  history(room: Room, backlog: boolean): string;
}

function setBack({ messages }: Room, now: number): void {
  for (const [index, json] of messages.entries()) {
    const message: ChatMessage = JSON.parse(json);
    messages[index] = JSON.stringify({ ...message, at: Math.min(message.at, now) });
  }
}

export function createRooms(maxRooms: number, fanOut: FanOut): Rooms {
  const all = new Map<string, Room>();
  /** Rooms that everybody has left and that still have messages, the one left longest ago first. */
  const empty = new Set<Room>();
  let bytes = 0;

  /** Empty rooms make way as long as there isn't enough room; false when that doesn't help. */
  const makeRoom = (hasRoom: () => boolean): boolean => {
    for (const room of empty) {
      if (hasRoom()) break;
      empty.delete(room);
      all.delete(room.id);
      for (const message of room.messages) bytes -= Buffer.byteLength(message);
    }
    return hasRoom();
  };

  return {
    all,
    join(id, member) {
      const known = all.get(id);
      if (!known && !makeRoom(() => all.size < maxRooms)) throw new UserError('Der Server ist ausgelastet.');
      const room = known ?? { id, members: new Set(), messages: [], lastAt: 0 };
      all.set(id, room);
      empty.delete(room);
      fanOut.flush(room);
      room.members.add(member);
      member.rooms.set(id, room);
      member.histories.joined(room);
      fanOut.presence(room);
    },
    leave(room, member) {
      fanOut.flush(room);
      room.members.delete(member);
      member.rooms.delete(room.id);
      member.histories.left(room);
      if (room.members.size > 0) fanOut.presence(room);
      else if (room.messages.length === 0) all.delete(room.id);
      else empty.add(room);
    },
    // The id stands last in the JSON. A text can't imitate it: quotation marks are escaped there.
    has: (room, requestId) => room.messages.some((json) => json.endsWith(`,"requestId":"${requestId}"}`)),
    say(room, said) {
      const message = { ...said, at: saidAt(said.at, room.lastAt, () => setBack(room, said.at)) };
      const json = JSON.stringify(message);
      const oldest = room.messages.length === KEPT_MESSAGES ? room.messages[0] : undefined;
      const more = Buffer.byteLength(json) - Buffer.byteLength(oldest ?? '');
      if (!makeRoom(() => bytes + more <= MOST_BYTES)) throw new UserError('Der lokale Chatspeicher ist voll.');
      bytes += more;
      if (oldest !== undefined) room.messages.shift();
      room.messages.push(json);
      room.lastAt = message.at;
      fanOut.message(room, json);
    },
    history(room, backlog) {
      fanOut.flush(room);
      const end = backlog ? ',"backlog":true' : '';
      return `{"type":"history","room":"${room.id}","messages":[${room.messages.join()}]${end}}`;
    },
  };
}
