// A browser's extension as the app hears it, with the test deciding what it says.
import { randomUUID } from 'node:crypto';
import { WebSocket } from 'ws';

export interface ScriptedTab {
  readonly id?: unknown;
  readonly url: string;
  readonly title?: string;
  readonly active?: boolean;
  readonly visible?: boolean;
  readonly incognito?: boolean;
}

type Message = Readonly<Record<string, unknown>>;

export interface ScriptedBrowser {
  readonly socket: WebSocket;
  /** What came so far; taken messages are gone. */
  readonly heard: Message[];
  /** Code and reason, once the connection has ended. */
  readonly closed: Promise<string>;
  send(message: object | string): void;
  /** The next message of this type. */
  next(type: string): Promise<Message>;
  /** All tabs, and the one that the user looks at. */
  report(tabs: readonly ScriptedTab[], more?: object): void;
  close(): Promise<string>;
}

export const CHROMIUM = `chrome-extension://${'abcdefgh'.repeat(4)}`;

export interface Dialling {
  readonly port: number;
  readonly token?: string;
  readonly clientId?: string;
  readonly origin?: string;
  readonly path?: string;
  readonly host?: string;
}

/** Fails when the app refuses the connection. With a token, it resolves once the app has accepted that. */
export async function dial({ port, token, ...how }: Dialling): Promise<ScriptedBrowser> {
  const { origin = CHROMIUM, path = '/browser', host, clientId = randomUUID() } = how;
  const headers = { ...(origin ? { Origin: origin } : {}), ...(host ? { Host: host } : {}) };
  const socket = new WebSocket(`ws://127.0.0.1:${port}${path}`, { headers });
  const heard: Message[] = [];
  const waitingReaders: (() => void)[] = [];
  socket.on('message', (data) => {
    heard.push(JSON.parse(String(data)));
    for (const look of waitingReaders.splice(0)) look();
  });
  const closed = new Promise<string>((done) => {
    socket.on('close', (code, reason) => done(`${code} ${reason}`.trim()));
  });
  const browser: ScriptedBrowser = {
    socket,
    heard,
    closed,
    send: (message) => socket.send(typeof message === 'string' ? message : JSON.stringify(message)),
    async next(type) {
      for (;;) {
        const place = heard.findIndex((message) => message.type === type);
        if (place >= 0) return heard.splice(place, 1)[0] ?? {};
        await new Promise<void>((done) => waitingReaders.push(done));
      }
    },
    report(tabs, more) {
      const allTabs = tabs.map((tab) => ({ title: '', active: false, visible: true, ...tab }));
      const shown = allTabs.filter(({ visible }) => visible);
      browser.send({
        type: 'tabs',
        protocol: 2,
        tabs: shown,
        allTabs,
        focus: null,
        followEnabled: true,
        webAllowed: true,
        updateControl: true,
        version: '0.38.16',
        platform: 'chromium',
        browser: 'Chromium',
        ...more,
      });
    },
    close() {
      socket.close();
      return closed;
    },
  };
  await new Promise<void>((done, fail) => {
    socket.once('open', done);
    socket.once('error', fail);
  });
  socket.on('error', () => {});
  if (token !== undefined) {
    browser.send({ type: 'auth', token, clientId });
    await Promise.race([browser.next('ready'), closed.then((why) => Promise.reject(new Error(why)))]);
  }
  return browser;
}
