// The way to the host and to the server. What is refused fails with the status of the answer; what takes long is told.
import type { AdminCall } from '../../../../shared/console/admin-calls.ts';
import { asking } from '../../../../shared/console/present.ts';
import { UserError } from '../../../../shared/user-error.ts';
import { bringWords } from '../blocks/outlasting.ts';
import type { Host, Reply } from '../host.ts';
import { accessError } from './access-error.ts';
import type { Notice } from './notice.ts';

/** Fired for each answer that wants the second factor, whoever asked. */
export const SECOND_FACTOR = 'tivora-admin-twofactor-required';
export const NEEDS_SECOND_FACTOR = 428;

export type Call = (name: AdminCall, value?: unknown) => Promise<Reply>;

export interface CallParts {
  readonly host: Pick<Host, 'call' | 'offline'>;
  readonly notice: Pick<Notice, 'slow' | 'ended'>;
  /** After how many milliseconds a request counts as slow. */
  timeout(): number;
}

function refusal({ error, status, code }: Reply): UserError {
  const number = Number(status || code) || undefined;
  const text = typeof error === 'string' && error ? error : 'Die Anfrage konnte nicht abgeschlossen werden.';
  return UserError.of(text, number === undefined ? {} : { status: number });
}

export function createCalls({ host, notice, timeout }: CallParts): Call {
  let last = 0;
  return async (name, value) => {
    const call = ++last;
    const most = timeout();
    const told = asking();
    const timer = setTimeout(() => notice.slow(call, Math.round(most / 1000)), most);
    try {
      const reply = await host.call(name, value);
      // An answer that was kept earlier says nothing about the time now.
      if (!host.offline) told(reply?.serverTime);
      // The app gives half-written words only once, with the first state that is asked for.
      if (name === 'state' && Array.isArray(reply?.words)) bringWords(reply.words);
      if (reply?.ok === true) return reply;
      throw refusal(reply ?? {});
    } catch (error) {
      if (!accessError(error).secondFactor) throw error;
      window.dispatchEvent(new Event(SECOND_FACTOR));
      throw UserError.of((error as Error).message, { status: NEEDS_SECOND_FACTOR });
    } finally {
      clearTimeout(timer);
      notice.ended(call);
    }
  };
}
