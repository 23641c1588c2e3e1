// What a group of actions is to the server: a path, and how its requests are answered.
import type { DatabaseSync } from 'node:sqlite';

export interface Request {
  readonly method: string;
  readonly host: string;
  readonly url: URL;
  readonly headers: Readonly<Record<string, string | undefined>>;
  /** The body as JSON; undefined when it was none. */
  json(): unknown;
  readonly body: Buffer;
}

export interface Reply {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body: unknown;
}

export interface Endpoint {
  readonly path: string;
  /** All of the server's hosts when absent. */
  readonly hosts?: readonly string[];
  answer(request: Request): Reply | Promise<Reply>;
  close?(): void;
}

/** Each group of actions makes its own tables. */
export type OpenEndpoint = (database: DatabaseSync) => Endpoint;

/** A refusal that the client shows to its user. */
export class Refused extends Error {
  readonly status: number;
  constructor(message: string, status = 400) {
    super(message);
    this.status = status;
  }
}
