// What a machine asks that has just made many accounts: all at the same moment, as soon as each of them is connected. A
// thread that tells when it is ready, waits for a word, and then tells how long it took, in milliseconds.
import { once } from 'node:events';
import https from 'node:https';
import { parentPort, workerData } from 'node:worker_threads';
import { MAKER_HOST } from '../app/shared/build-settings.ts';

export interface ManyAccounts {
  readonly port: number;
  readonly tokens: readonly string[];
  readonly conversation: string;
}

const { port, tokens, conversation } = workerData as ManyAccounts;
const place = { port, host: '127.0.0.1', localAddress: '127.0.0.3', rejectUnauthorized: false };

const accounts = tokens.map((token) => {
  const agent = new https.Agent({ keepAlive: true });
  const headers = { Host: MAKER_HOST, Authorization: `Bearer ${token}` };
  return async (action: string) => {
    const request = https.request({ ...place, agent, method: 'POST', path: '/layers.php', headers });
    request.end(JSON.stringify({ action, conversation, anonymous: false }));
    const [response] = await once(request, 'response');
    if (response.statusCode !== 200) throw new Error(`${response.statusCode}`);
    await once(response.resume(), 'end');
  };
});
const askAll = (action: string) => Promise.all(accounts.map((ask) => ask(action)));

await askAll('conversations');
parentPort?.postMessage('ready');
parentPort?.once('message', async () => {
  const from = performance.now();
  await askAll('messages');
  parentPort?.postMessage(performance.now() - from);
});
