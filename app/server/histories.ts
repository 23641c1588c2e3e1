import type { Output } from './output.ts';
import type { Room } from './rooms.ts';

export interface Histories {
  /** Sends the history of a room that was joined. */
  joined(room: Room): void;
  /** Sends the history of a room once more, as the client wants. */
  asked(room: Room): void;
  left(room: Room): void;
}

/**
 * The histories that one connection is still to get. Each goes out when the one before has left: those of
 * a few hundred rooms at once would be more than may wait for a reader, and end its connection every time.
 */
export function createHistories(output: Output, read: (room: Room, backlog: boolean) => string): Histories {
  const joined = new Set<Room>();
  const requested = new Set<Room>();
  let onTheWay = 0;

  const sendNext = () => {
    while (onTheWay === 0 || output.idle) {
      // The first history after joining tells the client what it missed, so it comes before one asked for.
      const backlog = joined.size === 0;
      const rooms = backlog ? requested : joined;
      const [room] = rooms;
      if (!room) return;
      rooms.delete(room);
      onTheWay++;
      output.sendHistory(read(room, backlog), () => {
        onTheWay--;
        sendNext();
      });
    }
  };
  const add = (rooms: Set<Room>, room: Room) => {
    rooms.add(room);
    sendNext();
  };
  return {
    joined: (room) => add(joined, room),
    asked: (room) => add(requested, room),
    left(room) {
      joined.delete(room);
      requested.delete(room);
    },
  };
}
