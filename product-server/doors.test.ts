// Through whatever door somebody asks for all that is allowed, others don't wait for them.
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { after, before, test } from 'node:test';
import { Worker } from 'node:worker_threads';
import { layAccount } from '../tests/accounts.ts';
import { doors, type HeavySender } from '../tests/heavy-sender.ts';
import { newcomersWait } from '../tests/newcomer.ts';
import { temporary } from '../tests/temporary.ts';
import { startProductServer } from './server.ts';

/** The others may wait so many times as long as without the heavy sender. */
const MOST = 10;
/** In milliseconds: a machine that answers sooner may take as long. */
const QUIET = 10;
/** Others work on this machine, too, and rest for a moment; the heavy sender doesn't. */
const TRIES = 10;

let server: ChildProcess;
let place: Pick<HeavySender, 'port' | 'token'>;
before(async () => {
  const dataDir = temporary();
  const first = await startProductServer({ dataDir });
  const { token } = first.accounts.signIn((await layAccount(first, 'Mira')).id);
  await first.close();
  const main = join(import.meta.dirname, 'main.ts');
  server = spawn(process.execPath, [main, '--data', dataDir], { cwd: dataDir, stdio: ['ignore', 'pipe', 'inherit'] });
  const [said] = await once(server.stdout as Readable, 'data');
  place = { port: Number(/port (\d+)/.exec(String(said))?.[1]), token };
});
after(async () => {
  server.kill('SIGKILL');
  await once(server, 'exit');
});

for (const door of doors) {
  test(`nobody waits for somebody who sends ${door}`, { timeout: 180_000 }, async () => {
    const quiet = Math.max(QUIET, await newcomersWait(place.port));
    const sender = new Worker(new URL('../tests/heavy-sender.ts', import.meta.url), { workerData: { ...place, door } });
    // By then, the server knows what they are like.
    await once(sender, 'message');
    const ratios: number[] = [];
    while (ratios.length < TRIES && !((ratios.at(-1) ?? MOST) < MOST)) {
      ratios.push((await newcomersWait(place.port)) / quiet);
    }
    await sender.terminate();
    assert.ok((ratios.at(-1) ?? 0) < MOST, `So many times as long as without them: ${ratios}`);
  });
}
