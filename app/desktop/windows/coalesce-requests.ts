// Coalesces requests: all windows ask the server regularly for the same, one shortly after another. What the first was
// told holds for the others, too.
import { type Timers, timers } from '../../../platform/time/timers.ts';
import type { Trait } from '../../shared/action-traits.ts';
import { fieldsOf, isRecord } from '../../shared/is-record.ts';
import type { RequestName } from '../../shared/requests.ts';
import { SERVER_ACTIONS } from '../../shared/server-actions.ts';
import type { CallHandler } from './gate.ts';

const MOMENT = 5000;
/** What every window asks for by the clock. */
const REGULAR: readonly unknown[] = ['avatars', 'moderation-status'];
const ACTIONS: Readonly<Record<string, Trait>> = SERVER_ACTIONS;

function kindOf(name: RequestName, value: unknown): 'regular' | 'reading' | 'change' {
  const { action = '', operation } = fieldsOf(value);
  if (name === 'guest-contact') return operation === 'blocked' ? 'regular' : 'change';
  if (name !== 'layer-request') return name === 'state' ? 'reading' : 'change';
  if (REGULAR.includes(action)) return 'regular';
  return Object.hasOwn(ACTIONS, String(action)) && ACTIONS[String(action)]?.again ? 'reading' : 'change';
}

/** `owner` is whom the answers are for. */
export function coalesceRequests(call: CallHandler, owner: () => string, clock: Timers = timers): CallHandler {
  const recentReplies = new Map<string, unknown>();
  const forget = () => recentReplies.clear();
  return (name, value, from) => {
    const kind = kindOf(name, value);
    if (kind === 'reading') return call(name, value, from);
    if (kind === 'change') {
      forget();
      const reply = call(name, value, from);
      // Replies that came meanwhile may be from before the change.
      Promise.resolve(reply).then(forget, forget);
      return reply;
    }
    const question = JSON.stringify([owner(), name, value]);
    if (recentReplies.has(question)) return recentReplies.get(question);
    const reply = call(name, value, from);
    recentReplies.set(question, reply);
    const drop = () => recentReplies.get(question) === reply && recentReplies.delete(question);
    clock.after(MOMENT, drop);
    // Anyone who asks again after a failure wants a new answer.
    Promise.resolve(reply).then((said) => isRecord(said) && said.ok === false && drop(), drop);
    return reply;
  };
}
