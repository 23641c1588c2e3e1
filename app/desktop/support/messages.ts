// The operators' messages, as far as they concern the whole app: what was confirmed, and the system's notice of what
// waits. The windows fetch and show them by themselves.
import type { AppState } from '../../shared/app-state.ts';
import { isRecord } from '../../shared/is-record.ts';
import { isServerId } from '../../shared/server-ids.ts';
import type { ConfirmedMessage } from '../../shared/support/confirmed-messages.ts';
import { isErrorCode } from '../../shared/support/service-messages.ts';
import { type HandlersOf, Refusal, unchecked } from '../windows/handlers.ts';
import { createOperatorNotifications, type OperatorNotificationParts } from './operator-notifications.ts';

/** In seconds: no message lives longer. */
const WEEK = 604_800;
const MOST = 64;

export interface MessageParts extends OperatorNotificationParts {
  readonly config: { confirmedMessages: ConfirmedMessage[] };
  save(): void;
  push(): void;
}

export interface Messages {
  readonly requests: HandlersOf<'operator-notice' | 'message-confirmed'>;
  state(): Pick<AppState, 'confirmedMessages'>;
}

function confirmedIn(value: unknown): ConfirmedMessage | Refusal<{ readonly ok: false }> {
  const { id, expires, error } = isRecord(value) ? value : {};
  if (!isServerId(id) || typeof expires !== 'number') return new Refusal({ ok: false });
  const { code, until } = isRecord(error) ? error : {};
  return { id, expires, ...(isErrorCode(code) && typeof until === 'number' && { error: { code, until } }) };
}

export function createMessages(parts: MessageParts): Messages {
  const { config, now } = parts;
  return {
    state: () => ({ confirmedMessages: config.confirmedMessages }),
    requests: {
      'operator-notice': { check: unchecked, run: createOperatorNotifications(parts) },
      'message-confirmed': {
        check: confirmedIn,
        run(message) {
          const seconds = now() / 1000;
          const known = config.confirmedMessages.filter(({ id, expires }) => id !== message.id && expires > seconds);
          const kept = { ...message, expires: Math.min(message.expires, seconds + WEEK) };
          config.confirmedMessages = [...known, kept].slice(-MOST);
          parts.save();
          parts.push();
          return { ok: true };
        },
      },
    },
  };
}
