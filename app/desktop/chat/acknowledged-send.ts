// Acknowledged sending over a WebSocket. No message there has an answer of its own: one that was taken comes back to
// its room, and a refusal names no message. So they go out one after another, and what is heard belongs to the last.
import { type Timers, timers } from '../../../platform/time/timers.ts';
import { isRecord, recordIn } from '../../shared/is-record.ts';
import { createSerialQueue } from '../../shared/serial-queue.ts';
import { UserError } from '../../shared/user-error.ts';
import { type ChatTransport, isOpen } from './chat-transport.ts';
import type { DesktopTransport } from './desktop-transport.ts';
import { errorIn } from './server-messages.ts';

export interface OutgoingMessage {
  readonly socket: Exclude<ChatTransport, DesktopTransport>;
  readonly room: string;
  isOwn(sender: unknown): boolean;
  send(): Promise<void>;
}

/** A server that says nothing has refused nothing, if it is still there. */
const TIMEOUT = 3000;

export function createAcknowledgedSend(clock: Timers = timers): (spoken: OutgoingMessage) => Promise<void> {
  const inTurn = createSerialQueue();
  return (spoken) => inTurn(() => waitForEcho(spoken, clock));
}

function waitForEcho({ socket, room, isOwn, send }: OutgoingMessage, clock: Timers): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const rejectDisconnected = () => reject(new UserError('Der Chat ist gerade nicht verbunden.'));
  const hear = (data: unknown) => {
    const { type, message } = recordIn(String(data)) ?? {};
    if (type === 'error') reject(UserError.of(errorIn(message)));
    if (type === 'message' && isRecord(message) && message.room === room && isOwn(message.sender)) resolve();
  };
  const stillThere = () => resolve();
  socket.on('message', hear);
  socket.on('close', rejectDisconnected);
  const cancel = clock.after(TIMEOUT, () => {
    if (!isOpen(socket)) return rejectDisconnected();
    socket.on('pong', stillThere);
    socket.ping();
  });
  send().catch(reject);
  return promise.finally(() => {
    cancel();
    socket.off('message', hear);
    socket.off('pong', stillThere);
    socket.off('close', rejectDisconnected);
  });
}
