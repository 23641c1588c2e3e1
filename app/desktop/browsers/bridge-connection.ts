// One extension's connection: how much it may say, and the commands that wait for its answer.
import { randomUUID } from 'node:crypto';
import type { LocalSocket } from '../../../platform/network/local-listener.ts';
import type { Timers } from '../../../platform/time/timers.ts';
import type { BrowserCommand, FromApp } from '../../shared/browsers/extension-messages.ts';
import type { BrowserSnapshot } from './browser-snapshot.ts';

export interface BridgeClock extends Timers {
  /** The time of day. */
  now(): number;
  /** A time that is never set back. */
  steady(): number;
}

const BUDGET = 20;
const REFILL = 200;
const ANSWER = 4000;
/**
 * An extension answers each command and then reports its tabs, and both count against its budget.
 * So after a few at once, commands wait their turn.
 */
const AT_ONCE = 8;
const COMMAND_INTERVAL = 500;
/** A browser that no longer reads must not fill our memory. */
const UNREAD = 16 * 1024 * 1024;

/** A browser's key is its extension's origin and the id that the extension gave itself. */
export const clientIdOf = (key: string): string => key.split(':').at(-1) ?? '';

export const messageText = (message: FromApp): string => JSON.stringify(message);

export class BridgeConnection {
  readonly origin: string;
  readonly peerPort: number;
  readonly since: number;
  /** Origin and client id, once it has shown the token. */
  key: string | undefined;
  browserName: string | undefined;
  snapshot: BrowserSnapshot | undefined;
  webHub = false;
  lastHubRefresh = Number.NEGATIVE_INFINITY;
  alive = true;
  readonly #socket: LocalSocket;
  readonly #clock: BridgeClock;
  readonly #pending = new Map<string, (ok: boolean) => void>();
  #budget = BUDGET;
  #policy = '';
  #lastMessage: number;
  #commandsUntil = Number.NEGATIVE_INFINITY;

  constructor(socket: LocalSocket, { origin, peerPort }: { origin: string; peerPort: number }, clock: BridgeClock) {
    this.#socket = socket;
    this.origin = origin;
    this.peerPort = peerPort;
    this.#clock = clock;
    this.since = clock.steady();
    this.#lastMessage = this.since;
  }

  get open(): boolean {
    return this.#socket.readyState === this.#socket.OPEN;
  }

  /** Open, and known to be a browser of ours. */
  get ready(): boolean {
    return this.key !== undefined && this.open;
  }

  get clientId(): string {
    return clientIdOf(this.key ?? '');
  }

  /** False when the extension talks more than it may. Every message counts, whatever is in it. */
  mayTalk(): boolean {
    const now = this.#clock.steady();
    this.#budget = Math.min(BUDGET, this.#budget + (now - this.#lastMessage) / REFILL) - 1;
    this.#lastMessage = now;
    return this.#budget >= 0;
  }

  send(message: FromApp): void {
    this.sendText(messageText(message));
  }

  sendText(text: string): void {
    if (!this.open) return;
    if (this.#socket.bufferedAmount > UNREAD) this.#socket.terminate();
    else this.#socket.send(text);
  }

  /** Says which of its tabs may count as the user's presence. Every report leads here, and only changes are sent. */
  allow(allowed: readonly number[]): void {
    const text = messageText({ type: 'presence-policy', allowed });
    if (text !== this.#policy) this.sendText(text);
    this.#policy = text;
  }

  /** True when the extension says that it is done. */
  command(command: BrowserCommand): Promise<boolean> {
    const now = this.#clock.steady();
    this.#commandsUntil = Math.max(this.#commandsUntil, now - AT_ONCE * COMMAND_INTERVAL) + COMMAND_INTERVAL;
    const wait = this.#commandsUntil - now;
    const requestId = randomUUID();
    return new Promise((done) => {
      let cancel = () => {};
      this.#pending.set(requestId, (ok) => {
        this.#pending.delete(requestId);
        cancel();
        done(ok);
      });
      const run = () => {
        cancel = this.#clock.after(ANSWER, () => this.answered(requestId, false));
        this.send({ ...command, requestId });
      };
      if (wait > 0) cancel = this.#clock.after(wait, run);
      else run();
    });
  }

  answered(requestId: unknown, ok: boolean): void {
    if (typeof requestId === 'string') this.#pending.get(requestId)?.(ok);
  }

  ping(): void {
    this.alive = false;
    if (this.open) this.#socket.ping();
  }

  close(reason = ''): void {
    this.#socket.close(1008, reason);
  }

  terminate(): void {
    this.#socket.terminate();
  }

  ended(): void {
    for (const finish of [...this.#pending.values()]) finish(false);
  }
}
