// The way to the chat server, chosen by its address.
import type { Fetch } from '../../../platform/network/client.ts';
import type { OpenSocket } from '../../../platform/network/websocket.ts';
import type { Timers } from '../../../platform/time/timers.ts';
import type { ClientInfo } from '../../shared/chat/chat-exchange.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { DesktopTransport } from './desktop-transport.ts';

const SOCKET_LIMITS = { handshakeTimeout: 7000, maxPayload: 4_194_304 };

/** Both transports behind one surface. */
export type ChatTransport = DesktopTransport | ReturnType<OpenSocket>;

export interface TransportParts {
  readonly config: AppSettings;
  readonly fetch: Fetch;
  readonly openSocket: OpenSocket;
  /** The browsers that are connected now. */
  connectedBrowsers(): readonly ClientInfo[];
}

const OPEN = 1;

/** Messages may be sent. */
export const isOpen = (socket: ChatTransport | undefined): socket is ChatTransport => socket?.readyState === OPEN;

/** `accountToken` goes over https alone: a WebSocket never carries it. */
export function openTransport(parts: TransportParts, accountToken: string, clock: Timers): ChatTransport {
  const { serverUrl, serverToken, guestKey } = parts.config;
  if (/^https?:/.test(serverUrl)) {
    const options = { token: serverToken, accountToken, guestKey, pluginInfo: parts.connectedBrowsers };
    return new DesktopTransport(serverUrl, parts.fetch, options, clock);
  }
  const headers = serverToken ? { Authorization: `Bearer ${serverToken}` } : {};
  return parts.openSocket(serverUrl, { ...SOCKET_LIMITS, headers });
}
