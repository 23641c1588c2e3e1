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
  standing(who: Operator): TwoFactorStatus;
  unlock(who: Operator, given: FactorActions['admin-twofactor-verify']['in']): void;
  /** By the answer of a passkey that was asked for this. */
  byPasskey(who: Operator, purpose: string, given: Confirmation): void;
  /** New recovery codes: each unlocks, so they take what unlocks. */
  renewCodes(who: Operator, given: Confirmation, isPasskey: boolean): string[];
  /** A change of passkeys. */
  confirm(who: Operator, purpose: string, given: Confirmation): void;
  removePasskey(who: Operator, credentialId: string, given: Confirmation): void;
  /** What the authenticator is needed for, such as `management-authenticator-off`. */
  turn(who: Operator, what: string, given: Confirmation): void;
  disable(who: Operator, given: FactorActions['admin-twofactor-disable']['in']): void;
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
    standing(who) {
      const { id } = who.member;
      const [own, mandatory] = [passkeys.of(id), operators.mustHaveFactor(who.member)];
      const { unlocks = true, manages = true } = factor.of(id) ?? {};
      const { until = 0, recovered = false } = (unlocked.isOpen(who) && unlocked.of(who.token)) || {};
      return {
        enabled: factor.isSetUp(id),
        authenticatorEnabled: unlocks,
        required: operators.isLocked(who),
        recoveryRemaining: factor.codesLeft(id),
        verifiedUntil: seconds(until),
        // Anyone who needed a recovery code has lost their device, and must be able to begin anew.
        canDisable: !mandatory || recovered,
        passkeyOnly: !unlocks && !recovered,
        passkeysAvailable: true,
        passkeys: own,
        passkeyManagementRequiresAuthenticator: manages || recovered,
        canConfigurePasskeyManagement: own.length > 0,
        canEnableAuthenticator: !unlocks,
        canDisableAuthenticator: unlocks && own.length > 0,
        mandatory,
      };
    },
    unlock(who, { code, recoveryCode }) {
      if (recoveryCode !== undefined) codes.recovery(who, recoveryCode);
      else if (access.standing(who).authenticatorEnabled) codes.authenticator(who, code);
      else throw Refused.of('Der Authenticator ist für die Anmeldung ausgeschaltet. Nutze deinen Passkey.', 400);
      unlocked.open(who, recoveryCode !== undefined);
    },
    byPasskey: (who, purpose, given) => passkeys.confirm(who, purpose, answerIn(given)),
    renewCodes(who, given, isPasskey) {
      if (isPasskey) access.byPasskey(who, 'recovery', given);
      else if (access.standing(who).passkeyOnly) throw Refused.of('Bestätige das mit deinem Passkey.');
      else codes.authenticator(who, given.code);
      const recoveryCodes = newRecoveryCodes();
      factor.renewCodes(who.member.id, recoveryCodes);
      return recoveryCodes;
    },
    confirm(who, purpose, given) {
      const { passkeyManagementRequiresAuthenticator, passkeys: own } = access.standing(who);
      const byCode = passkeyManagementRequiresAuthenticator || own.length === 0;
      if (byCode) codes.authenticator(who, given.code);
      else access.byPasskey(who, purpose, given);
    },
    removePasskey(who, credentialId, given) {
      const { passkeys: own, passkeyManagementRequiresAuthenticator, authenticatorEnabled } = access.standing(who);
      if (own.length === 1 && !(authenticatorEnabled && passkeyManagementRequiresAuthenticator)) {
        throw Refused.of('Füge einen weiteren Passkey hinzu, bevor du diesen entfernst.', 409);
      }
      access.confirm(who, `remove ${credentialId}`, given);
      passkeys.remove(who.member.id, credentialId);
      unlocked.lockAll(who.member.id);
    },
    turn(who, what, given) {
      const [isOn, isManagement] = [what.endsWith('-on'), what.startsWith('management-')];
      access.byPasskey(who, what, given);
      if (isManagement && !isOn) codes.authenticator(who, given.code);
      factor.change(who.member.id, isManagement ? { manages: isOn } : { unlocks: isOn });
    },
    disable(who, { code, recoveryCode, confirmed }) {
      const { canDisable, passkeyOnly } = access.standing(who);
      if (!confirmed) throw Refused.of('Bitte die Deaktivierung ausdrücklich bestätigen.');
      if (!canDisable || passkeyOnly) throw Refused.of('Für dein Konto ist dieser Schutz vorgeschrieben.', 409);
      if (recoveryCode !== undefined) codes.recovery(who, recoveryCode);
      else codes.authenticator(who, code);
      factor.remove(who.member.id);
      unlocked.lockAll(who.member.id);
    },
  };
  return access;
}
