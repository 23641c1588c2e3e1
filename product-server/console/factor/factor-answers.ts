// What operators are answered about their second factor. Each answer with a `passkeyOperation` is one step of several:
// first a question that a device signs, then what is done with its answer.
import { boolean, exactOptional, maxLength, object, picklist, pipe, string, trim } from 'valibot';
import { type FACTOR_ACTIONS, type FactorActions, PASSKEY_LABEL } from '../../../app/shared/console/factor-actions.ts';
import { authenticatorUri, newSecret } from '../../account/authenticator.ts';
import { passkeyAnswer } from '../../account/passkey-questions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { createExpiringMap } from '../../expiring-map.ts';
import type { Area } from '../console-answers.ts';
import type { Acting } from '../operators.ts';
import { answerIn, createOwnAccess } from './own-access.ts';
import { newRecoveryCodes } from './second-factor.ts';

/** Of an authenticator that isn't confirmed yet. */
const WAITS = 600_000;

const code = exactOptional(pipe(string(), maxLength(40)));
const label = exactOptional(pipe(string(), trim(), maxLength(PASSKEY_LABEL)), '');
const confirmation = {
  code,
  challengeToken: exactOptional(string()),
  credential: exactOptional(passkeyAnswer.entries.credential),
};

const operationOf = (fields: unknown) => (fields as { readonly passkeyOperation?: string }).passkeyOperation;
const isQuestion = (fields: unknown) => String(operationOf(fields)).endsWith('-options');
const withoutStep = (operation: string) => operation.replace(/-(options|finish)$/, '');

interface Enrolment {
  readonly secret: string;
  readonly recoveryCodes: readonly string[];
  /** Kept for who never got the answer. */
  readonly isDone?: true;
}

export function factorArea(ground: Ground): Area<FactorActions, typeof FACTOR_ACTIONS> {
  const { clock, operators } = ground;
  const { factor, unlocked, tickets } = operators;
  const access = createOwnAccess(ground);
  const { passkeys, codes } = access;
  /** By the sign-in that began. */
  const begun = createExpiringMap<Enrolment>(clock, WAITS);

  function enable(who: Acting, typed: string | undefined, codesSaved = false): void {
    const { id } = who.member;
    const enrolment = begun.get(who.token);
    const now = factor.of(id);
    // After a lost answer it comes again.
    if (now && now.secret === enrolment?.secret) return;
    if (now || !enrolment) throw Refused.of('Die Einrichtung ist abgelaufen. Bitte beginne sie erneut.', 409);
    if (!codesSaved) {
      throw Refused.of('Bitte zuerst die Wiederherstellungscodes speichern und dies bestätigen.');
    }
    factor.setUp(id, enrolment.secret, codes.step(who, typed, enrolment.secret), enrolment.recoveryCodes);
    begun.set(who.token, { ...enrolment, isDone: true });
    unlocked.lockAll(id);
    unlocked.open(who);
  }

  /** One name stands for many things. */
  const tell = ({ member, log }: Acting, operation = 'code') => log({ kind: 'user', id: member.id }, { operation });
  const needSetUp = ({ member }: Acting) => {
    if (!factor.isSetUp(member.id)) throw Refused.of('Richte zuerst deine Authenticator-App ein.', 409);
  };

  return {
    answers: {
      'admin-control-access': { takes: object({}), run: (_, { token }) => ({ ticket: tickets.issue(token) }) },
      'admin-twofactor-status': { takes: object({}), run: (_, who) => ({ twoFactor: access.standing(who) }) },
      'admin-twofactor-begin': {
        takes: object({}),
        run(_, { member, token }) {
          if (factor.isSetUp(member.id)) throw Refused.of('Deine Authenticator-App ist schon eingerichtet.', 409);
          const before = begun.get(token);
          // Whoever loads the page anew may have scanned and saved it already.
          const enrolment =
            before && !before.isDone ? before : { secret: newSecret(), recoveryCodes: newRecoveryCodes() };
          begun.set(token, enrolment);
          // By another name than that of the account, or people would type the wrong code.
          const otpauth = authenticatorUri(enrolment.secret, `Control Room ${member.username}`);
          return { setup: { otpauth, ...enrolment } };
        },
      },
      'admin-twofactor-cancel': {
        takes: object({}),
        run(_, { token }) {
          begun.delete(token);
          return {};
        },
      },
      'admin-twofactor-enable': {
        isQuestion,
        takes: object({
          ...confirmation,
          label,
          codesSaved: exactOptional(boolean()),
          passkeyOperation: exactOptional(picklist(['enroll-authorize-options', 'enroll-options', 'enroll-finish'])),
        }),
        run(fields, who) {
          const { passkeyOperation: operation, label = '' } = fields;
          tell(who, operation);
          if (operation === undefined) {
            enable(who, fields.code, fields.codesSaved);
            return {};
          }
          needSetUp(who);
          if (operation === 'enroll-authorize-options') return passkeys.ask(who, 'enroll');
          if (operation === 'enroll-options') {
            access.confirm(who, 'enroll', fields);
            return passkeys.askForNew(who);
          }
          passkeys.add(who, label, answerIn(fields));
          return {};
        },
      },
      'admin-twofactor-verify': {
        isQuestion,
        takes: object({
          ...confirmation,
          recoveryCode: code,
          passkeyOperation: exactOptional(
            picklist([
              'verify-options',
              'verify-finish',
              'authenticator-on-options',
              'authenticator-on-finish',
              'authenticator-off-options',
              'authenticator-off-finish',
              'management-authenticator-on-options',
              'management-authenticator-on-finish',
              'management-authenticator-off-options',
              'management-authenticator-off-finish',
            ]),
          ),
        }),
        run(fields, who) {
          const operation = fields.passkeyOperation;
          tell(who, operation);
          needSetUp(who);
          if (operation && isQuestion(fields)) return passkeys.ask(who, withoutStep(operation));
          if (operation === undefined) access.unlock(who, fields);
          else if (operation === 'verify-finish') {
            access.byPasskey(who, 'verify', fields);
            unlocked.open(who);
          } else access.turn(who, withoutStep(operation), fields);
          return { twoFactor: access.standing(who) };
        },
      },
      'admin-twofactor-recovery': {
        isQuestion,
        takes: object({
          ...confirmation,
          label,
          credentialId: exactOptional(string(), ''),
          passkeyOperation: exactOptional(
            picklist(['recovery-options', 'recovery-finish', 'rename-options', 'rename', 'remove-options', 'remove']),
          ),
        }),
        run(fields, who) {
          const { passkeyOperation: operation, credentialId = '', label = '' } = fields;
          tell(who, operation);
          needSetUp(who);
          if (operation && isQuestion(fields)) {
            const what = withoutStep(operation);
            return passkeys.ask(who, what === 'recovery' ? what : `${what} ${credentialId}`);
          }
          if (operation === 'rename') {
            access.confirm(who, `rename ${credentialId}`, fields);
            passkeys.rename(who.member.id, credentialId, label);
            return {};
          }
          if (operation === 'remove') {
            access.removePasskey(who, credentialId, fields);
            return {};
          }
          return { recoveryCodes: access.renewCodes(who, fields, operation === 'recovery-finish') };
        },
      },
      'admin-twofactor-lock': {
        takes: object({}),
        run(_, { token }) {
          unlocked.lock(token);
          return {};
        },
      },
      'admin-twofactor-disable': {
        takes: object({ code, recoveryCode: code, confirmed: boolean() }),
        run(fields, who) {
          needSetUp(who);
          access.disable(who, fields);
          return {};
        },
      },
    },
  };
}
