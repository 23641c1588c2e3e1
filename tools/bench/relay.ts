// A full chat room: 500 members who write a message a second each, so 250,000 deliveries a second.
// Servers and members live in processes of their own; the members measure what reaches them.
import { reply, start } from './processes.ts';
import type { Outcome, Task } from './relay/clients.ts';
import type { BenchResult } from './result.ts';

const MEMBERS = 500;
const PROCESSES = 5;
const SECONDS = 30;
const BUN = 'tools/bench/node_modules/bun/bin/bun.exe';
/** Other makers' servers with nothing but the room, and for how many seconds: some fall further and further behind. */
const PEERS = { bun: SECONDS, ws: 4, 'socket.io': 4 };

/** The milliseconds within which 99 % arrived. */
async function measure(server: string, seconds = SECONDS): Promise<number> {
  const host = server === 'bun' ? start('./relay/bun.ts', [], BUN) : start('./relay/server.ts', [server]);
  const port = (await reply(host)) as number;
  const clients = Array.from({ length: PROCESSES }, (_, index) => {
    const client = start('./relay/clients.ts');
    // No more than 30 come from one address.
    const firstAddress = 2 + index * 10;
    client.send({ server, port, members: MEMBERS / PROCESSES, firstAddress, seconds } satisfies Task);
    return client;
  });
  await Promise.all(clients.map(reply));
  const outcomes = clients.map(reply) as Promise<Outcome>[];
  for (const client of clients) client.send('go');
  const all = await Promise.all(outcomes);
  host.disconnect();

  const sum = (of: (outcome: Outcome) => number) => all.reduce((total, outcome) => total + of(outcome), 0);
  const received = sum((outcome) => outcome.received);
  const lost = sum(({ sent }) => sent) * MEMBERS - received;
  if (lost > 0) throw new Error(`${server}: ${lost} messages never arrived`);
  let delay = 0;
  for (let within = 0; within < received * 0.99; delay++) within += sum(({ delays }) => delays[delay] ?? 0);
  return delay / 10;
}

export async function run(): Promise<BenchResult[]> {
  const results: BenchResult[] = [];
  const ours = await measure('relay');
  for (const [server, seconds] of Object.entries(PEERS)) {
    const peer = await measure(server, seconds);
    const name = `Chat room of ${MEMBERS}, 99 % of the messages there (against ${server})`;
    results.push({ name, ours, peer, unit: 'ms', higherIsBetter: false, ratio: ours / peer });
  }
  return results;
}
