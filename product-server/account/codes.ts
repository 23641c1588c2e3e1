// Mailed codes: six digits, ten minutes, once. They live in memory alone: so few digits would be guessed at once
// by anyone who reads them in a file, however they are kept there.
import { randomBytes, randomInt, timingSafeEqual } from 'node:crypto';
import { CODE_EXPIRES } from '../../app/shared/account/account-limits.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { Refused } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';
import { hashOf } from '../hash.ts';
import { createRateLimit, LEFT_BY_STRANGERS, type OwnersRateLimit } from '../rate-limits.ts';

const RETRY_AFTER = 30;
const TRIES = 5;
const HOUR = 3_600_000;
/** Wrong codes from one network: whoever asks for thousands of accounts at once would soon guess one. */
const WRONG = 100;
const WITHIN = 900_000;

export interface CodeRequest<Purpose> {
  readonly requestId: string;
  readonly email: string;
  /** What the code is for; nothing for an address that gets none. */
  readonly purpose: Purpose | undefined;
}

export interface Codes<Purpose> {
  refuseTooOften(email: string, network: string): void;
  /** Earlier codes stay valid: a stranger may have asked for this one. */
  ask(
    to: { readonly email: string; readonly network: string },
    purpose: Purpose | undefined,
    digits?: number,
  ): { readonly code: string; readonly reply: Reply };
  /** Gives the same reply, with no code behind it. */
  pretend(): Reply;
  /** Finds a request within an hour, also when its code has ended. */
  find(requestId: string): CodeRequest<Purpose> | undefined;
  /** Gives what a right code was asked for; a wrong one is refused. */
  check(requestId: string, code: string, network: string): CodeRequest<Purpose>;
  use(requestId: string): void;
  /** Whose code this was, while it would still count if it hadn't been used: its answer may have been lost. */
  usedBy(requestId: string, code: string): string | undefined;
}
interface Reply {
  readonly requestId: string;
  readonly expiresIn: typeof CODE_EXPIRES;
  readonly retryAfter: number;
}

interface Entry<Purpose> extends CodeRequest<Purpose> {
  readonly hash: string;
  readonly at: number;
  purpose: Purpose | undefined;
  tries: number;
  used?: true;
}

export const wrongCode = (): Refused => new Refused('Dieser Code stimmt nicht oder gilt nicht mehr.', 403);

/** Each kind of code has its own; the limit counts all mails to an address. */
export function createCodes<Purpose>(clock: Clock, mails: OwnersRateLimit): Codes<Purpose> {
  const entries = createExpiringMap<Entry<Purpose>>(clock, HOUR);
  const repeatLimit = createRateLimit(clock, 1, RETRY_AFTER * 1000);
  const networkLimit = createRateLimit(clock, LEFT_BY_STRANGERS, HOUR);
  const wrongCodeLimit = createRateLimit(clock, WRONG, WITHIN);

  function refuseTooOften(email: string, network: string): void {
    if (
      mails.isReached(email, network) ||
      repeatLimit.isReached(`${email} ${network}`) ||
      networkLimit.isReached(network)
    ) {
      throw new Refused('Bitte warte etwas, bevor du einen neuen Code anforderst.', 429);
    }
  }
  const pretend = (): Reply => ({
    requestId: randomBytes(24).toString('hex'),
    expiresIn: CODE_EXPIRES,
    retryAfter: RETRY_AFTER,
  });
  const isFresh = ({ at }: Entry<Purpose>) => clock.steady() - at < CODE_EXPIRES * 1000;
  const isRight = ({ requestId, hash }: Entry<Purpose>, code: string) =>
    timingSafeEqual(Buffer.from(hash), Buffer.from(hashOf(requestId + code)));
  return {
    refuseTooOften,
    pretend,
    ask({ email, network }, purpose, digits = 6) {
      refuseTooOften(email, network);
      mails.count(email, network);
      repeatLimit.count(`${email} ${network}`);
      networkLimit.count(network);
      const reply = pretend();
      const { requestId } = reply;
      const code = Array.from({ length: digits }, () => randomInt(10)).join('');
      const hash = hashOf(requestId + code);
      entries.set(requestId, { requestId, email, purpose, hash, at: clock.steady(), tries: 0 });
      return { code, reply };
    },
    find: entries.get,
    check(requestId, code, network) {
      if (wrongCodeLimit.isReached(network))
        throw new Refused('Zu viele Versuche. Bitte warte eine Viertelstunde.', 429);
      const entry = entries.get(requestId);
      if (!entry || entry.tries >= TRIES || !isFresh(entry)) throw wrongCode();
      if (isRight(entry, code)) return entry;
      entry.tries++;
      wrongCodeLimit.count(network);
      throw wrongCode();
    },
    use(requestId) {
      const entry = entries.get(requestId);
      if (!entry) return;
      entry.tries = TRIES;
      entry.purpose = undefined;
      entry.used = true;
    },
    usedBy(requestId, code) {
      const entry = entries.get(requestId);
      return entry?.used && isFresh(entry) && isRight(entry, code) ? entry.email : undefined;
    },
  };
}
