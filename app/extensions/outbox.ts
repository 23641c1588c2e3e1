// Says to the app what there is to say, and never more than it takes: 20 messages at once, and one more each 200 ms.
// One message too many, and the app ends the connection.
import type { FromExtension } from '../shared/browsers/extension-messages.ts';
import type { Environment } from './environment.ts';

/** Messages that were held up on their way may arrive together with later ones. */
const AT_ONCE = 15;
const REFILL = 200;
/** Pages of the web app may ask for a lot: what nobody waits for any longer needn't be said. */
const MOST_WAITING = 50;

export type Say = (message: FromExtension) => void;

export function createOutbox(socket: WebSocket, environment: Pick<Environment, 'now' | 'after'>): Say {
  let queue: FromExtension[] = [];
  let budget = AT_ONCE;
  let at = environment.now();
  let isDue = false;

  function flush(): void {
    const now = environment.now();
    budget = Math.min(AT_ONCE, budget + Math.max(0, now - at) / REFILL);
    at = now;
    if (socket.readyState !== WebSocket.OPEN) queue = [];
    for (; budget >= 1 && queue.length > 0; budget--) socket.send(JSON.stringify(queue.shift()));
    if (isDue || queue.length === 0) return;
    isDue = true;
    environment.after(REFILL, () => {
      isDue = false;
      flush();
    });
  }

  return (message) => {
    // Only the newest tabs are worth telling.
    if (message.type === 'tabs') queue = queue.filter(({ type }) => type !== 'tabs');
    if (queue.length < MOST_WAITING || message.type === 'tabs') queue.push(message);
    flush();
  };
}
