// What the parts of the worker know of the connection to the app. Only connection.ts changes it.
import type { FromExtension } from '../shared/browsers/extension-messages.ts';

export interface Link {
  /** The user lets this browser share its tabs. */
  enabled: boolean;
  /** Settled once the worker knows what the user allows. */
  readonly settings: PromiseWithResolvers<void>;
  followEnabled: boolean;
  /** Raised by every restart; what began under an older number is dropped. */
  generation: number;
  /** Opening or open; an ended one is gone at once. */
  socket: WebSocket | undefined;
  /** The app took our pairing token. */
  authenticated: boolean;
}

export const newLink = (): Link => ({
  enabled: false,
  settings: Promise.withResolvers(),
  followEnabled: true,
  generation: 0,
  socket: undefined,
  authenticated: false,
});

export const send = (socket: WebSocket, message: FromExtension): void => socket.send(JSON.stringify(message));

/** The socket, while the app listens to it. */
export const liveSocket = ({ authenticated, socket }: Link): WebSocket | undefined =>
  authenticated && socket?.readyState === WebSocket.OPEN ? socket : undefined;
