// What later features bring: until then, their requests answer that nothing was done, and their state is empty.
import type { AppState, BrowserGroup } from '../../shared/app-state.ts';
import type { ConnectionParts } from '../chat/chat-connection.ts';
import { laterHandlers } from '../windows/handlers.ts';

export const laterRequests = laterHandlers([
  'follow-browser',
  'browser-view',
  'tab-menu',
  'tab-visibility',
  'update-extension',
  'start-browser-setup',
  'browser-setup',
  'pairing-code',
  'copy-pairing-token',
  'replace-pairing-token',
  'open-extension-folder',
  'dock-layer',
  'switch-surface',
  'open-account',
  'continue-draft',
  'confirm-first-post',
  'remove-favourite',
  'site-view',
  'site-view-start',
  'sign-in',
  'manage-account',
  'browser-sign-in',
  'sign-out',
  'anonymous',
  'saved-login',
  'use-saved-login',
  'forget-saved-login',
  'appeal',
  'layer-shown',
  'layer-request',
  'close-layer',
  'layer-chat',
  'send-layer-message',
  'send-layer-site-message',
  'copy-share-link',
  'copy-share-text',
  'upload',
  'upload-voice',
  'save-attachment',
  'invite',
  'usage',
  'find-update',
  'defer-restart',
  'install-update',
  'test-notice',
  'notification-settings',
  'inspect-app',
  'prepare-repair',
  'retry-update',
  'restore-interface',
  'download-archive',
  'archive-automatic',
  'open-repair',
  'feedback-diagnostics',
  'feedback-screenshot',
  'send-feedback',
  'help',
  'operator-notice',
  'user-guide',
  'control-room',
]);

type LaterState = Pick<
  AppState,
  | 'firstPost'
  | 'browserFollowTarget'
  | 'embeddedLayer'
  | 'plugins'
  | 'pluginVersionCatalog'
  | 'expectedPluginVersion'
  | 'pluginConnected'
  | 'pluginConnections'
  | 'bridgeReady'
  | 'bridgeError'
  | 'layers'
  | 'needsSignIn'
  | 'accountSessionExpired'
>;

export const laterState: LaterState = {
  firstPost: null,
  browserFollowTarget: null,
  embeddedLayer: null,
  plugins: [],
  pluginVersionCatalog: null,
  expectedPluginVersion: '',
  pluginConnected: false,
  pluginConnections: 0,
  bridgeReady: false,
  bridgeError: '',
  layers: null,
  needsSignIn: false,
  accountSessionExpired: false,
};

/** What the chat connection asks of accounts, browsers and updates. */
export const laterConnection: Pick<ConnectionParts, 'signIn' | 'connectedBrowsers' | 'onConnected'> = {
  signIn: { isBlocked: () => false, check: async () => {} },
  connectedBrowsers: () => [],
  onConnected: () => {},
};

/** Browsers come with their connection; pages that the user added by hand are there already. */
export const manualGroup = (count: number): BrowserGroup => ({
  id: 'manual',
  name: 'Manuell hinzugefügt',
  count,
  visibleCount: count,
});
