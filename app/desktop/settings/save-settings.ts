// Writing the settings after a change. Credentials never reach the file in the clear.
import type { Secrets } from '../../../platform/system/system.ts';
import { UserError } from '../../shared/user-error.ts';
import { durableWorkspace } from '../../shared/workspace/session-pages.ts';
import type { AppSettings } from './app-settings.ts';
import { sealValue } from './encrypted-value.ts';
import { sealedCredentials } from './sealed-away.ts';

export interface SaveSettings {
  /** For a request: its caller learns of the failure. */
  (): void;
  /**
   * For windows, timers and the chat, where nobody waits: once for all that changed in a turn. A failure is reported,
   * and the next save tries again.
   */
  quietly(): void;
}

export function createSave(parts: {
  readonly config: AppSettings;
  readonly secrets: Secrets;
  /** For the token that another program reads too. */
  readonly pairing: Secrets;
  /** Marks what only serves this run. */
  markSession(): void;
  snapshot(): void;
  write(value: unknown): void;
  report(problem: UserError): void;
  /** What was reported last is over. */
  recovered(problem: UserError): void;
}): SaveSettings {
  const { config, secrets } = parts;
  let reported: UserError | undefined;
  let queued = false;
  const save = () => {
    parts.markSession();
    parts.snapshot();
    const { sealedAway: _, ...settings } = config;
    const value = {
      ...settings,
      ...sealedCredentials(config, secrets),
      workspace: durableWorkspace(config.workspace),
      pairingToken: sealValue(parts.pairing, config.pairingToken),
    };
    try {
      parts.write(value);
    } catch (error) {
      throw explained(error);
    }
    queued = false;
    if (reported) parts.recovered(reported);
    reported = undefined;
  };
  const saveQueued = () => {
    // A request may have saved it all meanwhile.
    if (!queued) return;
    queued = false;
    try {
      save();
    } catch (error) {
      reported = explained(error);
      parts.report(reported);
    }
  };
  const quietly = () => {
    if (!queued) queueMicrotask(saveQueued);
    queued = true;
  };
  return Object.assign(save, { quietly });
}

/** The system's own words, in English and about files, help nobody who only changed a setting. */
const explained = (error: unknown): UserError =>
  error instanceof UserError
    ? error
    : new UserError(
        'Die Einstellungen konnten nicht gespeichert werden. Bitte prüfen, ob auf dem Laufwerk noch Platz ist.',
        { cause: error },
      );
