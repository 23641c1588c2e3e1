// The chat server that the app runs on the user's own machine: everything in memory, no accounts.
import { timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { http } from '../../platform/network/node-http.ts';
import { type Clock, systemClock } from '../../platform/time/clock.ts';
import { type Timers, timers } from '../../platform/time/timers.ts';
import { LOCAL_RELAY } from '../shared/build-settings.ts';
import { createFanOut } from './fan-out.ts';
import { createMember } from './member.ts';
import { Output } from './output.ts';
import { createRooms, type Room } from './rooms.ts';

export interface RelayOptions {
  /** 0 takes any free port. */
  readonly port?: number;
  readonly host?: string;
  /** The server key that clients must show. */
  readonly token?: string;
  readonly maxClients?: number;
  readonly maxRooms?: number;
}

export type RelayClock = Clock & Pick<Timers, 'every'>;

export interface Relay {
  readonly port: number;
  readonly rooms: ReadonlyMap<string, Room>;
  close(): Promise<void>;
}

const FROM_ONE_ADDRESS = 30;
const FRAME_BYTES = 65_536;
const HEARTBEAT = 30_000;

const realClock: RelayClock = { ...systemClock, every: timers.every };

export async function createRelay(options: RelayOptions = {}, clock: RelayClock = realClock): Promise<Relay> {
  const { port = Number(new URL(LOCAL_RELAY).port), host = '127.0.0.1', token = '' } = options;
  const { maxClients = 500, maxRooms = 5000 } = options;
  const fanOut = createFanOut();
  const rooms = createRooms(maxRooms, fanOut);
  const sockets = new WebSocketServer({ noServer: true, maxPayload: FRAME_BYTES, perMessageDeflate: false });
  const addresses = new Map<string, number>();
  /** Connections that have answered the last ping. */
  const alive = new WeakSet<WebSocket>();

  const refusal = ({ url, headers }: IncomingMessage, address: string): string | undefined => {
    // A browser names the page that connects. No page may read or write here; the app's own client names none.
    if (headers.origin !== undefined) return '403 Forbidden';
    if (url !== '/') return '404 Not Found';
    if (token && !sameText(headers.authorization ?? '', `Bearer ${token}`)) return '401 Unauthorized';
    const crowded = sockets.clients.size >= maxClients || (addresses.get(address) ?? 0) >= FROM_ONE_ADDRESS;
    return crowded ? '429 Too Many Requests' : undefined;
  };

  const welcome = (connection: WebSocket, socket: Duplex, address: string) => {
    addresses.set(address, (addresses.get(address) ?? 0) + 1);
    alive.add(connection);
    const member = createMember(new Output(connection, socket), rooms, clock);
    connection.on('pong', () => alive.add(connection));
    connection.on('message', (data) => {
      // What still arrives from a connection that is being closed no longer counts.
      if (connection.readyState !== connection.OPEN) return;
      if (!member.receive(String(data))) connection.close(1008, 'Rate limit');
    });
    connection.on('error', ignore);
    connection.on('close', () => {
      member.leaveAll();
      const others = (addresses.get(address) ?? 0) - 1;
      if (others > 0) addresses.set(address, others);
      else addresses.delete(address);
    });
  };

  const server = http.createServer({ headersTimeout: 10_000, requestTimeout: 10_000 }, answer);
  server.on('upgrade', (request, socket, head) => {
    const address = request.socket.remoteAddress ?? 'unknown';
    const refused = refusal(request, address);
    // From here on nobody else listens for the socket's errors, and one that nobody hears ends the process.
    socket.on('error', ignore);
    if (refused) socket.end(`HTTP/1.1 ${refused}\r\nConnection: close\r\n\r\n`, () => socket.destroy());
    else sockets.handleUpgrade(request, socket, head, (connection) => welcome(connection, socket, address));
  });
  server.listen(port, host);
  await once(server, 'listening');
  // A connection that couldn't be accepted, for want of file handles, is no reason to end.
  server.on('error', ignore);

  const endHeartbeat = clock.every(HEARTBEAT, () => {
    for (const connection of sockets.clients) {
      if (alive.delete(connection)) connection.ping();
      else connection.terminate();
    }
  });

  return {
    port: (server.address() as AddressInfo).port,
    rooms: rooms.all,
    async close() {
      endHeartbeat();
      for (const connection of sockets.clients) connection.terminate();
      sockets.close();
      const closed = new Promise((resolve) => server.close(resolve));
      server.closeAllConnections();
      await closed;
    },
  };
}

function answer({ url }: IncomingMessage, response: ServerResponse): void {
  response.setHeader('Cache-Control', 'no-store');
  response.setHeader('X-Content-Type-Options', 'nosniff');
  if (url === '/health') {
    response.setHeader('Content-Type', 'application/json');
    response.end(JSON.stringify({ service: 'tivora', version: 1, ok: true }));
  } else {
    response.writeHead(404, { 'Content-Type': 'text/plain' }).end('Not found');
  }
}

function sameText(a: string, b: string): boolean {
  const [left, right] = [Buffer.from(a), Buffer.from(b)];
  return left.length === right.length && timingSafeEqual(left, right);
}

const ignore = () => {};
