// Some of the members of a chat room, in a process of their own: each writes a message a second
// and notes how long every message of the others was on its way.
import { setTimeout as sleep } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { GLOBAL_ROOM } from '../../../app/shared/chat/global-room.ts';

/** What the parent asks for, and what it gets. */
export interface Task {
  readonly server: string;
  readonly port: number;
  readonly members: number;
  /** The addresses of this machine to connect from, at most 30 members each. */
  readonly firstAddress: number;
  readonly seconds: number;
}
export interface Outcome {
  readonly sent: number;
  readonly received: number;
  /** How many messages took so many tenths of a millisecond. */
  readonly delays: readonly number[];
}

/** The clock that all processes of a machine share, in tenths of a millisecond. */
const now = () => Number(process.hrtime.bigint() / 100_000n);
const MARK = 'sent at ';
const DIGITS = 15;

const BARE = { path: '/', greet: '{}', chat: (text: string) => JSON.stringify({ type: 'chat', text }) };
/** Everybody speaks with the same bare client, so that the servers are compared and not their clients. */
const SPEAK: Readonly<Record<string, { path: string; greet: string; chat(text: string): string }>> = {
  relay: {
    path: '/',
    greet: JSON.stringify({ type: 'sync', rooms: [GLOBAL_ROOM] }),
    chat: (text) => JSON.stringify({ type: 'chat', room: GLOBAL_ROOM, text }),
  },
  ws: BARE,
  bun: BARE,
  'socket.io': {
    path: '/socket.io/?EIO=4&transport=websocket',
    greet: '40',
    chat: (text) => `42${JSON.stringify(['chat', { text }])}`,
  },
};

async function takePart({ server, port, members, firstAddress, seconds }: Task): Promise<void> {
  const speak = SPEAK[server];
  if (!speak) throw new Error(`No such server: ${server}`);
  const delays: number[] = new Array(200_000).fill(0);
  let sentCount = 0;
  let receivedCount = 0;

  const sockets = await Promise.all(
    Array.from({ length: members }, async (_, index) => {
      const localAddress = `127.0.0.${firstAddress + Math.floor(index / 30)}`;
      const socket = new WebSocket(`ws://127.0.0.1:${port}${speak.path}`, { localAddress, perMessageDeflate: false });
      socket.on('message', (data: Buffer) => {
        const at = data.indexOf(MARK);
        if (at < 0) {
          if (data.toString() === '2') socket.send('3');
          return;
        }
        receivedCount++;
        const delay = now() - Number(data.toString('latin1', at + MARK.length, at + MARK.length + DIGITS));
        const slot = Math.min(delay, delays.length - 1);
        delays[slot] = (delays[slot] ?? 0) + 1;
      });
      await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject));
      socket.send(speak.greet);
      return socket;
    }),
  );
  process.send?.('ready');
  await new Promise((resolve) => process.once('message', resolve));

  const writing = sockets.map(async (socket, index) => {
    await sleep((index * 1000) / members);
    for (let second = 0; second < seconds; second++) {
      socket.send(speak.chat(`${MARK}${String(now()).padStart(DIGITS, '0')} and a few words more`));
      sentCount++;
      await sleep(1000);
    }
  });
  await Promise.all(writing);
  // Late messages get some time, but no more than that.
  for (let before = -1, wait = 0; before !== receivedCount && wait < 60; wait++) {
    before = receivedCount;
    await sleep(500);
  }
  for (const socket of sockets) socket.terminate();
  while (delays.at(-1) === 0) delays.pop();
  process.send?.({ sent: sentCount, received: receivedCount, delays } satisfies Outcome, () => process.disconnect());
}

process.once('message', (task) => void takePart(task as Task));
