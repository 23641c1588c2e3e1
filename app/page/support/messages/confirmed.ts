// Where it is remembered what somebody has confirmed, so that nothing brings it again.
import { recordIn } from '../../../shared/is-record.ts';
import { type ConfirmedMessage, confirmedIn, withConfirmed } from '../../../shared/support/confirmed-messages.ts';
import { readLocal, storeLocal } from '../../kit/local-storage.ts';
import type { ClientState, MessageBridge } from './host.ts';

export interface Confirmed {
  all(): readonly ConfirmedMessage[];
  add(message: ConfirmedMessage): void;
}

/** Remembers it for all windows, and for the next start. */
export const confirmedInApp = (bridge: MessageBridge, client: () => ClientState | undefined): Confirmed => ({
  all: () => client()?.confirmedMessages ?? [],
  add: (message) => void bridge.call('message-confirmed', message).catch(() => {}),
});

const PLACE = 'tivora-confirmed-messages-v1';

/** The server knows what a member has confirmed. A guest is another one to it on each page: their browser has to know. */
export function confirmedOnWebsite(isGuest: () => boolean, now: () => number): Confirmed {
  function all(): ConfirmedMessage[] {
    const { messages } = recordIn(readLocal(PLACE) ?? '') ?? {};
    return isGuest() && Array.isArray(messages) ? messages.flatMap((each) => confirmedIn(each) ?? []) : [];
  }
  return {
    all,
    add(message) {
      if (isGuest()) storeLocal(PLACE, JSON.stringify({ messages: withConfirmed(all(), message, now() / 1000) }));
    },
  };
}
