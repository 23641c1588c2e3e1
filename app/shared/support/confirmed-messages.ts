// Which messages somebody has confirmed on this device: no other window brings them again, nor does the next start.
import { fieldsOf } from '../is-record.ts';
import { isServerId } from '../server-ids.ts';
import { type ErrorCode, isErrorCode, type OperatorMessage } from './service-messages.ts';

/** No message lives longer than these seconds. */
const WEEK = 604_800;
const MOST = 64;

/** Times are Unix seconds. */
export interface ConfirmedMessage {
  readonly id: string;
  /** Until then, the message could come again. */
  readonly expires: number;
  /** Each window hears of the same error by itself, and gets a message of its own: until then they count as one. */
  readonly error?: { readonly code: ErrorCode; readonly until: number };
}

export const isConfirmed = (
  { id, errorCode, published }: Pick<OperatorMessage, 'id' | 'errorCode' | 'published'>,
  confirmed: readonly ConfirmedMessage[],
): boolean =>
  confirmed.some(
    (other) =>
      other.id === id || (errorCode !== undefined && other.error?.code === errorCode && published < other.error.until),
  );

/** The confirmed message in a value from outside; nothing where there is none. */
export function confirmedIn(value: unknown): ConfirmedMessage | undefined {
  const { id, expires, error } = fieldsOf(value);
  if (!isServerId(id) || typeof expires !== 'number') return undefined;
  const { code, until } = fieldsOf(error);
  return { id, expires, ...(isErrorCode(code) && typeof until === 'number' && { error: { code, until } }) };
}

/** Adds a message, and drops those that can't come again. */
export function withConfirmed(
  known: readonly ConfirmedMessage[],
  message: ConfirmedMessage,
  seconds: number,
): ConfirmedMessage[] {
  const others = known.filter(({ id, expires }) => id !== message.id && expires > seconds);
  return [...others, { ...message, expires: Math.min(message.expires, seconds + WEEK) }].slice(-MOST);
}
