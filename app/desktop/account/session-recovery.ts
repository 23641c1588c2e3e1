// Finds out whether a sign-in that the server refused has really ended. A single 401 signs nobody out: the server is
// asked once more, and meanwhile the token rests.
import { systemClock } from '../../../platform/time/clock.ts';
import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { fieldsOf } from '../../shared/is-record.ts';
import { UserError } from '../../shared/user-error.ts';
import { type AccountSession, sameAccount } from '../settings/account-session.ts';
import { AccountOver, SIGNED_OUT } from './account-endpoint.ts';

const VALID_FOR = 5000;
const OTHERWISE_FOR = 15_000;

export type Outcome = 'valid' | 'unavailable' | 'expired' | 'stale';

export interface RecoveryParts {
  readSession(): AccountSession | undefined;
  /** Asks the server who is signed in. */
  verifySession(session: AccountSession): Promise<unknown>;
  /** Ends the sign-in; false while something else goes on with it. */
  expireSession(session: AccountSession, end: SignInEnd): Promise<boolean>;
}

export interface SessionRecovery {
  check(session: AccountSession): Promise<Outcome>;
  isBlocked(session: AccountSession): boolean;
  /** Makes a request that may carry the token. */
  run<Result>(session: AccountSession | undefined, request: () => Promise<Result>): Promise<Result>;
}

export function createSessionRecovery(parts: RecoveryParts, now: () => number = systemClock.steady): SessionRecovery {
  let running: { readonly session: AccountSession; readonly outcome: Promise<Outcome> } | undefined;
  let lastOutcome: { readonly session: AccountSession; readonly outcome: Outcome; readonly until: number } | undefined;

  const isCurrent = (session: AccountSession) => sameAccount(session, parts.readSession());
  const lastOf = (session: AccountSession) =>
    lastOutcome && sameAccount(lastOutcome.session, session) && now() < lastOutcome.until
      ? lastOutcome.outcome
      : undefined;

  async function ask(session: AccountSession): Promise<Outcome> {
    let end: SignInEnd = 'expired';
    try {
      const reply = await parts.verifySession(session);
      if (!isCurrent(session)) return 'stale';
      const user = fieldsOf(fieldsOf(reply).user);
      return typeof user.id === 'string' && user.id !== '' ? 'valid' : 'unavailable';
    } catch (error) {
      if (!isCurrent(session)) return 'stale';
      if (!(error instanceof UserError) || error.status !== 401 || error.message !== SIGNED_OUT) return 'unavailable';
      if (error instanceof AccountOver) ({ end } = error);
    }
    const expired = await parts.expireSession(session, end).catch(() => false);
    if (expired) return 'expired';
    return isCurrent(session) ? 'unavailable' : 'stale';
  }

  async function check(session: AccountSession): Promise<Outcome> {
    if (!isCurrent(session)) return 'stale';
    if (running && sameAccount(running.session, session)) return running.outcome;
    const known = lastOf(session);
    if (known) return known;
    const own = { session, outcome: ask(session) };
    running = own;
    const outcome = await own.outcome;
    if (running === own) {
      running = undefined;
      const until = now() + (outcome === 'valid' ? VALID_FOR : OTHERWISE_FOR);
      if (isCurrent(session)) lastOutcome = { session, outcome, until };
    }
    return outcome;
  }

  const isBlocked = (session: AccountSession) =>
    sameAccount(running?.session, session) || lastOf(session) === 'unavailable';

  return {
    check,
    isBlocked,
    async run(session, request) {
      if (!session) return request();
      if (running && sameAccount(running.session, session)) await running.outcome;
      if (!isCurrent(session)) throw new UserError('Die Anmeldung hat sich geändert. Bitte erneut versuchen.');
      if (isBlocked(session)) throw new UserError('Die Anmeldung wird erneut geprüft. Bitte kurz warten.');
      try {
        return await request();
      } catch (error) {
        const refused = error instanceof UserError && error.status === 401;
        if (refused) await check(session);
        throw error;
      }
    },
  };
}
