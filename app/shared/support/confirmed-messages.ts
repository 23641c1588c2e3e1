// Which messages somebody has confirmed on this device: no other window brings them again, nor does the next start.
import { type ErrorCode, type OperatorMessage, SHORTEST_COOLDOWN } from './service-messages.ts';

export interface ConfirmedMessage {
  readonly id: string;
  readonly published: number;
  readonly expires: number;
  readonly errorCode?: ErrorCode;
}

/** Each window hears of the same error by itself, and gets a message of its own about it: they count as one. */
export const isConfirmed = (
  { id, errorCode, published }: Pick<OperatorMessage, 'id' | 'errorCode' | 'published'>,
  confirmed: readonly ConfirmedMessage[],
): boolean =>
  confirmed.some(
    (other) =>
      other.id === id ||
      (errorCode !== undefined &&
        other.errorCode === errorCode &&
        Math.abs(other.published - published) < SHORTEST_COOLDOWN),
  );
