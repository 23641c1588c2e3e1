// The server that previews ask: a second one, empty at first, whose accounts are there to be tried out. It opens with the
// first question, and all of it goes with the server. Only its mails really go out.
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import type { Endpoint, Ground, OpenEndpoint, Reply, Request } from '../../endpoint.ts';
import type { Read } from '../../read-thread.ts';

/** What the second server is made of. It is handed in: the server itself is made of previews, too. */
export interface ServerParts {
  openGround(
    outside: Pick<Ground, 'database' | 'read' | 'search' | 'scan' | 'folder' | 'clock' | 'mail' | 'disk'>,
  ): Ground;
  /** The endpoints that the web pages ask. */
  readonly endpoints: readonly OpenEndpoint[];
}

/**
 * Answers one browser's questions. Its page can't keep a cookie, so the server does. Gives nothing where the file is no
 * endpoint.
 */
export type Visitor = (request: Request, file: string) => Promise<Reply | undefined>;

export interface Trial {
  visitor(): Visitor;
  close(): void;
}

interface TrialServer {
  readonly endpoints: readonly Endpoint[];
  close(): void;
}

export function openTrial(
  { folder, clock, mail, disk }: Pick<Ground, 'folder' | 'clock' | 'mail' | 'disk'>,
  parts: ServerParts,
): Trial {
  const place = join(folder, 'trial');
  const forget = () => rmSync(place, { recursive: true, force: true });
  let server: TrialServer | undefined;
  forget();

  function openServer(): TrialServer {
    mkdirSync(place, { recursive: true, mode: 0o700 });
    const database = new DatabaseSync(':memory:');
    const read: Read = async (sql, ...values) => database.prepare(sql).all(...values);
    const ground = parts.openGround({ database, read, search: read, scan: read, folder: place, clock, mail, disk });
    const endpoints = parts.endpoints.map((open) => open(ground));
    return {
      endpoints,
      close() {
        for (const endpoint of endpoints) endpoint.close?.();
        void ground.publishing.close();
        database.close();
      },
    };
  }

  return {
    visitor() {
      let cookie = '';
      return async (request, file) => {
        if (!file.endsWith('.php')) return undefined;
        const { 'access-control-request-headers': requestedHeaders = '', ...otherHeaders } = request.headers;
        if (request.method === 'OPTIONS') {
          return {
            status: 204,
            headers: { 'Access-Control-Allow-Headers': requestedHeaders, 'Access-Control-Max-Age': '600' },
            body: '',
          };
        }
        server ??= openServer();
        const endpoint = server.endpoints.find(({ path }) => path === `/${file}`);
        if (!endpoint) return undefined;
        const headers = { ...otherHeaders, cookie, origin: `https://${request.host}`, authorization: undefined };
        const url = new URL(`/${file}${request.url.search}`, request.url);
        const reply = await endpoint.answer({ ...request, url, headers });
        const { 'Set-Cookie': newCookie, ...replyHeaders } = reply.headers ?? {};
        if (newCookie !== undefined) cookie = newCookie.split(';', 1)[0] ?? '';
        return { ...reply, headers: replyHeaders };
      };
    },
    close() {
      server?.close();
      forget();
    },
  };
}
