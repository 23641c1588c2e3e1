// Some of the people in a room of the product server, in a process of their own. Each speaks as the app does:
// one request after another, a poll every two and a half seconds; and writes once a second.
import https from 'node:https';
import { setTimeout as sleep } from 'node:timers/promises';
import { OFFICIAL_CHAT } from '../../../app/shared/build-settings.ts';
import type { ChatReply } from '../../../app/shared/chat/chat-exchange.ts';
import { GLOBAL_ROOM } from '../../../app/shared/chat/global-room.ts';
import type { HostMapping } from '../../../platform/network/host-mapping.ts';

export interface Task {
  readonly mapping: HostMapping;
  readonly people: number;
  readonly first: number;
  /** How many seconds pass before anything counts: a server that has only just started is slow. */
  readonly warmUp: number;
  readonly seconds: number;
}
export interface Outcome {
  readonly written: number;
  /** How many messages were written while the server was measured. */
  readonly counted: number;
  readonly heard: number;
  /** Milliseconds that each request took. */
  readonly delays: readonly number[];
}

const { hostname, pathname } = new URL(OFFICIAL_CHAT);
const EVERY = { poll: 2500, write: 1000 };

async function takePart({ mapping, people, first, warmUp, seconds }: Task): Promise<void> {
  const [host, port] = (mapping.hosts[hostname] ?? '').split(':');
  const delays: number[] = [];
  let [writtenCount, heardCount] = [0, 0];

  function ask(agent: https.Agent, body: object): Promise<ChatReply & { ok: true }> {
    const headers = { Host: hostname, 'Content-Type': 'application/json' };
    const began = performance.now();
    return new Promise((done, fail) => {
      const options = { host, port, servername: hostname, ca: mapping.authority, path: pathname, agent, headers };
      const request = https.request({ ...options, method: 'POST' }, (response) => {
        const parts: Buffer[] = [];
        response.on('data', (part) => parts.push(part));
        response.on('end', () => {
          delays.push(performance.now() - began);
          const reply = JSON.parse(Buffer.concat(parts).toString()) as ChatReply;
          if (reply.ok) done(reply);
          else fail(new Error(reply.error));
        });
      });
      request.on('error', fail).end(JSON.stringify(body));
    });
  }

  const members = await Promise.all(
    Array.from({ length: people }, async (_, index) => {
      // People live in different places: from a single one, the server takes only what a crowd writes there.
      const localAddress = `127.1.${Math.floor((first + index) / 250)}.${((first + index) % 250) + 1}`;
      const agent = new https.Agent({ keepAlive: true, maxSockets: 1, localAddress });
      const guestKey = (first + index).toString(16).padStart(64, '0');
      let { session, cursor } = await ask(agent, { action: 'hello', client: {}, guestKey, session: '', since: 0 });
      const next = async (action: string, message?: object) => {
        const reply = await ask(agent, { action, plugins: [], session, since: cursor, message });
        ({ session, cursor } = reply);
        heardCount += reply.events.filter(({ type }) => type === 'message').length;
      };
      await next('dispatch', { type: 'sync', rooms: [GLOBAL_ROOM], contexts: {} });
      return next;
    }),
  );
  process.send?.('ready');
  await new Promise((resolve) => process.once('message', resolve));
  let counted = 0;
  const countsFrom = performance.now() + warmUp * 1000;
  const isMeasured = (time: number) => time > countsFrom && time < countsFrom + seconds * 1000;
  setTimeout(() => (delays.length = 0), warmUp * 1000);

  await Promise.all(
    members.map(async (next, index) => {
      // People come one after another, and are evenly spread from then on.
      const late = ((index + first / people / 5) / people) * 5 * EVERY.write;
      const began = performance.now() + late;
      const due = { poll: began + EVERY.poll, write: began };
      for (;;) {
        const what = due.write <= due.poll ? 'write' : 'poll';
        if (due[what] > began - late + (warmUp + seconds) * 1000) break;
        await sleep(Math.max(0, due[what] - performance.now()));
        if (what === 'poll') await next('poll');
        else {
          const text = `Nachricht ${writtenCount++} und noch ein paar Wörter`;
          await next('dispatch', { type: 'chat', room: GLOBAL_ROOM, text });
          if (isMeasured(performance.now())) counted++;
        }
        // Somebody who is late doesn't hurry afterwards: the server would refuse it.
        due[what] =
          what === 'poll' ? performance.now() + EVERY.poll : Math.max(due.write, performance.now() - 100) + EVERY.write;
      }
    }),
  );
  process.send?.({
    written: writtenCount,
    counted,
    heard: heardCount,
    delays,
  } satisfies Outcome);
  // The last poll brings what the others still wrote meanwhile.
  await new Promise((resolve) => process.once('message', resolve));
  heardCount = 0;
  await Promise.all(members.map((next) => next('poll')));
  process.send?.(heardCount, () => process.exit());
}

process.once('message', (task) => void takePart(task as Task));
