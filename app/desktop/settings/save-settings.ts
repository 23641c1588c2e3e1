// Writing the settings after a change. Credentials never reach the file in the clear.
import type { Secrets } from '../../../platform/system/system.ts';
import { durableWorkspace } from '../workspace/session-pages.ts';
import type { AppSettings } from './app-settings.ts';
import { sealValue } from './encrypted-value.ts';

export interface SaveSettings {
  /** For a request: its caller learns of the failure. */
  (): void;
  /** For windows, timers and the chat, where nobody waits: a failure is reported, and the next save tries again. */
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
  report(error: unknown): void;
}): SaveSettings {
  const { config, secrets } = parts;
  const save = () => {
    parts.markSession();
    parts.snapshot();
    parts.write({
      ...config,
      workspace: durableWorkspace(config.workspace),
      guestKey: sealValue(secrets, config.guestKey),
      serverToken: sealValue(secrets, config.serverToken),
      accountToken: sealValue(secrets, config.accountToken),
      pairingToken: sealValue(parts.pairing, config.pairingToken),
    });
  };
  const quietly = () => {
    try {
      save();
    } catch (error) {
      parts.report(error);
    }
  };
  return Object.assign(save, { quietly });
}
