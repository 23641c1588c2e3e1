// Bad days on purpose: tests tell the server how to fail, and see how the app bears it.
import type { ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Reply } from './endpoint.ts';

export type Fault =
  | { readonly kind: 'slow'; readonly milliseconds: number }
  | { readonly kind: 'status'; readonly status: number; readonly body?: string }
  | { readonly kind: 'redirect'; readonly to: string }
  | { readonly kind: 'big'; readonly bytes: number }
  /** The answer breaks off in its middle. */
  | { readonly kind: 'cut' }
  /** All is done as asked, and nobody hears of it. */
  | { readonly kind: 'lost' }
  /** A file breaks off after so many bytes. */
  | { readonly kind: 'broken'; readonly after: number }
  /** A file comes whole, whatever part was asked for. */
  | { readonly kind: 'whole' }
  | { readonly kind: 'compressed' }
  /** The answer announces one byte more than comes. */
  | { readonly kind: 'too-long' };

/** True when the fault was the whole answer. */
export async function misbehave(fault: Fault, response: ServerResponse): Promise<boolean> {
  switch (fault.kind) {
    case 'slow':
      await new Promise((done) => setTimeout(done, fault.milliseconds));
      return false;
    case 'lost':
    case 'broken':
    case 'whole':
    case 'compressed':
    case 'too-long':
      return false;
    case 'status':
      response.writeHead(fault.status, { 'Content-Type': 'text/html' }).end(fault.body ?? '<h1>Error</h1>');
      return true;
    case 'redirect':
      response.writeHead(302, { Location: fault.to }).end();
      return true;
    case 'big':
      response.writeHead(200, { 'Content-Type': 'application/json' });
      // Clients that refuse so much leave in its middle.
      await pipeline(blanks(fault.bytes), response).catch(() => {});
      return true;
    case 'cut':
      response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': '1000' }).write('{"ok":');
      setTimeout(() => response.destroy(), 20);
      return true;
  }
}

/** Spoils an answer that is right in itself. */
export function spoil(fault: Fault | undefined, reply: Reply): Reply {
  const { headers = {}, body } = reply;
  if (!(body instanceof Readable)) return reply;
  switch (fault?.kind) {
    case 'broken':
      return { ...reply, body: Readable.from(beginningOf(body, fault.after)) };
    case 'compressed':
      return { ...reply, headers: { ...headers, 'Content-Encoding': 'gzip' } };
    case 'too-long':
      return { ...reply, headers: { ...headers, 'Content-Length': String(Number(headers['Content-Length']) + 1) } };
    default:
      return reply;
  }
}

async function* beginningOf(body: Readable, length: number): AsyncGenerator<Buffer> {
  let left = length;
  for await (const part of body as AsyncIterable<Buffer>) {
    if (left > 0) yield part.subarray(0, left);
    left -= part.length;
    if (left <= 0) throw Object.assign(new Error('Broken off on purpose'), { code: 'ECONNRESET' });
  }
}

function* blanks(bytes: number): Generator<string> {
  for (let sent = 0; sent < bytes; sent += 65_536) yield ' '.repeat(65_536);
  yield '{}';
}
