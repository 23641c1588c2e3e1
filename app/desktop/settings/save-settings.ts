// Writing the settings after a change. Credentials never reach the file in the clear.
import type { Secrets } from '../../../platform/system/system.ts';
import { type Timers, timers } from '../../../platform/time/timers.ts';
import { UserError } from '../../shared/user-error.ts';
import { durableWorkspace } from '../../shared/workspace/session-pages.ts';
import type { AppSettings } from './app-settings.ts';
import { sealedCredentials } from './locked-credentials.ts';

/** Changes and saves what a request asks for. If it can't be saved, all stays as it was, and the caller learns why. */
export type ChangeSettings = (fields: Partial<AppSettings>) => void;

export interface SaveSettings {
  /** Saves at once, for a request: its caller learns of a failure. */
  (): void;
  /**
   * Saves once for all that changed in a turn, for windows, timers and the chat, where nobody waits. A failure is
   * reported, and the next save or a later one tries again.
   */
  quietly(): void;
  readonly change: ChangeSettings;
}

const RETRY = 60_000;

export interface SaveParts {
  readonly config: AppSettings;
  readonly secrets: Secrets;
  /** Seals the pairing token, which another program reads, too. */
  readonly pairing: Secrets;
  /** Marks what only serves this run. */
  markSession(): void;
  snapshot(): void;
  write(value: unknown): void;
  /** Notes in the files as they stand, which needs no more room, that somebody is signed out, and what hides them. */
  keepPrivate(isSignedOut: boolean): void;
  report(problem: UserError): void;
  /** The problem that was reported last is over. */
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
      ...sealedCredentials(config, secrets, parts.pairing),
      workspace: durableWorkspace(config.workspace),
    };
    try {
      parts.write(value);
    } catch (error) {
      // A sign-in that is only locked away comes back: nobody has signed out.
      parts.keepPrivate(!config.accountToken && !value.accountToken);
      throw asSaveError(error);
    }
    queued = false;
    cancelRetry();
    if (reported) parts.recovered(reported);
    reported = undefined;
  };
  const saveQueued = () => {
    // A request may have saved all changes meanwhile.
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
      // Without this, the change would look as if it had been kept, and be gone with the next start.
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
