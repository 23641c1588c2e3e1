// Codes that operators type, wherever in the console: each counts once, and guessing ends.
import { stepOf } from '../../account/authenticator.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { createRateLimit } from '../../rate-limits.ts';
import type { Operator } from '../operators.ts';
import type { Factor } from './second-factor.ts';

const WRONG = 10;
const WITHIN = 900_000;

const NOT_YET = 'Richte zuerst deine Authenticator-App ein.';
const SEALED_ELSEWHERE =
  'Dieser Server stammt aus einer Sicherung und kann deine Codes nicht prüfen. Mit --reset-factor und deinem Namen gestartet, lässt er dich deinen Authenticator neu einrichten und schaltet auch den für die Anmeldung an deinem Konto aus.';

type Typing = Pick<Operator, 'member' | 'token'>;

export interface FactorCodes {
  /** Gives the time step of the authenticator's code, or refuses it. */
  step(operator: Typing, code: string | undefined, secret: string, last?: number): number;
  /** Takes a code of the authenticator that is set up. */
  authenticator(operator: Typing, code: string | undefined): void;
  recovery(operator: Typing, code: string): void;
}

export function createFactorCodes({ clock, operators }: Pick<Ground, 'clock' | 'operators'>): FactorCodes {
  const { factor, unlocked } = operators;
  const wrong = createRateLimit(clock, WRONG, WITHIN);

  function findWithinLimit<Found>({ member, token }: Typing, find: () => Found | undefined, refusal: string): Found {
    // A thief of a sign-in has never unlocked with it, and can't keep out its owner, who has.
    const key = unlocked.of(token) ? token : member.id;
    if (wrong.isReached(key)) throw new Refused('Zu viele Versuche. Bitte warte eine Viertelstunde.', 429);
    const found = find();
    if (found !== undefined) return found;
    wrong.count(key);
    throw Refused.of(refusal, 400);
  }

  function factorOf({ member }: Typing): Factor {
    const now = factor.of(member.id);
    if (!now) throw Refused.of(factor.isSetUp(member.id) ? SEALED_ELSEWHERE : NOT_YET, 409);
    return now;
  }

  const codes: FactorCodes = {
    step: (operator, code = '', secret, last = 0) =>
      findWithinLimit(
        operator,
        () => (/^\d{6}$/.test(code) ? stepOf(code, secret, clock.now(), last) : undefined),
        'Der Code aus der Authenticator-App stimmt nicht, oder er wurde schon benutzt.',
      ),
    authenticator(operator, code) {
      const now = factorOf(operator);
      factor.change(operator.member.id, { step: codes.step(operator, code, now.secret, now.step) });
    },
    recovery(operator, code) {
      factorOf(operator);
      findWithinLimit(
        operator,
        () => factor.useCode(operator.member.id, code) || undefined,
        'Der Wiederherstellungscode stimmt nicht, oder er wurde schon benutzt.',
      );
    },
  };
  return codes;
}
