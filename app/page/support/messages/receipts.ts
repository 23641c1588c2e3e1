// The server hears what became of each message, in order, and once more when it didn't hear.
import type { Receipt } from '../../../shared/support/service-messages.ts';
import { type AskServer, statusOf } from './ask-server.ts';

export function createReceipts(ask: AskServer, generation: () => number) {
  const pendingReceipts = new Map<string, object>();
  let sending = false;

  async function flush(): Promise<void> {
    if (sending) return;
    sending = true;
    const startGeneration = generation();
    for (const [key, body] of pendingReceipts) {
      const status = await ask(body).then(() => 200, statusOf);
      // A receipt that the server refuses for good goes as well: it would never be taken.
      if (startGeneration !== generation() || ![200, 400, 404].includes(status ?? 0)) break;
      pendingReceipts.delete(key);
    }
    sending = false;
  }

  return {
    flush,
    add(message: string, status: Receipt): void {
      const key = `${message}:${status}`;
      if (!pendingReceipts.has(key)) pendingReceipts.set(key, { action: 'operator-message-ack', message, status });
      void flush();
    },
    forget: (): void => pendingReceipts.clear(),
  };
}
