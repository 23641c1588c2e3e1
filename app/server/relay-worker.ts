// The relay in a thread of its own: however many write there, the app's windows stay quick.
import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { Relay, RelayOptions } from './relay.ts';

/** Fails as `createRelay` does. What fails later counts as a failure that nobody caught. */
export async function startRelayWorker(options: RelayOptions = {}): Promise<Pick<Relay, 'port' | 'close'>> {
  const worker = new Worker(new URL('./relay-thread.ts', import.meta.url), { workerData: options });
  const [port] = await once(worker, 'message');
  // An app that ends doesn't stay for its relay.
  worker.unref();
  return {
    port,
    async close() {
      worker.ref();
      await worker.terminate();
    },
  };
}
