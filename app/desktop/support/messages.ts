// The operators' messages, as far as they concern the whole app: what was confirmed, and the system's notification of
// what waits. The windows fetch and show them by themselves.
import type { AppState } from '../../shared/app-state.ts';
import { type ConfirmedMessage, confirmedIn, withConfirmed } from '../../shared/support/confirmed-messages.ts';
import { type HandlersOf, Refusal, unchecked } from '../windows/handlers.ts';
import { createOperatorNotifications, type OperatorNotificationParts } from './operator-notifications.ts';

export interface MessageParts extends OperatorNotificationParts {
  readonly config: { confirmedMessages: ConfirmedMessage[] };
  save(): void;
  push(): void;
}

export interface Messages {
  readonly requests: HandlersOf<'operator-notice' | 'message-confirmed'>;
  state(): Pick<AppState, 'confirmedMessages'>;
}

export function createMessages(parts: MessageParts): Messages {
  const { config, now } = parts;
  return {
    state: () => ({ confirmedMessages: config.confirmedMessages }),
    requests: {
      'operator-notice': unchecked(createOperatorNotifications(parts)),
      'message-confirmed': {
        check: (value) => confirmedIn(value) ?? new Refusal({ ok: false }),
        run(message) {
          config.confirmedMessages = withConfirmed(config.confirmedMessages, message, now() / 1000);
          parts.save();
          parts.push();
          return { ok: true };
        },
      },
    },
  };
}
