// The requests that change settings.
import { patch } from '../../shared/chat/chat-sounds.ts';
import { isRecord } from '../../shared/is-record.ts';
import { answer, type HandlersOf, Refusal, unchecked } from '../windows/handlers.ts';
import type { AppSettings } from './app-settings.ts';
import { applyConnectionSettings, applySwitches } from './connection-settings.ts';
import type { SaveSettings } from './save-settings.ts';
import type { Profiles } from './settings-profiles.ts';

export interface SettingsRequestParts {
  readonly config: AppSettings;
  readonly profiles: Profiles;
  readonly save: SaveSettings;
  push(): void;
  accountBusy(): boolean;
  cancelBrowserSignIn(): void;
  setLoginItem(): void;
  /** Name, server, key or exclusions changed: the chat begins anew. */
  reconnect(): void;
}

export function createSettingsRequests(
  parts: SettingsRequestParts,
): HandlersOf<'save-settings' | 'chat-settings' | 'set-preference'> {
  const { config, profiles, save, push } = parts;
  return {
    'save-settings': unchecked((value) =>
      answer(() => {
        const wanted = { ...config };
        const { serverChanged, connectionChanged } = applyConnectionSettings(wanted, value, parts.accountBusy());
        save.change(wanted);
        if (serverChanged) parts.cancelBrowserSignIn();
        parts.setLoginItem();
        if (connectionChanged) parts.reconnect();
        else push();
        return { ok: true };
      }),
    ),
    'chat-settings': {
      check: (value) => (isRecord(value) ? value : new Refusal({ ok: false, error: 'Ungültige Chat-Einstellungen.' })),
      run: (value) =>
        answer(() => {
          const wanted = { ...config };
          if (value.chatSounds !== undefined) wanted.chatSounds = patch(config.chatSounds, value.chatSounds);
          applySwitches(wanted, value);
          save.change(wanted);
          push();
          return { ok: true };
        }),
    },
    'set-preference': unchecked((value) =>
      answer(() => {
        const { rendererPrefs, rendererMigrated } = config;
        if (!profiles.write(value)) return { ok: false };
        try {
          save();
        } catch (error) {
          // The page stays as it was, and so must the others, the next start and the app's own texts.
          Object.assign(config, { rendererPrefs, rendererMigrated });
          throw error;
        }
        push();
        return { ok: true };
      }),
    ),
  };
}
