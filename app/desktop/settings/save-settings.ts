// Writing the settings after a change. Credentials never reach the file in the clear.
import type { Secrets } from '../../../platform/system/system.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import { UserError } from '../../shared/user-error.ts';
import { durableWorkspace } from '../../shared/workspace/session-pages.ts';
import type { AppSettings } from './app-settings.ts';
import { sealValue } from './encrypted-value.ts';
import { sealedCredentials } from './locked-credentials.ts';

/** For what a request changes: where it can't be saved, all stays as it was, and its caller learns why. */
export type ChangeSettings = (fields: Partial<AppSettings>) => void;

export interface SaveSettings {
  /** For a request: its caller learns of the failure. */
  (): void;
  /**
   * For windows, timers and the chat, where nobody waits: once for all that changed in a turn. A failure is reported,
   * and tried again: by the next save, or after a while.
   */
  quietly(): void;
  readonly change: ChangeSettings;
}

const RETRY = 60_000;

export interface SaveParts {
  readonly config: AppSettings;
  readonly secrets: Secrets;
  /** For the token that another program reads too. */
  readonly pairing: Secrets;
  /** Marks what only serves this run. */
  markSession(): void;
  snapshot(): void;
  write(value: unknown): void;
  /** In what was written before, without any more room: who is out, and what hides them. */
  keepPrivate(isSignedOut: boolean): void;
  report(problem: UserError): void;
  /** What was reported last is over. */
  recovered(problem: UserError): void;
}

export function createSave(parts: SaveParts, clock: Timers = timers): SaveSettings {
  const { config, secrets } = parts;
  let reported: UserError | undefined;
  let queued = false;
  let cancelRetry = () => {};
  const save = () => {
    parts.markSession();
    parts.snapshot();
    const { lockedCredentials: _, ...settings } = config;
    const value = {
      ...settings,
      ...sealedCredentials(config, secrets),
      workspace: durableWorkspace(config.workspace),
      pairingToken: sealValue(parts.pairing, config.pairingToken),
    };
    try {
      parts.write(value);
    } catch (error) {
      // A sign-in that is locked away is still to come back.
      parts.keepPrivate(!config.accountToken && !value.accountToken);
      throw asSaveError(error);
    }
    queued = false;
    cancelRetry();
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
      reported = asSaveError(error);
      parts.report(reported);
      cancelRetry();
      cancelRetry = clock.after(RETRY, quietly);
    }
  };
  const quietly = () => {
    if (!queued) queueMicrotask(saveQueued);
    queued = true;
  };
  const change: ChangeSettings = (fields) => {
    const before = { ...config };
    Object.assign(config, fields);
    try {
      save();
    } catch (error) {
      // In force until the next start only, it would look as if it had been kept.
      Object.assign(config, before);
      throw error;
    }
  };
  return Object.assign(save, { quietly, change });
}

/** The system's own words, in English and about files, help nobody who only changed a setting. */
const asSaveError = (error: unknown): UserError =>
  error instanceof UserError
    ? error
    : new UserError(
        'Die Einstellungen konnten nicht gespeichert werden. Bitte prüfen, ob auf dem Laufwerk noch Platz ist.',
        { cause: error },
      );
