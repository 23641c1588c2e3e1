// Which messages somebody has confirmed on this device: no other window brings them again, nor does the next start.
import type { ErrorCode, OperatorMessage } from './service-messages.ts';

/** Times are Unix seconds. */
export interface ConfirmedMessage {
  readonly id: string;
  /** Until then somebody could bring it again. */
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
