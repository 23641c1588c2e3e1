// What goes out to one connection.
import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import type { ServerMessage } from '../shared/chat/chat-protocol.ts';

/** How many bytes may wait for a reader before it counts as too slow. */
const MOST_WAITING = 1024 * 1024;

/** A server's frames carry no mask, so one frame serves every member of a room. */
export function textFrame(text: string): Buffer {
  const length = Buffer.byteLength(text);
  const head = length < 126 ? 2 : length < 65_536 ? 4 : 10;
  const frame = Buffer.allocUnsafe(head + length);
  frame[0] = 0x81;
  frame[1] = head === 2 ? length : head === 4 ? 126 : 127;
  if (head === 4) frame.writeUInt16BE(length, 2);
  if (head === 10) frame.writeBigUInt64BE(BigInt(length), 2);
  frame.write(text, head);
  return frame;
}

export class Output {
  readonly #connection: WebSocket;
  readonly #socket: Duplex;
  /** Bytes of histories on their way. One alone may be longer than what may wait, so they don't count. */
  #history = 0;

  /** `socket` is the one below the connection: finished frames go to it directly. */
  constructor(connection: WebSocket, socket: Duplex) {
    this.#connection = connection;
    this.#socket = socket;
  }

  /** Whether anything may be written now. A reader that doesn't keep up loses its connection. */
  keepsUp(): boolean {
    if (this.#connection.readyState !== this.#connection.OPEN) return false;
    if (this.#socket.writableLength - this.#history <= MOST_WAITING) return true;
    this.#connection.close(1013, 'Slow connection');
    return false;
  }

  /** Whether everything written so far has left. */
  get idle(): boolean {
    return this.#connection.readyState === this.#connection.OPEN && this.#socket.writableLength === 0;
  }

  send(message: ServerMessage): void {
    if (this.keepsUp()) this.#socket.write(textFrame(JSON.stringify(message)));
  }

  /** `sent` is called when nothing of the history waits any more; never, when the connection ends before. */
  sendHistory(text: string, sent: () => void): void {
    if (!this.keepsUp()) return;
    const frame = textFrame(text);
    this.#history += frame.length;
    this.#socket.write(frame, (error) => {
      this.#history -= frame.length;
      if (!error) sent();
    });
  }

  /** Collects what is written until `release`, and sends it as one. May only be called after `keepsUp`. */
  hold(): void {
    this.#socket.cork();
  }
  write(frames: Buffer): void {
    this.#socket.write(frames);
  }
  release(): void {
    this.#socket.uncork();
  }
}
