// A chat server on Bun with nothing but the room, run by Bun itself.
interface Socket {
  subscribe(topic: string): void;
}
interface Server {
  readonly port: number;
  upgrade(request: Request): boolean;
  publish(topic: string, text: string): void;
}
declare const Bun: {
  serve(options: {
    port: number;
    hostname: string;
    fetch(request: Request): Response | undefined;
    websocket: { open(socket: Socket): void; message(socket: Socket, text: string): void };
  }): Server;
};

const server = Bun.serve({
  port: 0,
  hostname: '127.0.0.1',
  fetch: (request) => (server.upgrade(request) ? undefined : new Response('', { status: 400 })),
  websocket: {
    open: (socket) => socket.subscribe('room'),
    message(_, text) {
      const message = JSON.parse(text);
      server.publish('room', JSON.stringify({ type: 'message', message: { text: message.text } }));
    },
  },
});
process.send?.(server.port);
process.on('disconnect', () => process.exit());
