// The rooms of the relay: who is in them, and what was said last.
import { KEPT_MESSAGES } from '../shared/chat/chat-protocol.ts';
import { UserError } from '../shared/user-error.ts';
import type { FanOut } from './fan-out.ts';
import type { Member } from './member.ts';

/** Bytes of all messages together. */
const MOST_BYTES = 64 * 1024 * 1024;

export interface Room {
  readonly id: string;
  readonly members: Set<Member>;
  /** Oldest first, each as its JSON text: it is sent as it stands, and takes no more memory than it counts. */
  readonly messages: string[];
}

export interface Rooms {
  readonly all: ReadonlyMap<string, Room>;
  join(id: string, member: Member): void;
  leave(room: Room, member: Member): void;
  /** Keeps a message and sends it to all members. */
  say(room: Room, json: string): void;
  /** A room's history as a message. */
  history(room: Room, backlog: boolean): string;
}

export function createRooms(maxRooms: number, fanOut: FanOut): Rooms {
  const all = new Map<string, Room>();
  let bytes = 0;
  return {
    all,
    join(id, member) {
      const room = all.get(id) ?? { id, members: new Set(), messages: [] };
      if (!all.has(id) && all.size >= maxRooms) throw new UserError('Der Server ist ausgelastet.');
      all.set(id, room);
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
    },
    say(room, json) {
      const oldest = room.messages.length === KEPT_MESSAGES ? room.messages[0] : undefined;
      const more = Buffer.byteLength(json) - Buffer.byteLength(oldest ?? '');
      if (bytes + more > MOST_BYTES) throw new UserError('Der lokale Chatspeicher ist voll.');
      bytes += more;
      if (oldest !== undefined) room.messages.shift();
      room.messages.push(json);
      fanOut.message(room, json);
    },
    history(room, backlog) {
      fanOut.flush(room);
      const end = backlog ? ',"backlog":true' : '';
      return `{"type":"history","room":"${room.id}","messages":[${room.messages.join()}]${end}}`;
    },
  };
}
