// The one HTTP client: every request has a time limit and a size limit, and no redirect is ever followed.

export interface HttpRequest {
  readonly url: string;
  readonly method?: 'GET' | 'HEAD' | 'POST';
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Uint8Array;
  /** For the whole exchange, the body included. */
  readonly timeout: number;
  /** A longer answer fails; it is never cut. */
  readonly limit: number;
  readonly signal?: AbortSignal;
}

export interface HttpReply {
  readonly status: number;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Uint8Array;
}

export type HttpProblem = 'unreachable' | 'timeout' | 'too-big' | 'aborted';

export class HttpError extends Error {
  readonly problem: HttpProblem;
  constructor(problem: HttpProblem, cause?: unknown) {
    super(problem, { cause });
    this.problem = problem;
  }
}

/** Sends one request. A redirect comes back as the answer it is. */
export type Fetch = (request: HttpRequest) => Promise<HttpReply>;

/**
 * Hosts that are led to another address, for running and testing on one machine.
 * The request keeps its host name for the `Host` header and the certificate.
 */
export interface HostMapping {
  /** host (or `*.host`) → `address:port` */
  readonly hosts: Readonly<Record<string, string>>;
  /** PEM of the authority that signed their certificates; trusted for these hosts alone. */
  readonly authority: string;
}
