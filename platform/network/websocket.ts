// WebSocket connections of the app's own: no compression, a bounded message size, no `Origin`.
import tls from 'node:tls';
import { type ClientOptions, WebSocket } from 'ws';
import { type HostMapping, routeOf } from './host-mapping.ts';

export interface SocketOptions {
  readonly handshakeTimeout: number;
  readonly maxPayload: number;
  readonly headers?: Readonly<Record<string, string>>;
}

/** How often an open connection is asked whether anybody is still there. */
const BEAT = 20_000;

export type OpenSocket = (url: string, options: SocketOptions) => WebSocket;

export function createSockets(mapping?: HostMapping, beat = BEAT): OpenSocket {
  return (address, { headers = {}, ...limits }) => {
    const socket = new WebSocket(address, {
      ...limits,
      headers,
      perMessageDeflate: false,
      followRedirects: false,
      ...mapped(new URL(address), mapping),
    });
    socket.on('open', () => endWhenDead(socket, beat));
    return socket;
  };
}

/** After sleep or in another network nothing says that a connection is dead: it would stay open and silent for ever. */
function endWhenDead(socket: WebSocket, beat: number): void {
  let isAlive = true;
  socket.on('pong', () => {
    isAlive = true;
  });
  const timer = setInterval(() => {
    if (socket.readyState !== WebSocket.OPEN) return clearInterval(timer);
    if (!isAlive) return socket.terminate();
    isAlive = false;
    socket.ping();
  }, beat).unref();
}

function mapped({ protocol, hostname }: URL, mapping?: HostMapping): ClientOptions {
  const route = routeOf(mapping, hostname);
  if (!route || !mapping || protocol !== 'wss:') return {};
  return {
    createConnection: () =>
      tls.connect({ host: route.address, port: route.port, servername: hostname, ca: mapping.authority }),
  };
}
