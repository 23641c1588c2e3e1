// Somebody who has just come to the server of another process, from an address of their own, and asks the least that there
// is: how long they wait shows whether others keep the server busy.
import assert from 'node:assert/strict';
import { once } from 'node:events';
import https from 'node:https';
import { setTimeout as sleep } from 'node:timers/promises';
import { MAKER_HOST } from '../app/shared/build-settings.ts';

const MEASURED = 800;

/** How many milliseconds a newcomer waits for their first answer. */
async function wait(port: number): Promise<number> {
  const from = performance.now();
  const headers = { Host: MAKER_HOST };
  const path = '/api.php?action=health';
  const place = { port, host: '127.0.0.1', localAddress: '127.0.0.2', agent: false, rejectUnauthorized: false };
  const [response] = await once(https.get({ ...place, path, headers }), 'response');
  response.destroy();
  assert.equal(response.statusCode, 200);
  return performance.now() - from;
}

/** The time that nine of ten newcomers didn't exceed. None of them waits until the last one was answered. */
export async function newcomersWait(port: number): Promise<number> {
  const all: Promise<number>[] = [];
  const until = performance.now() + MEASURED;
  while (performance.now() < until) {
    all.push(wait(port).catch(() => Number.POSITIVE_INFINITY));
    await sleep(50);
  }
  const times = (await Promise.all(all)).sort((a, b) => a - b);
  return times[Math.floor(times.length * 0.9)] ?? 0;
}
