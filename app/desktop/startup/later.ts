// What later features bring: until then, their requests answer that nothing was done, and their state is empty.
import type { AppState } from '../../shared/app-state.ts';
import type { BrowsersParts } from '../browsers/browsers-area.ts';
import type { ChatParts } from '../chat/chat-area.ts';
import type { ConnectionParts } from '../chat/chat-connection.ts';
import { isSignedIn } from '../settings/account-session.ts';
import type { AppSettings } from '../settings/app-settings.ts';
import { laterHandlers } from '../windows/handlers.ts';

export const laterRequests = laterHandlers([
  'update-extension',
  'start-browser-setup',
  'browser-setup',
  'dock-layer',
  'switch-surface',
  'open-account',
  'continue-draft',
  'confirm-first-post',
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
  | 'embeddedLayer'
  | 'pluginVersionCatalog'
  | 'expectedPluginVersion'
  | 'layers'
  | 'needsSignIn'
  | 'accountSessionExpired'
>;

export const laterState: LaterState = {
  firstPost: null,
  embeddedLayer: null,
  pluginVersionCatalog: null,
  expectedPluginVersion: '',
  layers: null,
  needsSignIn: false,
  accountSessionExpired: false,
};

/** What the chat connection asks of accounts and updates. */
export const laterConnection: Pick<ConnectionParts, 'signIn' | 'onConnected'> = {
  signIn: { isBlocked: () => false, check: async () => {} },
  onConnected: () => {},
};

/** What browsers ask of accounts. Whether somebody who is signed in may be seen, only the account knows. */
export const laterBrowsers = (config: AppSettings): Pick<BrowsersParts, 'webLogin' | 'presenceVisible'> => ({
  webLogin: async () => ({ ok: false }),
  presenceVisible: () => !isSignedIn(config),
});

/** Open Second Layers keep rooms alive. */
export const laterLayers: ChatParts['layers'] = {
  roomIDs: () => [],
  roomContexts: () => ({}),
  refresh() {},
  isReading: () => false,
  unread: () => 0,
};
