// What belongs to one pair of chat server and account: layout, pages, sounds and preferences.

import type { SignInEnd } from '../../shared/account/sign-in-end.ts';
import { STARTER_SITES_VERSION } from '../../shared/addresses/starter-sites.ts';
import { type ChatSoundPreferences, preferences } from '../../shared/chat/chat-sounds.ts';
import type { ConfirmedMessage } from '../../shared/support/confirmed-messages.ts';
import { defaultWorkspace, type WorkspaceRecord } from '../../shared/workspace/workspace.ts';

export interface PageRecord {
  url: string;
  title: string;
  visible?: boolean;
}

export interface FavouriteRecord {
  id: string;
  url: string;
  title: string;
}

export interface SettingsProfile {
  followBrowser: boolean;
  anonymous: boolean;
  chatIdentity: 'account' | 'guest';
  chatDisabled: boolean;
  paused: boolean;
  /** Nobody chose that pause: it ends with the next sign-in. */
  pausedByApp: boolean;
  /** How the last sign-in ended, until somebody signs in or goes on. */
  signInEnd: SignInEnd | '';
  browserView: { order: string[]; collapsed: Record<string, boolean> };
  hiddenPages: string[];
  excluded: string[];
  maximizeOnMessage: boolean;
  messageSound: boolean;
  chatSounds: ChatSoundPreferences;
  updateSound: boolean;
  notificationSound: string;
  rendererPrefs: Record<string, string>;
  /** False until the main page has taken over what it kept by itself in older versions. */
  rendererMigrated: boolean;
  starterSitesVersion: number;
  manualPages: PageRecord[];
  workspaceFavorites: FavouriteRecord[];
  tabRules: Record<string, false>;
  workspace: WorkspaceRecord;
  /** Messages of the operators, until they expire. */
  confirmedMessages: ConfirmedMessage[];
}

export const defaults = (): SettingsProfile => ({
  followBrowser: true,
  anonymous: false,
  chatIdentity: 'account',
  chatDisabled: false,
  paused: false,
  pausedByApp: false,
  signInEnd: '',
  browserView: { order: [], collapsed: {} },
  hiddenPages: [],
  excluded: [],
  maximizeOnMessage: true,
  messageSound: true,
  chatSounds: preferences(undefined),
  updateSound: true,
  notificationSound: 'klar',
  rendererPrefs: {},
  rendererMigrated: true,
  starterSitesVersion: STARTER_SITES_VERSION,
  manualPages: [],
  workspaceFavorites: [],
  tabRules: {},
  workspace: defaultWorkspace(),
  confirmedMessages: [],
});
