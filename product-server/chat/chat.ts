// The chat endpoint: `hello` opens a connection, `poll` hears, `dispatch` says, `leave` ends.
import { createHash } from 'node:crypto';
import { chatsFor } from '../../app/shared/addresses/urls.ts';
import type { ChatReply } from '../../app/shared/chat/chat-exchange.ts';
import {
  isPeer,
  isRoomId,
  isServerId,
  JOINED_ROOMS,
  NAME_LENGTH,
  TEXT_LENGTH,
} from '../../app/shared/chat/chat-protocol.ts';
import { GLOBAL_ROOM } from '../../app/shared/chat/global-room.ts';
import { isRecord } from '../../app/shared/is-record.ts';
import { type OpenEndpoint, Refused, type Request } from '../endpoint.ts';
import { authorOf, type Connection, createConnections } from './connections.ts';
import { openMessages } from './messages.ts';

/** Messages that one person may write in that many milliseconds. */
const PACE = { messages: 12, within: 10_000 };

type Fields = Readonly<Record<string, unknown>>;
type Answer = Pick<ChatReply & { ok: true }, 'participants' | 'deleted' | 'peerData'>;

const NOT_OPEN = 'Dieser Chat ist nicht geöffnet.';

export const openChat: OpenEndpoint = (database) => {
  const messages = openMessages(database);
  const connections = createConnections();

  /** A guest is known again by a key that only their app has; the server keeps its hash. */
  function personOf({ headers }: Request, { guestKey }: Fields): string | undefined {
    if (headers.authorization) throw new Refused('Anmeldung abgelaufen. Bitte erneut anmelden.', 401);
    if (typeof guestKey !== 'string' || !/^[0-9a-f]{64}$/.test(guestKey)) return undefined;
    return `g:${createHash('sha256').update(`guest:${guestKey}`).digest('hex').slice(0, 32)}`;
  }

  const appOf = ({ client }: Fields) =>
    isRecord(client) && typeof client.instance === 'string' ? client.instance : '';

  function sync(connection: Connection, { rooms, contexts }: Fields): void {
    const proofs = isRecord(contexts) ? contexts : {};
    const wanted = new Set(
      (Array.isArray(rooms) ? rooms : [])
        .filter(isRoomId)
        .filter((room) => {
          const context = proofs[room];
          const chats = chatsFor(isRecord(context) ? context.url : undefined);
          return room === GLOBAL_ROOM || room === chats?.page.id || room === chats?.site.id;
        })
        .slice(0, JOINED_ROOMS),
    );
    for (const room of [...connection.rooms]) if (!wanted.has(room)) connections.leave(connection, room);
    for (const room of wanted) {
      if (connection.rooms.has(room)) continue;
      connections.tell(connection, { type: 'history', room, messages: messages.latest(room) });
      connections.join(connection, room);
    }
  }

  function write(connection: Connection, room: string, text: unknown): void {
    if (typeof text !== 'string' || !text.trim() || text.length > TEXT_LENGTH) {
      throw new Refused('Bitte 1 bis 2.000 Zeichen eingeben.');
    }
    const now = Date.now();
    connection.written = connection.written.filter((at) => now - at < PACE.within);
    if (connection.written.length >= PACE.messages) {
      throw new Refused('Bitte kurz warten, bevor du weiterschreibst.', 429);
    }
    connection.written.push(now);
    const message = messages.add(room, authorOf(connection), text);
    connections.spread(room, { type: 'message', message });
  }

  function participants(room: string): Answer {
    // One person may be there with two apps.
    const people = new Map(connections.members(room).map((member) => [member.person, member]));
    const members = [...people.values()].map(({ person, name }) => {
      const guest = person.startsWith('g:');
      return {
        id: guest ? null : person.slice(2),
        username: name,
        guest,
        fields: {},
        ...(guest ? { guestId: person } : {}),
      };
    });
    const guests = members.filter(({ guest }) => guest).length;
    const checkedAt = Math.floor(Date.now() / 1000);
    return { participants: { members, total: members.length, guests, unlisted: 0, checkedAt } };
  }

  function contact({ person }: Connection, { operation, peer, value }: Fields): Answer {
    if (operation === 'blocked') return { peerData: { items: messages.blocked(person).map((target) => ({ target })) } };
    if (!isPeer(peer)) throw new Refused('Ungültige Anfrage.');
    if (operation === 'block') messages.block(person, peer, value === true);
    else if (operation !== 'info') throw new Refused('Ungültige Anfrage.');
    return { peerData: { guestState: '', guestStatus: '', blocked: messages.blocked(person).includes(peer) } };
  }

  function dispatch(connection: Connection, message: unknown): Answer {
    if (!isRecord(message)) throw new Refused('Ungültige Nachricht.');
    const room = String(message.room);
    const joined = () => {
      if (!connection.rooms.has(room)) throw new Refused(NOT_OPEN, 403);
    };
    switch (message.type) {
      case 'profile':
        connection.name =
          String(message.name ?? '')
            .trim()
            .slice(0, NAME_LENGTH) || 'Gast';
        return {};
      case 'sync':
        sync(connection, message);
        return {};
      case 'history':
        joined();
        connections.tell(connection, { type: 'history', room, messages: messages.latest(room), backlog: true });
        return {};
      case 'chat':
        joined();
        write(connection, room, message.text);
        return {};
      case 'participants':
        joined();
        return participants(room);
      case 'message-delete': {
        const deleted = isServerId(message.id) && messages.remove(room, message.id, connection.person);
        if (deleted) connections.spread(room, { type: 'message-deleted', room, id: String(message.id) });
        return { deleted };
      }
      case 'guest-contact':
        return contact(connection, message);
      default:
        return {};
    }
  }

  return {
    path: '/api.php',
    close: connections.close,
    answer(request) {
      if (request.method === 'GET' && request.url.searchParams.get('action') === 'health')
        return { body: { ready: true } };
      const fields = request.json();
      if (request.method !== 'POST' || !isRecord(fields)) throw new Refused('Ungültige Anfrage.');
      let connection = connections.find(String(fields.session));
      if (fields.action === 'hello') {
        connection = connections.open(personOf(request, fields), appOf(fields));
        connections.tell(connection, { type: 'welcome', id: connection.sender });
      }
      if (!connection) throw new Refused('Die Verbindung ist abgelaufen.', 410);
      if (fields.action === 'leave') {
        connections.end(connection);
        return { body: { ok: true } };
      }
      const since = Number.isSafeInteger(fields.since) ? Number(fields.since) : 0;
      const result = fields.action === 'dispatch' ? dispatch(connection, fields.message) : {};
      const { events, cursor } = connections.take(connection, fields.action === 'hello' ? 0 : since);
      const { session } = connection;
      return { body: { ok: true, cursor, session, events, ...result } satisfies ChatReply };
    },
  };
};
