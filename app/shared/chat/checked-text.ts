import { isRecord } from '../is-record.ts';
import { isServerId } from '../server-ids.ts';
import { UserError } from '../user-error.ts';
import { TEXT_LENGTH } from './chat-protocol.ts';

/** What somebody wants to say in a chat, as long as a server takes it. */
export function checkedText(value: unknown): string {
  if (typeof value === 'string' && value.trim() && value.length <= TEXT_LENGTH) return value;
  throw new UserError('Bitte 1 bis 2.000 Zeichen eingeben.');
}

/** Sent again, the same words are the same message. */
export const requestIn = (value: unknown): { readonly requestId?: string } =>
  isRecord(value) && isServerId(value.requestId) ? { requestId: value.requestId } : {};
