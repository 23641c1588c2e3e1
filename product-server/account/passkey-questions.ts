// What devices are asked to sign. Each question counts once, for the one who was asked, and not for long.
import { randomBytes } from 'node:crypto';
import { exactOptional, nullable, object, string } from 'valibot';
import { HAND_OFF_EXPIRES } from '../../app/shared/account/account-limits.ts';
import type { PasskeyQuestion } from '../../app/shared/account/passkey-actions.ts';
import type { Clock } from '../../platform/time/clock.ts';
import { createExpiringMap } from '../expiring-map.ts';
import { wrongPasskey } from './passkey-proofs.ts';

export const passkeyAnswer = object({
  challengeToken: string(),
  credential: object({
    id: string(),
    type: string(),
    response: object({
      clientDataJSON: string(),
      attestationObject: exactOptional(string()),
      authenticatorData: exactOptional(string()),
      signature: exactOptional(string()),
      userHandle: exactOptional(nullable(string())),
    }),
  }),
});

export const namedPasskey = (id: unknown): object => ({ type: 'public-key', id });

export interface PasskeyQuestions {
  ask(whom: string, options: object): PasskeyQuestion;
  /** Gives the challenge that has to be signed. */
  answered(challengeToken: string, whom: string): string;
}

export function createPasskeyQuestions(clock: Clock): PasskeyQuestions {
  const lifetime = HAND_OFF_EXPIRES * 1000;
  const questions = createExpiringMap<{ readonly challenge: string; readonly whom: string }>(clock, lifetime);
  return {
    ask(whom, options) {
      const [challenge, challengeToken] = [randomBytes(32).toString('base64url'), randomBytes(32).toString('hex')];
      questions.set(challengeToken, { challenge, whom });
      return { challengeToken, publicKey: { challenge, timeout: lifetime, ...options } };
    },
    answered(challengeToken, whom) {
      const question = questions.get(challengeToken);
      questions.delete(challengeToken);
      if (question?.whom !== whom) throw wrongPasskey();
      return question.challenge;
    },
  };
}
