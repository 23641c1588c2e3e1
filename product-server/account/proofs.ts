// Anyone who claims to be somebody has to prove it: here passwords and authenticator codes are looked at, and guessing
// ends.

import { randomBytes } from 'node:crypto';
import type { AuthenticatorChallenge, SignedIn } from '../../app/shared/account/account-actions.ts';
import { CHALLENGE_EXPIRES } from '../../app/shared/account/account-limits.ts';
import type { Text } from '../../app/shared/texts/sources.ts';
import { type Ground, type Member, Refused } from '../endpoint.ts';
import { createExpiringMap } from '../expiring-map.ts';
import { hashOf } from '../hash.ts';
import { createOwnersRateLimit, createRateLimit } from '../rate-limits.ts';
import type { Account } from './accounts.ts';
import { stepOf } from './authenticator.ts';
import { isPassword } from './passwords.ts';

/** Apps know by these words that a saved login doesn't fit any more. */
export const WRONG_LOGIN = 'E-Mail-Adresse oder Passwort stimmt nicht.' satisfies Text;
const WRONG = 10;
const WRONG_FROM_ALL = 300;
/** Wrong passwords at any accounts from one network: a single guess at each of thousands would find somebody's. */
const WRONG_AT_ANY = 300;
const WITHIN = 900_000;
/** The most codes that are tried for one challenge. */
const TRIES = 5;

export interface Proofs {
  /**
   * Gives the account that both belong to, or refuses. Wrong passwords count for what was typed: if a public name
   * counted for its address, strangers could find out by the refusals which address is whose.
   */
  signIn(email: string, password: string, network: string, typed?: string): Promise<Account>;
  /** Somebody who is signed in shows again that it is them, by one of these passwords. */
  own(member: Member, ...passwords: readonly string[]): Promise<Account>;
  authenticator(account: Account, code: string): void;
  /** Lets in anyone who has shown a password or a mailed code, or asks for the code of their authenticator app. */
  enter(account: Account): SignedIn | AuthenticatorChallenge;
  answer(challenge: string, code: string): SignedIn;
  giveUp(challenge: string): void;
  /** Gives the account, unless its password or address has changed since. */
  still(account: Account): Account | undefined;
  /** Forgets wrong guesses once there is a new password: they say nothing about that. */
  forgive(account: Account, network: string): void;
}

export function createProofs({ accounts, clock }: Pick<Ground, 'accounts' | 'clock'>): Proofs {
  const wrongPasswords = createOwnersRateLimit(clock, { fromOne: WRONG, fromAll: WRONG_FROM_ALL }, WITHIN);
  const wrongAtAny = createRateLimit(clock, WRONG_AT_ANY, WITHIN);
  const wrongCodes = createRateLimit(clock, WRONG, WITHIN);
  const inTurn = createTurns();
  const challenges = createExpiringMap<{ readonly account: Account; tries: number }>(clock, CHALLENGE_EXPIRES * 1000);

  /** A proof holds only as long as the password and the address that it was given for. */
  const still = ({ id, password, email }: Account): Account | undefined => {
    const now = accounts.find(id);
    return now?.password === password && now.email === email ? now : undefined;
  };

  /**
   * Checks come one after another for each `key` and `place`, by which wrong passwords are counted: anyone who sends many
   * at once has no more tries. For people who sign in, these are what they typed and their network; for those who have,
   * the account alone, so no stranger's guesses lock its owner's settings.
   */
  const check = (key: string, place: string, email: string, passwords: readonly string[], refusal: Text) =>
    inTurn(`${key} ${place}`, async (): Promise<Account> => {
      if (wrongPasswords.isReached(key, place) || wrongAtAny.isReached(place)) {
        const message = 'Zu viele Versuche. Bitte warte eine Viertelstunde oder melde dich mit einem E-Mail-Code an.';
        throw new Refused(message, 429);
      }
      const account = accounts.byEmail(email);
      let right = false;
      for (const password of passwords) right ||= await isPassword(password, account?.password, place);
      const now = account && still(account);
      if (right && now) return now;
      wrongPasswords.count(key, place);
      wrongAtAny.count(place);
      throw new Refused(refusal, 403);
    });

  const proofs: Proofs = {
    signIn: (email, password, network, typed = email) => check(typed, network, email, [password], WRONG_LOGIN),
    own: ({ id, email = '' }, ...passwords) => check(id, id, email, passwords, 'Das aktuelle Passwort stimmt nicht.'),
    authenticator({ id, authenticator, authenticatorStep }, code) {
      if (wrongCodes.isReached(id)) throw new Refused('Zu viele Versuche. Bitte warte eine Viertelstunde.', 429);
      const step = authenticator ? stepOf(code, authenticator, clock.now(), authenticatorStep) : undefined;
      if (step === undefined) {
        wrongCodes.count(id);
        throw new Refused('Der Code aus der Authenticator-App stimmt nicht.', 403);
      }
      accounts.change(id, { authenticatorStep: step });
    },
    enter(account) {
      if (!account.authenticator) return accounts.signIn(account.id);
      const challenge = randomBytes(32).toString('hex');
      challenges.set(hashOf(challenge), { account, tries: 0 });
      return { needsAuthenticator: true, authenticatorChallenge: challenge, expiresIn: CHALLENGE_EXPIRES };
    },
    answer(challenge, code) {
      const asked = challenges.get(hashOf(challenge));
      const account = asked && still(asked.account);
      if (!account) throw new Refused('Bitte beginne die Anmeldung noch einmal.', 403);
      if (++asked.tries >= TRIES) proofs.giveUp(challenge);
      proofs.authenticator(account, code);
      proofs.giveUp(challenge);
      return accounts.signIn(account.id);
    },
    giveUp: (challenge) => challenges.delete(hashOf(challenge)),
    still,
    forgive({ id, email, username }, network) {
      wrongPasswords.forget(id, id);
      wrongPasswords.forget(email, network);
      wrongPasswords.forget(username.toLowerCase(), network);
    },
  };
  return proofs;
}

function createTurns(): <T>(key: string, run: () => Promise<T>) => Promise<T> {
  const last = new Map<string, Promise<unknown>>();
  return (key, run) => {
    const mine = (last.get(key) ?? Promise.resolve()).then(run, run);
    const tidy = () => {
      if (last.get(key) === mine) last.delete(key);
    };
    last.set(key, mine);
    mine.then(tidy, tidy);
    return mine;
  };
}
