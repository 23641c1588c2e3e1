// How requests come in and replies go out.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Refused, type Reply } from './endpoint.ts';

/** Time to read the reply, for a client that sends more than anybody wants. */
const LAST_WORD = 1000;

export async function* bodyOf(incoming: IncomingMessage, limit: number): AsyncGenerator<Buffer> {
  let length = 0;
  // The connection outlives whoever stops reading, or no refusal would arrive.
  for await (const part of incoming.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    length += part.length;
    if (length > limit) throw new Refused('Die Anfrage ist zu groß.', 413);
    yield part;
  }
}

export async function send(incoming: IncomingMessage, response: ServerResponse, reply: Reply): Promise<void> {
  const { status = 200, headers = {}, body } = reply;
  const head = { 'Content-Type': 'application/json', 'Cache-Control': 'no-store', ...headers };
  if (body instanceof Readable) {
    response.writeHead(status, head);
    return await pipeline(body, response);
  }
  const content = typeof body === 'string' || body instanceof Uint8Array ? body : JSON.stringify(body);
  const { 'content-length': length = '0', 'transfer-encoding': chunked } = incoming.headers;
  if (incoming.complete || (length === '0' && !chunked)) {
    response.writeHead(status, head).end(content);
    return;
  }
  // Somebody is still sending. What comes is not read on, and the connection ends once the reply is through.
  response.writeHead(status, { ...head, 'Content-Length': Buffer.byteLength(content), Connection: 'close' });
  response.write(content);
  setTimeout(() => incoming.destroy(), LAST_WORD).unref();
}

/** Clients may leave at any moment: that is no fault of ours. */
export const brokeOff = (error: unknown): boolean =>
  ['ECONNRESET', 'EPIPE', 'ERR_STREAM_PREMATURE_CLOSE'].includes((error as NodeJS.ErrnoException).code ?? '');
