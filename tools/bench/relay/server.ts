// One of the compared chat servers, in a process of its own. All send each message to everybody.
import http from 'node:http';
import { createRequire } from 'node:module';
import type { AddressInfo } from 'node:net';
import { WebSocketServer } from 'ws';
import { createRelay } from '../../../app/server/relay.ts';

/** As much of socket.io as is used here: its types are only there once the benchmarks' own packages are. */
interface Room {
  on(
    event: 'connection',
    join: (member: { on(event: 'chat', hear: (said: { text: string }) => void): void }) => void,
  ): void;
  emit(event: 'message', said: object): void;
}

const PORTS: Readonly<Record<string, () => Promise<number>>> = {
  relay: async () => (await createRelay({ port: 0 })).port,

  async ws() {
    const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
    server.on('connection', (connection) =>
      connection.on('message', (data) => {
        const { text } = JSON.parse(String(data));
        const message = JSON.stringify({ type: 'message', message: { text } });
        for (const client of server.clients) client.send(message);
      }),
    );
    await new Promise((resolve) => server.on('listening', resolve));
    return (server.address() as AddressInfo).port;
  },

  async 'socket.io'() {
    const server = http.createServer();
    const { Server } = createRequire(import.meta.url)('socket.io') as {
      readonly Server: new (server: http.Server, options: object) => Room;
    };
    const io = new Server(server, { transports: ['websocket'] });
    io.on('connection', (socket) => socket.on('chat', ({ text }) => io.emit('message', { text })));
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    return (server.address() as AddressInfo).port;
  },
};

process.send?.(await PORTS[process.argv[2] ?? '']?.());
process.on('disconnect', () => process.exit());
