// The app's end of a browser's connection, which takes everybody in and keeps every word.
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { TestContext } from 'node:test';
import { WebSocketServer } from 'ws';

interface Frame {
  readonly type: string;
  readonly tabs?: readonly { readonly url: string; readonly title: string }[];
  readonly allTabs?: readonly {
    readonly id: number;
    readonly url: string;
    readonly title: string;
    readonly visible: boolean;
  }[];
  readonly [field: string]: unknown;
}

/** What a shop's own script does when somebody goes from their account to the catalogue; its title comes later. */
export const LEAVE_ACCOUNT = `(async () => {
  document.title = 'Konto von Max';
  await new Promise((done) => setTimeout(done, 300));
  history.pushState({}, '', '/katalog');
})()`;

/** What the extension would tell the app, word for word. */
export async function listen(t: TestContext) {
  const server = createServer((_, response) =>
    response.setHeader('Content-Type', 'text/html').end('<title>Seite</title>'),
  );
  const sockets = new WebSocketServer({ server });
  const raw: string[] = [];
  let refusing = false;
  sockets.on('connection', (socket, { headers }) => {
    if (refusing) return socket.close(1001);
    raw.push(`origin ${headers.origin}`);
    socket.on('message', (data) => {
      const text = String(data);
      raw.push(text);
      if (text.includes('"type":"auth"')) socket.send('{"type":"ready"}');
      if (text.includes('"type":"ping"')) socket.send('{"type":"pong"}');
    });
  });
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  t.after(() => {
    for (const socket of sockets.clients) socket.terminate();
    server.close();
  });
  /** Lets the app seem to have ended, or to have come back. */
  const refuse = (refuses: boolean) => {
    refusing = refuses;
    if (refuses) for (const socket of sockets.clients) socket.close(1001);
  };
  const frames = () => raw.filter((text) => text.startsWith('{')).map((text): Frame => JSON.parse(text));
  return { port: (server.address() as AddressInfo).port, sockets, raw, frames, refuse };
}
