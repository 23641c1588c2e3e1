// How pages outside the app ask our server. The browser keeps the sign-in itself, in a cookie that no script of ours
// ever sees.

import { fieldsOf } from '../shared/is-record.ts';
import type { Text } from '../shared/texts/sources.ts';
import { NO_ANSWER, refusalIn, UserError } from '../shared/user-error.ts';

const TIMEOUT = 15_000;

export type ServerReply = Readonly<Record<string, unknown>>;

/**
 * What is refused fails with the server's reason and the answer's status. Without a readable answer, it counts as
 * unanswered.
 */
export type AskByFetch = (
  address: string,
  body: object,
  more?: { readonly headers?: Readonly<Record<string, string>>; readonly signal?: AbortSignal | undefined },
) => Promise<ServerReply>;

export interface FetchOptions {
  /** The header that carries the page's CSRF token. */
  readonly header?: string;
  /** What to say where the server gives no reason. */
  readonly otherwise?: Text;
  readonly fetch?: typeof fetch | undefined;
}

/** Asks without the sign-in: for what has nothing to do with whoever is signed in to this browser. */
export const fetchAsAnybody: typeof fetch = (address, request) => fetch(address, { ...request, credentials: 'omit' });

/**
 * Gives a way to ask that keeps a CSRF token of its own, which the server tells along with its answers: the token shows
 * that this page asks, and no other. A page that knows whom it shows learns of another sign-in by it, so nobody may
 * renew that token behind its back.
 */
export function openAskByFetch({ header = 'X-Tivora-CSRF', otherwise, fetch }: FetchOptions = {}): AskByFetch {
  let csrfToken = '';
  return async (address, body, { headers, signal = AbortSignal.timeout(TIMEOUT) } = {}) => {
    const request: RequestInit = {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        'X-Tivora-Browser': '1',
        // Mails that a request causes come in the language of the page, whatever the browser speaks.
        'Accept-Language': document.documentElement.lang || 'de',
        ...(csrfToken && { [header]: csrfToken }),
        ...headers,
      },
      body: JSON.stringify(body),
      redirect: 'error',
      cache: 'no-store',
      signal,
    };
    let response: Response;
    let parsedBody: unknown;
    try {
      response = await (fetch ?? globalThis.fetch)(address, request);
      parsedBody = await response.json();
    } catch (cause) {
      throw new UserError(otherwise ?? 'Server nicht erreichbar.', { cause, status: NO_ANSWER });
    }
    const reply = fieldsOf(parsedBody);
    // A refusal, too, may bring the token that the next attempt needs.
    if (typeof reply.csrf === 'string') csrfToken = reply.csrf;
    if (response.ok && reply.ok === true) return reply;
    const reason = refusalIn(reply.error) ?? otherwise ?? 'Bitte erneut versuchen.';
    throw UserError.of(reason, { status: response.status });
  };
}
