// Which invitation this page sent last: how its mails fared can be asked for a while.
import { recordIn } from '../../shared/is-record.ts';
import { readLocal, storeLocal } from '../kit/local-storage.ts';

const PLACE = 'tivora-last-invitation';
const LASTS = 30 * 86_400_000;

export const rememberInvitation = (requestId: string): void =>
  storeLocal(PLACE, JSON.stringify({ requestId, at: Date.now() }));

export function lastInvitation(): string | undefined {
  const { requestId, at } = recordIn(readLocal(PLACE) ?? '') ?? {};
  return typeof requestId === 'string' && Date.now() - Number(at) < LASTS ? requestId : undefined;
}
