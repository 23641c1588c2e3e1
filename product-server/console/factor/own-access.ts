// How operators protect their own access: what holds for them, and how each change is confirmed.
import type { PasskeyAnswer } from '../../../app/shared/account/passkey-actions.ts';
import type { Confirmation, FactorActions, TwoFactorStatus } from '../../../app/shared/console/factor-actions.ts';
import { type Ground, Refused } from '../../endpoint.ts';
import { seconds } from '../../seconds.ts';
import type { Operator } from '../operators.ts';
import { type ConsolePasskeys, openConsolePasskeys } from './console-passkeys.ts';
import { createFactorCodes, type FactorCodes } from './factor-codes.ts';
import { newRecoveryCodes } from './second-factor.ts';

export interface OwnAccess {
  readonly passkeys: ConsolePasskeys;
  readonly codes: FactorCodes;
  standing(operator: Operator): TwoFactorStatus;
  unlock(operator: Operator, fields: FactorActions['admin-twofactor-verify']['in']): void;
  /** Takes the answer of a passkey that was asked for this purpose. */
  byPasskey(operator: Operator, purpose: string, confirmation: Confirmation): void;
  /** Gives new recovery codes. Each of them unlocks the console, so this takes what unlocks it. */
  renewCodes(operator: Operator, confirmation: Confirmation, isPasskey: boolean): string[];
  /** Confirms a change of passkeys. */
  confirm(operator: Operator, purpose: string, confirmation: Confirmation): void;
  removePasskey(operator: Operator, credentialId: string, confirmation: Confirmation): void;
  /** Switches what the authenticator is needed for, such as `management-authenticator-off`. */
  turn(operator: Operator, what: string, confirmation: Confirmation): void;
  disable(operator: Operator, fields: FactorActions['admin-twofactor-disable']['in']): void;
}

export function answerIn({ challengeToken, credential }: Confirmation): PasskeyAnswer {
  if (challengeToken === undefined || !credential) throw new Refused('Ungültige Anfrage.');
  return { challengeToken, credential };
}

export function createOwnAccess(ground: Ground): OwnAccess {
  const { operators } = ground;
  const { factor, unlocked } = operators;
  const passkeys = openConsolePasskeys(ground);
  const codes = createFactorCodes(ground);

  const access: OwnAccess = {
    passkeys,
    codes,
    standing(operator) {
      const { id } = operator.member;
      const [ownPasskeys, mandatory] = [passkeys.of(id), operators.mustHaveFactor(operator.member)];
      const { unlocks = true, manages = true } = factor.of(id) ?? {};
      const { until = 0, recovered = false } = (unlocked.isOpen(operator) && unlocked.of(operator.token)) || {};
      return {
        enabled: factor.isSetUp(id),
        authenticatorEnabled: unlocks,
        required: operators.isLocked(operator),
        recoveryRemaining: factor.codesLeft(id),
        verifiedUntil: seconds(until),
        // Anyone who needed a recovery code has lost their device, and must be able to begin anew.
        canDisable: !mandatory || recovered,
        passkeyOnly: !unlocks && !recovered,
        passkeysAvailable: true,
        passkeys: ownPasskeys,
        passkeyManagementRequiresAuthenticator: manages || recovered,
        canConfigurePasskeyManagement: ownPasskeys.length > 0,
        canEnableAuthenticator: !unlocks,
        canDisableAuthenticator: unlocks && ownPasskeys.length > 0,
        mandatory,
      };
    },
    unlock(operator, { code, recoveryCode }) {
      if (recoveryCode !== undefined) codes.recovery(operator, recoveryCode);
      else if (access.standing(operator).authenticatorEnabled) codes.authenticator(operator, code);
      else throw Refused.of('Der Authenticator ist für die Anmeldung ausgeschaltet. Nutze deinen Passkey.', 400);
      unlocked.open(operator, recoveryCode !== undefined);
    },
    byPasskey: (operator, purpose, confirmation) => passkeys.confirm(operator, purpose, answerIn(confirmation)),
    renewCodes(operator, confirmation, isPasskey) {
      if (isPasskey) access.byPasskey(operator, 'recovery', confirmation);
      else if (access.standing(operator).passkeyOnly) throw Refused.of('Bestätige das mit deinem Passkey.');
      else codes.authenticator(operator, confirmation.code);
      const recoveryCodes = newRecoveryCodes();
      factor.renewCodes(operator.member.id, recoveryCodes);
      return recoveryCodes;
    },
    confirm(operator, purpose, confirmation) {
      const { passkeyManagementRequiresAuthenticator, passkeys: own } = access.standing(operator);
      const byCode = passkeyManagementRequiresAuthenticator || own.length === 0;
      if (byCode) codes.authenticator(operator, confirmation.code);
      else access.byPasskey(operator, purpose, confirmation);
    },
    removePasskey(operator, credentialId, confirmation) {
      const { passkeys: own, passkeyManagementRequiresAuthenticator, authenticatorEnabled } = access.standing(operator);
      if (own.length === 1 && !(authenticatorEnabled && passkeyManagementRequiresAuthenticator)) {
        throw Refused.of('Füge einen weiteren Passkey hinzu, bevor du diesen entfernst.', 409);
      }
      access.confirm(operator, `remove ${credentialId}`, confirmation);
      passkeys.remove(operator.member.id, credentialId);
      unlocked.lockAll(operator.member.id);
    },
    turn(operator, what, confirmation) {
      const [isOn, isManagement] = [what.endsWith('-on'), what.startsWith('management-')];
      access.byPasskey(operator, what, confirmation);
      if (isManagement && !isOn) codes.authenticator(operator, confirmation.code);
      factor.change(operator.member.id, isManagement ? { manages: isOn } : { unlocks: isOn });
    },
    disable(operator, { code, recoveryCode, confirmed }) {
      const { canDisable, passkeyOnly } = access.standing(operator);
      if (!confirmed) throw Refused.of('Bitte die Deaktivierung ausdrücklich bestätigen.');
      if (!canDisable || passkeyOnly) throw Refused.of('Für dein Konto ist dieser Schutz vorgeschrieben.', 409);
      if (recoveryCode !== undefined) codes.recovery(operator, recoveryCode);
      else codes.authenticator(operator, code);
      factor.remove(operator.member.id);
      unlocked.lockAll(operator.member.id);
    },
  };
  return access;
}
