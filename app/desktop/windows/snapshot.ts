// Builds the one snapshot of everything a window shows, for the window that asks.
import type { AppState, WindowKey } from '../../shared/app-state.ts';

/** The order in which the fields stand. Each area brings its own; one that is missing does not compile. */
const FIELDS = [
  'firstPost',
  'browserView',
  'browserFollowTarget',
  'surface',
  'profileKey',
  'rendererPrefs',
  'migratePreferences',
  'workspace',
  'workspaceFavorites',
  'chatIdentity',
  'chatDisabled',
  'embeddedLayer',
  'version',
  'displayVersion',
  'config',
  'capabilities',
  'plugins',
  'pluginVersionCatalog',
  'expectedPluginVersion',
  'pluginConnected',
  'pluginConnections',
  'bridgeReady',
  'bridgeError',
  'update',
  'browserSetupPending',
  'unreadTotal',
  'layers',
  'layerWindows',
  'anonymous',
  'chatTabs',
  'globalChat',
  'dashboardRevision',
  'dashboardVisible',
  'mainView',
  'connected',
  'connectionText',
  'needsSignIn',
  'paused',
  'selfId',
  'selected',
  'selectedPage',
  'error',
  'account',
  'accountSessionExpired',
  'local',
  'browsers',
  'rooms',
  'messages',
] as const satisfies readonly (keyof AppState)[];

type Missing = Exclude<keyof AppState, (typeof FIELDS)[number]>;

export type BuildState = (key: WindowKey) => AppState;

/** `collect` gives the fields of all areas; what one of them forgets, the types tell. */
export function createSnapshot(
  collect: BuildState,
  ..._complete: [Missing] extends [never] ? [] : [Missing]
): BuildState {
  return (key) => {
    const all = collect(key);
    return Object.fromEntries(FIELDS.map((field) => [field, all[field]])) as unknown as AppState;
  };
}
