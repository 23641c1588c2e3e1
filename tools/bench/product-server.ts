// 500 people in one room of the product server, each of whom polls and writes once a second.

import { once } from 'node:events';
import type { HostMapping } from '../../platform/network/host-mapping.ts';
import { reply, start } from './processes.ts';
import type { Outcome, Task } from './product-server/people.ts';
import type { Use } from './product-server/server.ts';
import type { BenchResult } from './result.ts';

const PEOPLE = 500;
const PROCESSES = 5;
const [WARM_UP, SECONDS] = [10, 20];
/** How much the server may take at most. */
const LIMITS = { percent: 45, delay: 50, megabytes: 250 };

export async function run(): Promise<BenchResult[]> {
  // The first start of all still has to compile the server.
  const first = start('./product-server/server.ts');
  await reply(first);
  first.disconnect();
  await once(first, 'exit');
  const server = start('./product-server/server.ts');
  const mapping = (await reply(server)) as HostMapping;
  const crowds = Array.from({ length: PROCESSES }, (_, index) => {
    const people = PEOPLE / PROCESSES;
    const crowd = start('./product-server/people.ts');
    crowd.send({ mapping, people, first: index * people, warmUp: WARM_UP, seconds: SECONDS } satisfies Task);
    return crowd;
  });
  await Promise.all(crowds.map(reply));
  const usage = reply(server) as Promise<Use>;
  const outcomes = crowds.map(reply) as Promise<Outcome>[];
  for (const crowd of crowds) crowd.send('go');
  setTimeout(() => server.send(SECONDS), WARM_UP * 1000);
  const results = await Promise.all(outcomes);
  const rest = crowds.map(reply) as Promise<number>[];
  for (const crowd of crowds) crowd.send('last');
  const heard = [...results.map((outcome) => outcome.heard), ...(await Promise.all(rest))].reduce(
    (sum, each) => sum + each,
  );
  const written = results.reduce((sum, outcome) => sum + outcome.written, 0);
  if (heard !== written * PEOPLE) throw new Error(`${written * PEOPLE - heard} messages never arrived`);
  const { percent, megabytes } = await usage;
  // On a busy machine people fall behind, and the server has less to do.
  const behind = (PEOPLE * SECONDS) / results.reduce((sum, outcome) => sum + outcome.counted, 0);
  server.disconnect();

  const delays = results.flatMap((outcome) => outcome.delays).sort((a, b) => a - b);
  const delay = delays[Math.floor(delays.length * 0.99)] ?? Number.NaN;
  const line = (what: string, ours: number, limit: number, unit: string): BenchResult => ({
    name: `Product server with ${PEOPLE} who poll and write, ${what}`,
    ours,
    peer: limit,
    isLimit: true,
    unit,
    higherIsBetter: false,
    ratio: ours / limit,
  });
  return [
    line('processor', percent * behind, LIMITS.percent, '% of a core'),
    line('99 % of the requests answered', delay, LIMITS.delay, 'ms'),
    line('memory', megabytes, LIMITS.megabytes, 'MB'),
  ];
}
