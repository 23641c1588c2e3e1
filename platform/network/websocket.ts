// WebSocket connections of the app's own: no compression, a bounded message size, no `Origin`.
import tls from 'node:tls';
import { type ClientOptions, WebSocket } from 'ws';
import { type HostMapping, routeOf } from './host-mapping.ts';

export interface SocketOptions {
  readonly handshakeTimeout: number;
  readonly maxPayload: number;
  readonly headers?: Readonly<Record<string, string>>;
}

export type OpenSocket = (url: string, options: SocketOptions) => WebSocket;

export function createSockets(mapping?: HostMapping): OpenSocket {
  return (address, { headers = {}, ...limits }) =>
    new WebSocket(address, {
      ...limits,
      headers,
      perMessageDeflate: false,
      followRedirects: false,
      ...mapped(new URL(address), mapping),
    });
}

function mapped({ protocol, hostname }: URL, mapping?: HostMapping): ClientOptions {
  const route = routeOf(mapping, hostname);
  if (!route || !mapping || protocol !== 'wss:') return {};
  return {
    createConnection: () =>
      tls.connect({ host: route.address, port: route.port, servername: hostname, ca: mapping.authority }),
  };
}
