// A listener for programs on this machine: WebSocket connections on one side, small questions over HTTP on the other.
// Any page in any browser can knock here too. It is told by its origin, or by the host name that it came under.
import { once } from 'node:events';
import type { IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import { http } from './node-http.ts';

const ADDRESS = '127.0.0.1';
const TIMEOUT = 10_000;

export type LocalSocket = WebSocket;

export interface Knock {
  readonly method: string;
  /** The address after the host, its query included. */
  readonly path: string;
  readonly origin: string | undefined;
  readonly peerPort: number;
}

export interface ListenerParts {
  /** 0 takes any free port. */
  readonly port: number;
  /** A larger message ends its connection. */
  readonly maxPayload: number;
  /** What it gives goes out as JSON, and `undefined` as a 404. */
  answer(knock: Knock): unknown;
  admits(knock: Knock): boolean;
  connected(socket: LocalSocket, knock: Knock): void;
  /** The listener broke down after its start. */
  failed(error: Error): void;
  closed(): void;
}

export interface LocalListener {
  readonly port: number;
  readonly listening: boolean;
  /** Ends every connection. */
  close(): Promise<void>;
}

export async function listenLocally(parts: ListenerParts): Promise<LocalListener> {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: parts.maxPayload, perMessageDeflate: false });
  const server = http.createServer({ headersTimeout: TIMEOUT, requestTimeout: TIMEOUT });
  let port = parts.port;
  let closing: Promise<void> | undefined;

  /** Gives nothing when the request names another host: somebody made a foreign name lead here. */
  const knockOf = ({ method = '', url = '', headers, socket }: IncomingMessage): Knock | undefined => {
    const ours = headers.host === `${ADDRESS}:${port}` || headers.host === `localhost:${port}`;
    return ours ? { method, path: url, origin: headers.origin, peerPort: socket.remotePort ?? 0 } : undefined;
  };
  server.on('request', (request, response) => {
    const knock = knockOf(request);
    const answer = knock && parts.answer(knock);
    if (answer === undefined) response.writeHead(404).end();
    else {
      response.writeHead(200, { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' });
      response.end(JSON.stringify(answer));
    }
  });
  server.on('upgrade', (request, socket, head) => {
    // An error that nobody hears would end the process.
    socket.on('error', ignore);
    const knock = knockOf(request);
    if (!knock || closing || !parts.admits(knock)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n', () => socket.destroy());
      return;
    }
    sockets.handleUpgrade(request, socket, head, (connection) => {
      connection.on('error', ignore);
      parts.connected(connection, knock);
    });
  });

  server.listen(port, ADDRESS);
  await once(server, 'listening');
  ({ port } = server.address() as AddressInfo);
  server.on('error', (error) => closing ?? parts.failed(error));
  server.on('close', () => closing ?? parts.closed());

  return {
    port,
    get listening() {
      return server.listening && !closing;
    },
    close() {
      closing ??= new Promise((done) => {
        for (const connection of sockets.clients) connection.terminate();
        sockets.close();
        server.close(() => done());
        server.closeAllConnections();
      });
      return closing;
    },
  };
}

const ignore = () => {};
