// While nobody looks at the window, the system tells that an important message waits. What it says stays in the app.
import { fieldsOf } from '../../shared/is-record.ts';
import type { OperatorNoticeReply } from '../../shared/requests.ts';
import { isServerId } from '../../shared/server-ids.ts';

const PAUSE = 30_000;
const REMEMBERED = 64;

export interface OperatorNotificationParts {
  /** Says only that something waits. Nothing when the desktop didn't take it. */
  raise(id: string): Promise<unknown>;
  isFocused(): boolean;
  now(): number;
}

export function createOperatorNotifications(parts: OperatorNotificationParts) {
  /** Messages that the system has told of, the oldest first. */
  const notifiedIds: string[] = [];
  let lastRaisedAt = Number.NEGATIVE_INFINITY;

  return async function notify(value: unknown): Promise<OperatorNoticeReply> {
    const { id, severity, ...more } = fieldsOf(value);
    if (!isServerId(id) || severity !== 'critical' || Object.keys(more).length > 0) {
      return { ok: false, error: 'Ungültige Betriebsmeldung.' };
    }
    if (notifiedIds.includes(id) || parts.isFocused()) return { ok: true, queued: false };
    const previousRaisedAt = lastRaisedAt;
    // A clock that is set back doesn't make the pause any longer.
    if (Math.abs(parts.now() - previousRaisedAt) < PAUSE) return { ok: true, queued: false, rateLimited: true };
    // The message is noted before the wait below, because several windows ask at the same moment.
    lastRaisedAt = parts.now();
    notifiedIds.push(id);
    if (await parts.raise(id)) {
      notifiedIds.splice(0, notifiedIds.length - REMEMBERED);
      return { ok: true, queued: true };
    }
    lastRaisedAt = previousRaisedAt;
    notifiedIds.splice(notifiedIds.lastIndexOf(id), 1);
    return { ok: true, queued: false, unavailable: true };
  };
}
