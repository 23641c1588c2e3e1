import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import https from 'node:https';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { after, before, test } from 'node:test';
import { setTimeout as sleep } from 'node:timers/promises';
import { Worker } from 'node:worker_threads';
import { MAKER_HOST } from '../app/shared/build-settings.ts';
import { attacks } from '../tests/stranger.ts';
import { temporary } from '../tests/temporary.ts';

/** Of a few thousand that are usual: nobody has to open so many connections here. */
const FILES = 800;
const MEASURED = 1500;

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

/** The most that the server ever took, in megabytes. */
const memory = () => Number(/VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${server.pid}/status`, 'utf8'))?.[1]) / 1000;

/** How long a newcomer waits, in milliseconds. */
async function wait(): Promise<number> {
  const from = performance.now();
  const headers = { Host: MAKER_HOST };
  const path = '/api.php?action=health';
  const place = { port, host: '127.0.0.1', localAddress: '127.0.0.2', agent: false, rejectUnauthorized: false };
  const [response] = await once(https.get({ ...place, path, headers }), 'response');
  response.destroy();
  assert.equal(response.statusCode, 200);
  return performance.now() - from;
}

/** Newcomers don't wait until others were answered. Nine of ten waited no longer. */
async function waits(): Promise<number> {
  const all: Promise<number>[] = [];
  const until = performance.now() + MEASURED;
  while (performance.now() < until) {
    all.push(wait().catch(() => Number.POSITIVE_INFINITY));
    await sleep(50);
  }
  const times = (await Promise.all(all)).sort((a, b) => a - b);
  return times[Math.floor(times.length * 0.9)] ?? 0;
}

let quiet: number;
for (const attack of attacks) {
  test(`others don’t wait for a stranger who sends ${attack}`, { timeout: 60_000 }, async () => {
    quiet ??= await waits();
    const stranger = new Worker(new URL('../tests/stranger.ts', import.meta.url), { workerData: { attack, port } });
    await once(stranger, 'online');
    await sleep(500);
    let busy = await waits();
    // Others work on this machine, too: the stranger doesn't rest, but they do for a moment.
    for (let times = 0; times < 5 && busy >= 500 + 10 * quiet; times++) busy = await waits();
    await stranger.terminate();
    assert.ok(busy < 500 + 10 * quiet, `${busy} ms in place of ${quiet}`);
    assert.ok(memory() < 600, `${memory()} MB`);
  });
}
