// What goes wrong here, as the server hears of it: each error once, until it is over.
import { type ErrorCode, MOST_EVENTS, type OperatorEvent } from '../../../shared/support/service-messages.ts';
import { randomId } from './host.ts';

const OFFLINE = 'server-offline';

export function createReportedErrors() {
  /** The errors that aren't delivered yet. */
  const events = new Map<ErrorCode, OperatorEvent>();
  const active = new Set<ErrorCode>();
  const resolved = new Set<ErrorCode>([OFFLINE]);

  return {
    isResolved: (code: ErrorCode | undefined): boolean => code !== undefined && resolved.has(code),
    /** False when the error is known already. */
    report(code: ErrorCode): boolean {
      if (active.has(code)) return false;
      active.add(code);
      resolved.delete(code);
      if (!events.has(code)) events.set(code, { id: randomId(), code });
      return true;
    },
    resolve(code: ErrorCode): void {
      active.delete(code);
      events.delete(code);
      resolved.add(code);
    },
    /** The errors that the server has to hear of. One that hears of its own outage is back, so that is over. */
    waiting: (): readonly OperatorEvent[] =>
      [...events.values()]
        .slice(0, MOST_EVENTS)
        .map((event) => (event.code === OFFLINE ? { ...event, resolved: true } : event)),
    delivered(sent: readonly OperatorEvent[]): void {
      for (const { id, code } of sent) if (events.get(code)?.id === id) events.delete(code);
    },
    over: (): readonly ErrorCode[] => [...new Set([...resolved, OFFLINE] as const)],
    /** Forgets what its reader has met: somebody else is here. */
    forget(): void {
      events.clear();
      active.clear();
    },
  };
}
