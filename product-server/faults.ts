// Bad days on purpose: tests tell the server how to fail, and see how the app bears it.
import type { ServerResponse } from 'node:http';
import { pipeline } from 'node:stream/promises';

export type Fault =
  | { readonly kind: 'slow'; readonly milliseconds: number }
  | { readonly kind: 'status'; readonly status: number; readonly body?: string }
  | { readonly kind: 'redirect'; readonly to: string }
  | { readonly kind: 'big'; readonly bytes: number }
  /** The answer breaks off in its middle. */
  | { readonly kind: 'cut' }
  /** All is done as asked, and nobody hears of it. */
  | { readonly kind: 'lost' };

/** True when the fault was the whole answer. */
export async function misbehave(fault: Fault, response: ServerResponse): Promise<boolean> {
  switch (fault.kind) {
    case 'slow':
      await new Promise((done) => setTimeout(done, fault.milliseconds));
      return false;
    case 'lost':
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

function* blanks(bytes: number): Generator<string> {
  for (let sent = 0; sent < bytes; sent += 65_536) yield ' '.repeat(65_536);
  yield '{}';
}
