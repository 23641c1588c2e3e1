// What the rest of the app knows of the chat connection.
import type { ChatContext, ParticipantList } from '../../shared/chat/chat-protocol.ts';

export interface ChatLink {
  readonly connected: boolean;
  readonly connectionText: string;
  readonly selfId: string;
  /** How many people are there, by room. */
  readonly counts: ReadonlyMap<string, number>;
  connect(): void;
  isJoined(room: string): boolean;
  loadHistory(room: string): void;
  sync(force: boolean): void;
  /** Forgets a room that nothing needs any more. */
  forget(room: string): void;
  /** Fails with a text for the user when nothing could be sent. Without `context`, it carries the room's own page. */
  send(message: {
    readonly type: 'chat';
    readonly room: string;
    readonly text: string;
    readonly requestId?: string;
    readonly context?: ChatContext;
  }): Promise<void>;
  /** A request that the server answers; only over HTTP. Nothing where the connection offers none. */
  readonly dispatch: ((message: object) => Promise<Readonly<Record<string, unknown>>>) | undefined;
  /** Like `dispatch`, for the signed-in account while its owner chats as a guest. */
  dispatchAsMember(message: object): Promise<{ readonly deleted?: boolean }>;
  participants(room: string): Promise<ParticipantList>;
  close(): void;
}
