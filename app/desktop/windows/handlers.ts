// What a request handler is, and the few checks that most of them share.
import type { WindowKey } from '../../shared/app-state.ts';
import type { RequestName, Requests } from '../../shared/requests.ts';
import { UserError } from '../../shared/user-error.ts';

/** A value of the wrong shape: the refusal is the reply, and the handler doesn't run. */
export class Refusal<Answer = unknown> {
  readonly reply: Answer;
  constructor(reply: Answer) {
    this.reply = reply;
  }
}

export interface Handler<Name extends RequestName> {
  /** Throws if the request shall fail as a whole. */
  check(value: unknown): Requests[Name]['in'] | Refusal<Requests[Name]['out']>;
  run(value: Requests[Name]['in'], from: WindowKey): Requests[Name]['out'] | Promise<Requests[Name]['out']>;
}

/** One for each request: a request without a handler does not compile. */
export type Handlers = { readonly [Name in RequestName]: Handler<Name> };
/** The handlers that one area brings. */
export type HandlersOf<Names extends RequestName> = Pick<Handlers, Names>;

export type Failure = { readonly ok: false; readonly error?: string; readonly status?: number };

/** The check for requests that carry nothing: whatever comes along is ignored. */
export const nothing = (): undefined => undefined;

/** Makes a handler whose `run` looks at the value itself, because its refusals carry a text of their own. */
export const unchecked = <Answer>(run: (value: unknown, from: WindowKey) => Answer) => ({
  check: (value: unknown) => value as never,
  run,
});

export const textOr =
  <Answer>(reply: Answer) =>
  (value: unknown): string | Refusal<Answer> =>
    typeof value === 'string' ? value : new Refusal(reply);

/** The reply for a failure that the user may read; anything else is a bug and goes on its way. */
export function failure(error: unknown): Failure {
  if (!(error instanceof UserError)) throw error;
  return { ok: false, error: error.message, ...(error.status === undefined ? {} : { status: error.status }) };
}

/** Runs a user's action: its expected failures become the reply. */
export async function answer<Data>(action: () => Data | Promise<Data>): Promise<Data | Failure> {
  try {
    return await action();
  } catch (error) {
    return failure(error);
  }
}
