import { isRecord } from '../is-record.ts';
import { isServerId } from '../server-ids.ts';
import { UserError } from '../user-error.ts';
import { TEXT_LENGTH } from './chat-protocol.ts';

/** Hands on what somebody wants to say in a chat, and refuses what no server would take. */
export function checkedText(value: unknown): string {
  if (typeof value === 'string' && value.trim() && value.length <= TEXT_LENGTH) return value;
  throw new UserError('Bitte 1 bis 2.000 Zeichen eingeben.');
}

/** The id by which a server knows words that it has got already. */
export const requestIn = (value: unknown): { readonly requestId?: string } =>
  isRecord(value) && isServerId(value.requestId) ? { requestId: value.requestId } : {};
