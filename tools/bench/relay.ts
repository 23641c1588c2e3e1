// A full chat room: 500 members who write a message a second each, so 250,000 deliveries a second.
// Servers and members live in processes of their own; the members measure what reaches them.
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import type { Outcome, Task } from './relay/clients.ts';
import type { BenchResult } from './result.ts';

const MEMBERS = 500;
const PROCESSES = 5;
const SECONDS = 4;

const child = (file: string, ...args: string[]) => fork(new URL(`./relay/${file}`, import.meta.url), args);

async function reply(from: ChildProcess): Promise<unknown> {
  const ended = once(from, 'exit').then(([code]) => {
    throw new Error(`A process of the benchmark ended with ${code}`);
  });
  const [message] = await Promise.race([once(from, 'message'), ended]);
  return message;
}

/** The milliseconds within which 99 % arrived. */
async function measure(server: string): Promise<number> {
  const host = child('server.ts', server);
  const port = (await reply(host)) as number;
  const clients = Array.from({ length: PROCESSES }, (_, index) => {
    const client = child('clients.ts');
    // No more than 30 come from one address.
    const firstAddress = 2 + index * 10;
    client.send({ server, port, members: MEMBERS / PROCESSES, firstAddress, seconds: SECONDS } satisfies Task);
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
  for (const server of ['ws', 'socket.io']) {
    const [ours, peer] = [await measure('relay'), await measure(server)];
    const name = `Chat room of ${MEMBERS}, 99 % of the messages there (against ${server})`;
    results.push({ name, ours, peer, unit: 'ms', higherIsBetter: false, ratio: ours / peer });
  }
  return results;
}
