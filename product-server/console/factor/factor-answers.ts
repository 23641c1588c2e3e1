// What operators are answered about their second factor. Each answer with a `passkeyOperation` is one step of several:
// first a question that a device signs, then what is done with its answer.
import { boolean, exactOptional, maxLength, object, picklist, pipe, string, trim } from 'valibot';
import { type FACTOR_ACTIONS, type FactorActions, PASSKEY_LABEL } from '../../../app/shared/console/factor-actions.ts';
import { authenticatorUri, newSecret } from '../../account/authenticator.ts';
import { passkeyAnswer } from '../../account/passkey-questions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { createExpiringMap } from '../../expiring-map.ts';
import type { Area } from '../console-answers.ts';
import type { ActingOperator } from '../operators.ts';
import { answerIn, createOwnAccess } from './own-access.ts';
import { newRecoveryCodes } from './second-factor.ts';

/** In milliseconds: how long an authenticator waits to be confirmed. */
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
  /** A finished enrolment is kept in case the answer was lost. */
  readonly isDone?: true;
}

export function factorArea(ground: Ground): Area<FactorActions, typeof FACTOR_ACTIONS> {
  const { clock, operators } = ground;
  const { factor, unlocked, tickets } = operators;
  const access = createOwnAccess(ground);
  const { passkeys, codes } = access;
  /** The enrolments by the sign-in that began them. */
  const enrolments = createExpiringMap<Enrolment>(clock, WAITS);

  function enable(operator: ActingOperator, typed: string | undefined, codesSaved = false): void {
    const { id } = operator.member;
    const enrolment = enrolments.get(operator.token);
    const now = factor.of(id);
    // After a lost answer, the same code comes again.
    if (now && now.secret === enrolment?.secret) return;
    if (now || !enrolment) throw Refused.of('Die Einrichtung ist abgelaufen. Bitte beginne sie erneut.', 409);
    if (!codesSaved) {
      throw Refused.of('Bitte zuerst die Wiederherstellungscodes speichern und dies bestätigen.');
    }
    factor.setUp(id, enrolment.secret, codes.step(operator, typed, enrolment.secret), enrolment.recoveryCodes);
    enrolments.set(operator.token, { ...enrolment, isDone: true });
    unlocked.lockAll(id);
    unlocked.open(operator);
  }

  /** The fields of one action stand for many operations: the log tells which one it was. */
  const logOperation = ({ member, log }: ActingOperator, operation = 'code') =>
    log({ kind: 'user', id: member.id }, { operation });
  const needSetUp = ({ member }: ActingOperator) => {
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
          const before = enrolments.get(token);
          // Anyone who loads the page anew may have scanned and saved the secret already.
          const enrolment =
            before && !before.isDone ? before : { secret: newSecret(), recoveryCodes: newRecoveryCodes() };
          enrolments.set(token, enrolment);
          // The app shows another name than for the account's own code, or people would type the wrong one.
          const otpauth = authenticatorUri(enrolment.secret, `Control Room ${member.username}`);
          return { setup: { otpauth, ...enrolment } };
        },
      },
      'admin-twofactor-cancel': {
        takes: object({}),
        run(_, { token }) {
          enrolments.delete(token);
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
        run(fields, operator) {
          const { passkeyOperation: operation, label = '' } = fields;
          logOperation(operator, operation);
          if (operation === undefined) {
            enable(operator, fields.code, fields.codesSaved);
            return {};
          }
          needSetUp(operator);
          if (operation === 'enroll-authorize-options') return passkeys.ask(operator, 'enroll');
          if (operation === 'enroll-options') {
            access.confirm(operator, 'enroll', fields);
            return passkeys.askForNew(operator);
          }
          passkeys.add(operator, label, answerIn(fields));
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
        run(fields, operator) {
          const operation = fields.passkeyOperation;
          logOperation(operator, operation);
          needSetUp(operator);
          if (operation && isQuestion(fields)) return passkeys.ask(operator, withoutStep(operation));
          if (operation === undefined) access.unlock(operator, fields);
          else if (operation === 'verify-finish') {
            access.byPasskey(operator, 'verify', fields);
            unlocked.open(operator);
          } else access.turn(operator, withoutStep(operation), fields);
          return { twoFactor: access.standing(operator) };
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
        run(fields, operator) {
          const { passkeyOperation: operation, credentialId = '', label = '' } = fields;
          logOperation(operator, operation);
          needSetUp(operator);
          if (operation && isQuestion(fields)) {
            const what = withoutStep(operation);
            return passkeys.ask(operator, what === 'recovery' ? what : `${what} ${credentialId}`);
          }
          if (operation === 'rename') {
            access.confirm(operator, `rename ${credentialId}`, fields);
            passkeys.rename(operator.member.id, credentialId, label);
            return {};
          }
          if (operation === 'remove') {
            access.removePasskey(operator, credentialId, fields);
            return {};
          }
          return { recoveryCodes: access.renewCodes(operator, fields, operation === 'recovery-finish') };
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
