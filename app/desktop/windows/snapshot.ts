// The one snapshot of everything that a window shows: most of it is the same for all of them.
import type { AppState, WindowKey } from '../../shared/app-state.ts';

/** All fields, in the order in which a snapshot has them. */
const FIELDS: Readonly<Record<keyof AppState, true>> = {
  firstPost: true,
  layerWish: true,
  browserView: true,
  browserFollowTarget: true,
  surface: true,
  profileKey: true,
  rendererPrefs: true,
  migratePreferences: true,
  workspace: true,
  workspaceFavorites: true,
  chatIdentity: true,
  chatDisabled: true,
  embeddedLayer: true,
  version: true,
  displayVersion: true,
  config: true,
  capabilities: true,
  plugins: true,
  pluginVersionCatalog: true,
  expectedPluginVersion: true,
  pluginConnected: true,
  pluginConnections: true,
  bridgeReady: true,
  bridgeError: true,
  update: true,
  browserSetupPending: true,
  unreadTotal: true,
  layers: true,
  layerWindows: true,
  anonymous: true,
  confirmedMessages: true,
  chatTabs: true,
  globalChat: true,
  sending: true,
  dashboardRevision: true,
  dashboardVisible: true,
  mainView: true,
  connected: true,
  connectionText: true,
  needsSignIn: true,
  paused: true,
  selfId: true,
  selected: true,
  selectedPage: true,
  error: true,
  account: true,
  accountSessionExpired: true,
  signInEnd: true,
  local: true,
  browsers: true,
  rooms: true,
  messages: true,
};
const ORDER = Object.keys(FIELDS) as (keyof AppState)[];

export type BuildState = (key: WindowKey) => AppState;

/** What differs from window to window. */
export type WindowFields = 'surface' | 'dashboardVisible' | 'globalChat' | 'layers';
export type SharedState = Omit<AppState, WindowFields>;
export type WindowState = Pick<AppState, WindowFields>;

/** The fields of all areas. One that nobody brings doesn't compile. */
export interface StateSource {
  state(): SharedState;
  stateFor(key: WindowKey): WindowState;
}

/** Makes a whole snapshot, for a window that asks. */
export const createSnapshot =
  ({ state, stateFor }: StateSource): BuildState =>
  (key) => {
    const all: AppState = { ...state(), ...stateFor(key) };
    return Object.fromEntries(ORDER.map((field) => [field, all[field]])) as unknown as AppState;
  };
