// Who is in a room, asked over either transport.
import { randomBytes } from 'node:crypto';
import type { Timers } from '../../../platform/time/timers.ts';
import type { ParticipantList } from '../../shared/chat/chat-protocol.ts';
import { recordIn } from '../../shared/is-record.ts';
import { isLayerId } from '../../shared/server-ids.ts';
import { UserError } from '../../shared/user-error.ts';
import { type ChatTransport, isOpen } from './chat-transport.ts';
import { DesktopTransport } from './desktop-transport.ts';
import { errorIn } from './server-messages.ts';

const TIMEOUT = 8000;

export async function roomParticipants(
  socket: ChatTransport | undefined,
  room: string,
  clock: Timers,
): Promise<ParticipantList> {
  if (!isLayerId(room) || !isOpen(socket)) throw new UserError('Dieser Chat ist gerade nicht verbunden.');
  if (!(socket instanceof DesktopTransport)) return overSocket(socket, room, clock);
  const { participants } = await socket.enqueue('dispatch', { type: 'participants', room });
  if (!participants) throw new UserError('Bitte den Chatserver aktualisieren.');
  return participants;
}

function overSocket(
  socket: Exclude<ChatTransport, DesktopTransport>,
  room: string,
  clock: Timers,
): Promise<ParticipantList> {
  const requestId = randomBytes(12).toString('hex');
  return new Promise((resolve, reject) => {
    const end = (settle: () => void) => {
      cancel();
      socket.off('message', hear);
      socket.off('close', rejectDisconnected);
      settle();
    };
    const rejectDisconnected = () => end(() => reject(new UserError('Die Chatverbindung wurde unterbrochen.')));
    const hear = (data: unknown) => {
      const answer = recordIn(String(data));
      if (answer?.type !== 'participants' || answer.requestId !== requestId) return;
      end(() => {
        if (typeof answer.error === 'string') reject(UserError.of(errorIn(answer.error)));
        else resolve(answer as unknown as ParticipantList);
      });
    };
    const cancel = clock.after(TIMEOUT, () =>
      end(() => reject(new UserError('Teilnehmer konnten nicht geladen werden. Bitte erneut versuchen.'))),
    );
    socket.on('message', hear);
    socket.on('close', rejectDisconnected);
    socket.send(JSON.stringify({ type: 'participants', room, requestId }));
  });
}
