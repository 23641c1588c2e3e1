// What the windows may see of the settings. Nothing secret is among it.
import type { AppState } from '../../shared/app-state.ts';
import { preferences } from '../../shared/chat/chat-sounds.ts';
import { sync } from '../../shared/workspace/dock-layout.ts';
import { isSignedIn } from './account-session.ts';
import type { AppSettings } from './app-settings.ts';

type SettingsState = Pick<
  AppState,
  | 'profileKey'
  | 'rendererPrefs'
  | 'migratePreferences'
  | 'workspace'
  | 'workspaceFavorites'
  | 'chatIdentity'
  | 'chatDisabled'
  | 'browserView'
  | 'config'
  | 'anonymous'
  | 'signInEnd'
  | 'account'
>;

export function settingsState(config: AppSettings, profileKey: string, hiddenPages: readonly string[]): SettingsState {
  sync(config.workspace);
  return {
    profileKey,
    rendererPrefs: config.rendererPrefs,
    migratePreferences: !config.rendererMigrated,
    workspace: config.workspace,
    workspaceFavorites: config.workspaceFavorites,
    chatIdentity: config.chatIdentity,
    chatDisabled: config.chatDisabled,
    browserView: config.browserView,
    anonymous: config.anonymous,
    signInEnd: config.signInEnd,
    account: isSignedIn(config) ? config.account : null,
    config: {
      followBrowser: config.followBrowser !== false,
      name: config.name,
      serverUrl: config.serverUrl,
      allowInsecure: config.allowInsecure,
      excluded: config.excluded,
      autoStart: config.autoStart,
      maximizeOnMessage: config.maximizeOnMessage,
      messageSound: config.messageSound,
      chatSounds: preferences(config.chatSounds),
      updateSound: config.updateSound,
      notificationSound: config.notificationSound,
      recoveryZipAuto: config.recoveryZipAuto === true,
      hiddenPages,
      hasServerToken: config.serverToken !== '',
    },
  };
}
