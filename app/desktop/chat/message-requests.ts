// Writing and deleting messages, and what guests can do about each other.
import { hash } from 'node:crypto';
import { checkedText, requestIn } from '../../shared/chat/checked-text.ts';
import { GLOBAL_ROOM } from '../../shared/chat/global-room.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import { isLayerId, isServerId } from '../../shared/server-ids.ts';
import type { Text } from '../../shared/texts/sources.ts';
import { NO_ANSWER, UserError } from '../../shared/user-error.ts';
import { isSignedIn } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { answer, type HandlersOf, textOr, unchecked } from '../windows/handlers.ts';
import type { ChatLink } from './chat-link.ts';
import type { MessageStore } from './message-store.ts';
import type { ChatRooms } from './rooms.ts';

const CONTACT_LENGTH = 12_000;
const UNAVAILABLE = 'Diese Chatverbindung ist gerade nicht verfügbar.' satisfies Text;

export interface MessageRequestParts {
  readonly config: AppSettings;
  readonly rooms: ChatRooms;
  readonly store: MessageStore;
  readonly link: ChatLink;
  /** A room of the catalogue, of an open Second Layer, or the community's. */
  isTracked(room: string): boolean;
  /** Whom the signed-in account has blocked. */
  blocked(): Promise<readonly string[]>;
  push(): void;
}

export function createMessageRequests(
  parts: MessageRequestParts,
): HandlersOf<'send-message' | 'send-community-message' | 'delete-message' | 'guest-contact' | 'participants'> {
  const { config, rooms, store, link } = parts;
  const isSilent = () => config.paused || config.chatDisabled;
  /** Whom the chat's reader has blocked, as the server told last. */
  let blockedHere: readonly string[] = [];
  /** Asks the chat server. What got no answer may be asked again: the connection comes back by itself. */
  async function ask(message: object, unavailable: Text) {
    if (!link.dispatch) throw new UserError(unavailable, link.connected ? {} : { status: NO_ANSWER });
    return link.dispatch(message).catch((error) => {
      if (!(error instanceof UserError) || error.status !== undefined) throw error;
      throw UserError.of(error.message, { status: NO_ANSWER, cause: error });
    });
  }
  /** The windows ask this again and again, and the list may be long: while it holds, it doesn't come again. */
  async function askBlocked() {
    const known = blockedHere;
    const about = known.length ? { known: hash('sha256', known.join()) } : {};
    const { peerData } = await ask({ type: 'guest-contact', operation: 'blocked', ...about }, UNAVAILABLE);
    const { items, notModified } = fieldsOf(peerData);
    if (!notModified && !Array.isArray(items)) return { ...fieldsOf(peerData), ok: true };
    const targets = Array.isArray(items) ? items.filter(isRecord).map(({ target }) => String(target)) : known;
    blockedHere = targets;
    // A guest has a list of their own there, and doesn't read anyone whom their account has blocked either.
    const others = config.chatIdentity === 'guest' && isSignedIn(config) ? await parts.blocked() : [];
    const peers = [...new Set([...targets, ...others])];
    // Only when the list has changed, a room may have other messages to read.
    if (store.block(peers)) parts.push();
    return { items: peers.map((target) => ({ target })), ok: true };
  }
  return {
    'send-message': unchecked((value) =>
      answer(async () => {
        if (config.chatDisabled) throw new UserError('Webseiten-Chats sind ausgeschaltet.');
        // The text names its room: meanwhile somebody may have turned to another public chat, where it must not go.
        const room = isRecord(value) ? value.room : rooms.selected;
        if (!link.connected || config.paused || typeof room !== 'string' || !rooms.catalogue.has(room)) {
          throw new UserError('Der Chat ist gerade nicht verbunden.');
        }
        const text = checkedText(isRecord(value) ? value.text : value);
        await link.send({ type: 'chat', room, text, ...requestIn(value) });
        if (room === rooms.selected) rooms.useTab();
        return { ok: true };
      }),
    ),
    'send-community-message': unchecked((value) =>
      answer(async () => {
        if (isSilent()) {
          throw new UserError('Aktiviere die Chat-Funktionen und beende die Pause, um zu schreiben.');
        }
        const text = checkedText(isRecord(value) ? value.text : value).trim();
        await link.send({ type: 'chat', room: GLOBAL_ROOM, text, ...requestIn(value) });
        return { ok: true };
      }),
    ),
    'delete-message': unchecked((value) =>
      answer(async () => {
        const { id, room } = fieldsOf(value);
        if (!isServerId(id) || !isLayerId(room) || !parts.isTracked(room)) {
          throw new UserError('Diese Nachricht ist nicht verfügbar.');
        }
        const wish = { type: 'message-delete', id, room };
        const isDeleted =
          (await ask(wish, 'Die geschützte Chatverbindung ist gerade nicht verfügbar.')).deleted === true ||
          // The answer to an earlier attempt may have been lost, and the message is gone already.
          store.isDeleted(room, id) ||
          // Somebody who chats as a guest now may have written it with their account.
          (config.chatIdentity === 'guest' && (await link.dispatchAsMember(wish)).deleted === true);
        if (!isDeleted) throw new UserError('Die Löschung wurde nicht bestätigt.');
        store.deleteMessage(room, id);
        parts.push();
        return { ok: true };
      }),
    ),
    'guest-contact': unchecked((value) =>
      answer(async () => {
        if (isSilent()) throw new UserError(UNAVAILABLE);
        if (!isRecord(value) || JSON.stringify(value).length > CONTACT_LENGTH)
          throw new UserError('Ungültige Anfrage.');
        if (value.operation === 'blocked') return askBlocked();
        // The type comes last: a page must not send another kind of message this way.
        const reply = await ask({ ...value, type: 'guest-contact' }, UNAVAILABLE);
        return { ...fieldsOf(reply.peerData), ok: true };
      }),
    ),
    participants: {
      check: textOr({ ok: false }),
      run: (room) =>
        answer(async () => {
          if (isSilent() || !parts.isTracked(room)) throw new UserError('Aktiviere die Sichtbarkeit dieses Chats.');
          return { ...(await link.participants(room)), ok: true };
        }),
    },
  };
}
