// The server hears what became of each message, in order, and once more when it didn't hear.
import type { Receipt } from '../../../shared/support/service-messages.ts';
import { type AskServer, statusOf } from './ask-server.ts';

export function createReceipts(ask: AskServer, generation: () => number) {
  const waiting = new Map<string, object>();
  let sending = false;

  async function flush(): Promise<void> {
    if (sending) return;
    sending = true;
    const own = generation();
    for (const [key, body] of waiting) {
      const status = await ask(body).then(() => 200, statusOf);
      // What it refuses for good, it never takes.
      if (own !== generation() || ![200, 400, 404].includes(status ?? 0)) break;
      waiting.delete(key);
    }
    sending = false;
  }

  return {
    flush,
    add(message: string, status: Receipt): void {
      const key = `${message}:${status}`;
      if (!waiting.has(key)) waiting.set(key, { action: 'operator-message-ack', message, status });
      void flush();
    },
    forget: (): void => waiting.clear(),
  };
}
