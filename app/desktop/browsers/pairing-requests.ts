// The token that couples browsers with this app, as the pairing dialogue shows it.
import type { ShellWindow } from '../../../platform/shell/shell.ts';
import type { WindowKey } from '../../shared/app-state.ts';
import { displayPairing } from '../../shared/browsers/pairing.ts';
import type { Pairing } from '../../shared/requests.ts';
import { type AppSettings, newPairing } from '../settings/app-settings.ts';
import { withoutPairing } from '../settings/locked-credentials.ts';
import { type HandlersOf, nothing } from '../windows/handlers.ts';

export function createPairingRequests(parts: {
  readonly config: AppSettings;
  connection(): Omit<Pairing, 'code'>;
  windowOf(key: WindowKey): ShellWindow | undefined;
  /** Ends all connections that were made with the old token. */
  revoke(): void;
  save(): void;
}): HandlersOf<'pairing-code' | 'copy-pairing-token' | 'replace-pairing-token'> {
  const { config } = parts;
  return {
    'pairing-code': {
      check: nothing,
      run: () => ({ code: displayPairing(config.pairingToken), ...parts.connection() }),
    },
    'copy-pairing-token': {
      check: nothing,
      async run(_, from) {
        await parts.windowOf(from)?.copy(config.pairingToken);
        return true as const;
      },
    },
    'replace-pairing-token': {
      check: nothing,
      run() {
        const { pairingToken: old, lockedCredentials } = config;
        config.pairingToken = newPairing();
        config.lockedCredentials = withoutPairing(lockedCredentials);
        try {
          parts.save();
        } catch (error) {
          // Browsers fetch the token from the file: an unsaved one would lock them out.
          Object.assign(config, { pairingToken: old, lockedCredentials });
          throw error;
        }
        parts.revoke();
        return displayPairing(config.pairingToken);
      },
    },
  };
}
