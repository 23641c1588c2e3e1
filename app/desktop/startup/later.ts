// What later features bring: until then, their requests answer that nothing was done, and their state is empty.
import type { AppState, BrowserGroup, BrowserTabRow } from '../../shared/app-state.ts';
import { layerFor } from '../../shared/second-layer.ts';
import { chatsFor } from '../../shared/urls.ts';
import type { ConnectionParts } from '../chat/chat-connection.ts';
import type { PageRecord } from '../settings/profile-fields.ts';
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
export const manualGroup = (pages: ReadonlyMap<string, PageRecord>): BrowserGroup => {
  const tabs = [...pages].map(([id, { url, title }]): BrowserTabRow => {
    const chats = chatsFor(url);
    const host = chats?.page.host ?? '';
    return {
      id,
      active: false,
      pageId: id,
      siteId: chats?.site.id ?? null,
      layerId: layerFor(url)?.id ?? null,
      url,
      host,
      title: title || host,
      visible: true,
      permanentHidden: false,
      excluded: false,
      privacyRestricted: false,
    };
  });
  const count = tabs.length;
  return {
    id: 'manual',
    name: 'Manuell hinzugefügt',
    collapsed: false,
    controls: true,
    tabs,
    count,
    visibleCount: count,
  };
};
