// The one connection to the chat server: opened, kept, and turned into changes of rooms and messages.
import type { Fetch } from '../../../platform/network/client.ts';
import type { OpenSocket } from '../../../platform/network/websocket.ts';
import type { AccountRecord } from '../../shared/app-state.ts';
import { PRODUCT_HOST } from '../../shared/build-settings.ts';
import { GLOBAL_ROOM } from '../../shared/global-room.ts';
import { isRecord } from '../../shared/is-record.ts';
import { syncPayload } from '../../shared/sync-contexts.ts';
import { UserError } from '../../shared/user-error.ts';
import { type AppSettings, NAME_LENGTH } from '../settings/app-settings.ts';
import { chatCredentials } from '../settings/settings-profiles.ts';
import { type Timers, timers } from '../startup/timers.ts';
import type { LinkParts } from './chat-area.ts';
import type { ChatLink } from './chat-link.ts';
import { DesktopTransport } from './desktop-transport.ts';
import { roomParticipants } from './room-participants.ts';
import { createServerMessages } from './server-messages.ts';

const RETRY = 5000;
const HISTORY_PAUSE = 5000;
const SOCKET_LIMITS = { handshakeTimeout: 7000, maxPayload: 4_194_304 };
const OPEN = 1;

/** Both transports behind one surface. */
export type ChatTransport = DesktopTransport | ReturnType<OpenSocket>;

export interface ConnectionParts {
  readonly rooms: LinkParts;
  readonly config: AppSettings;
  readonly fetch: Fetch;
  readonly openSocket: OpenSocket;
  isQuitting(): boolean;
  save(): void;
  push(): void;
}

const COMMUNITY = { url: `https://${PRODUCT_HOST}/`, title: 'Tivora · Community' };
const NOT_CONNECTED = 'Der Chat ist gerade nicht verbunden.';

export function createChatConnection(parts: ConnectionParts, clock: Timers = timers): ChatLink {
  const { rooms, config, push } = parts;
  let socket: ChatTransport | undefined;
  let connected = false;
  let connectionText = 'Verbindung wird hergestellt …';
  let selfId = '';
  let joined = new Set<string>();
  let lastSync = '';
  let cancelRetry = () => {};
  const counts = new Map<string, number>();
  const historyAsked = new Map<string, number>();

  /** The account's token goes to the server that gave it, over https, and never as a guest. */
  const accountToken = () => {
    const { accountToken: token } = chatCredentials(config);
    return config.accountServer === config.serverUrl && config.serverUrl.startsWith('https:') ? token : '';
  };

  const hear = createServerMessages({
    ...rooms,
    counts,
    onWelcome(id, account) {
      selfId = id;
      rooms.store.rememberSelf(id);
      if (!accountToken() || !account) return;
      config.account = account as AccountRecord;
      config.name = account.username.slice(0, NAME_LENGTH);
      parts.save();
    },
  });

  function openTransport(): ChatTransport {
    const { serverUrl, serverToken, guestKey } = config;
    if (/^https?:/.test(serverUrl)) {
      const options = { token: serverToken, accountToken: accountToken(), guestKey, pluginInfo: () => [] };
      return new DesktopTransport(serverUrl, parts.fetch, options, clock);
    }
    const headers = serverToken ? { Authorization: `Bearer ${serverToken}` } : {};
    return parts.openSocket(serverUrl, { ...SOCKET_LIMITS, headers });
  }

  function reset(): void {
    cancelRetry();
    const old = socket;
    socket = undefined;
    old?.removeAllListeners();
    old?.on('error', () => {});
    old?.terminate();
    connected = false;
    selfId = '';
    joined = new Set();
    lastSync = '';
    counts.clear();
    historyAsked.clear();
  }

  function connect(): void {
    if (parts.isQuitting()) return;
    reset();
    if (config.chatDisabled) {
      connectionText = 'Webseiten-Chats ausgeschaltet';
      push();
      return;
    }
    connectionText = 'Verbindung wird hergestellt …';
    push();
    const own = openTransport();
    socket = own;
    /** What a replaced connection still says counts no more. */
    const whileCurrent =
      <Values extends unknown[]>(react: (...values: Values) => void) =>
      (...values: Values) => {
        if (socket === own && !parts.isQuitting()) react(...values);
      };
    own.on('open', whileCurrent(opened));
    own.on(
      'message',
      whileCurrent((data: unknown) => {
        hear(String(data));
        push();
      }),
    );
    own.on('error', () => {});
    own.on('close', whileCurrent(closed));
  }

  function opened(): void {
    connected = true;
    connectionText = 'Verbunden';
    rooms.onError('');
    const name = chatCredentials(config).name;
    transmit({ type: 'profile', name }).catch((error) => rooms.onError(error.message));
    sync(true);
    push();
  }

  function closed(): void {
    connected = false;
    counts.clear();
    connectionText = 'Offline · neuer Versuch in 5 Sekunden';
    cancelRetry = clock.after(RETRY, connect);
    push();
  }

  async function transmit(message: object): Promise<void> {
    if (socket?.readyState !== OPEN) throw new UserError(NOT_CONNECTED);
    await socket.send(JSON.stringify(message));
  }

  function sync(force: boolean): void {
    const { ids, contexts } = rooms.wanted();
    const message = syncPayload(ids, contexts);
    const text = JSON.stringify(message);
    if (!connected || (!force && text === lastSync)) return;
    lastSync = text;
    const own = socket;
    transmit(message).then(
      () => {
        if (socket !== own) return;
        joined = new Set(message.rooms);
        rooms.onSynced();
      },
      (error) => {
        if (socket !== own) return;
        lastSync = '';
        rooms.onError(error.message);
        // Nobody else would ask again: connected, and yet in no room.
        cancelRetry();
        cancelRetry = clock.after(RETRY, () => sync(true));
      },
    );
  }

  return {
    get connected() {
      return connected;
    },
    get connectionText() {
      return connectionText;
    },
    get selfId() {
      return selfId;
    },
    counts,
    connect,
    sync,
    isJoined: (room) => joined.has(room),
    forget: (room) => void counts.delete(room),
    loadHistory(room) {
      const now = performance.now();
      if (!connected || !joined.has(room) || !rooms.isTracked(room)) return;
      if (now - (historyAsked.get(room) ?? Number.NEGATIVE_INFINITY) < HISTORY_PAUSE) return;
      historyAsked.set(room, now);
      transmit({ type: 'history', room }).catch(() => historyAsked.delete(room));
    },
    send: (message) => {
      const context = message.room === GLOBAL_ROOM ? COMMUNITY : rooms.contextOf(message.room);
      return transmit({ ...message, ...(context ? { context } : {}) });
    },
    get dispatch() {
      const own = socket;
      if (!(own instanceof DesktopTransport) || own.readyState !== OPEN) return undefined;
      return async (message: object) => {
        const reply: unknown = await own.enqueue('dispatch', message);
        return isRecord(reply) ? reply : {};
      };
    },
    participants: (room) => roomParticipants(socket, room, clock),
    close: reset,
  };
}
