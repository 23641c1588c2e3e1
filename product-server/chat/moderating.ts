// Taking away what somebody else has said in a public chat.
import type { Ground } from '../endpoint.ts';

/** Gives what tells everybody who is there, once it is certain; false where no such message is left. */
export type TakeMessage = (id: string) => (() => void) | false;

export function createMessageTaking({ database, connections }: Pick<Ground, 'database' | 'connections'>): TakeMessage {
  const remove = database.prepare('DELETE FROM chat_messages WHERE id = ? RETURNING room');
  return (id) => {
    const [row] = remove.all(id);
    if (!row) return false;
    const room = String(row.room);
    return () => connections.spreadDeletion(room, id);
  };
}
