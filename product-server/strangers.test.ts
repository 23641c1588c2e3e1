import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { after, before, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { newcomersWait } from '../tests/newcomer.ts';
import { attacks } from '../tests/stranger.ts';
import { temporary } from '../tests/temporary.ts';

/**
 * The most files that the server may have open. A few thousand are usual, but nobody has to open so many connections
 * here.
 */
const FILES = 800;

let server: ChildProcess;
let port: number;
before(async () => {
  const folder = temporary();
  const pages = join(folder, 'build/web');
  mkdirSync(pages, { recursive: true });
  writeFileSync(join(pages, 'ANLEITUNG.html'), '<p>So geht es.</p>\n'.repeat(4000));
  const main = join(import.meta.dirname, 'main.ts');
  const start = ['-c', `ulimit -n ${FILES}; exec "$0" "$@"`, process.execPath, main, '--data', 'data'];
  server = spawn('sh', start, { cwd: folder, stdio: ['ignore', 'pipe', 'inherit'] });
  const [said] = await once(server.stdout as Readable, 'data');
  port = Number(/port (\d+)/.exec(String(said))?.[1]);
});
after(async () => {
  server.kill('SIGKILL');
  await once(server, 'exit');
});

/** The most that the server ever took, in megabytes. Only Linux tells. */
const memory = () =>
  process.platform === 'linux'
    ? Number(/VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${server.pid}/status`, 'utf8'))?.[1]) / 1000
    : 0;

let quiet: number;
for (const attack of attacks) {
  test(`others don’t wait for a stranger who sends ${attack}`, { timeout: 60_000 }, async () => {
    quiet ??= await newcomersWait(port);
    const stranger = new Worker(new URL('../tests/stranger.ts', import.meta.url), { workerData: { attack, port } });
    await once(stranger, 'online');
    await sleep(500);
    let busy = await newcomersWait(port);
    // Others work on this machine, too: the stranger doesn't rest, but they do for a moment.
    for (let times = 0; times < 5 && busy >= 500 + 10 * quiet; times++) busy = await newcomersWait(port);
    await stranger.terminate();
    assert.ok(busy < 500 + 10 * quiet, `${busy} ms in place of ${quiet}`);
    assert.ok(memory() < 600, `${memory()} MB`);
  });
}
