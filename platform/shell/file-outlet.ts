// Hands one file to the browser piece by piece. Over its pipe the browser takes an answer only whole, so for this long
// there is a port: on this machine alone, for anyone who knows the address, and once.
import { randomBytes } from 'node:crypto';
import type { ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { http } from '../network/node-http.ts';
import type { NewFile } from './shell.ts';

export interface Outlet {
  readonly address: string;
  /** Why the file itself ended too early. */
  readonly failure: unknown;
  close(): void;
}

/** The answer begins at once, and its first piece is asked for when the file has a place. */
export async function openOutlet({ type, parts }: NewFile, placed: Promise<void>): Promise<Outlet> {
  const path = `/${randomBytes(16).toString('hex')}`;
  let isServed = false;
  let failure: unknown;

  async function* pieces(response: ServerResponse) {
    try {
      for await (const part of parts) yield part;
    } catch (error) {
      // A reader that breaks off ends the file, too, and that is not the file's fault.
      if (!response.destroyed) failure = error;
      throw error;
    }
  }
  const server = http.createServer(async (request, response) => {
    if (isServed || request.url !== path) return void response.writeHead(404).end();
    isServed = true;
    // The browser would wait for the first bytes to guess what they are.
    const headers = { 'Content-Type': type, 'X-Content-Type-Options': 'nosniff', 'Content-Disposition': 'attachment' };
    response.writeHead(200, headers).flushHeaders();
    await placed;
    // An answer that breaks off is no complete file: the browser keeps nothing of it.
    await pipeline(Readable.from(pieces(response)), response).catch(() => {});
  });
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}${path}`,
    get failure() {
      return failure;
    },
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}
