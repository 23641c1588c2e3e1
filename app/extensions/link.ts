// What the parts of the worker know of the connection to the app. Only connection.ts changes it.
import type { Say } from './outbox.ts';

export interface Link {
  /** The user lets this browser share its tabs. */
  enabled: boolean;
  /** Resolved once the worker knows what the user allows. */
  readonly settings: PromiseWithResolvers<void>;
  followEnabled: boolean;
  /** Raised by every restart; what began under an older number is dropped. */
  generation: number;
  /** The socket that is opening or open; an ended one is gone at once. */
  socket: WebSocket | undefined;
  /** The app took our pairing token. */
  authenticated: boolean;
  /** Sends to the app, as fast as it takes messages. */
  say: Say;
}

export const newLink = (): Link => ({
  enabled: false,
  settings: Promise.withResolvers(),
  followEnabled: true,
  generation: 0,
  socket: undefined,
  authenticated: false,
  say: () => undefined,
});

/** The socket, while the app listens to it. */
export const liveSocket = ({ authenticated, socket }: Link): WebSocket | undefined =>
  authenticated && socket?.readyState === WebSocket.OPEN ? socket : undefined;
