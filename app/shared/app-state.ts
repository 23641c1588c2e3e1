// The one snapshot that every window draws. The main process builds it; nothing in it is secret.

import type { AccountRecord } from './account/account-record.ts';
import type { SignInEnd } from './account/sign-in-end.ts';
import type { Favourite } from './addresses/home.ts';
import type { ChatMessage } from './chat/chat-protocol.ts';
import type { ChatSoundPreferences } from './chat/chat-sounds.ts';
import type { LayerViewState } from './layers/layer-state.ts';
import type { ConfirmedMessage } from './support/confirmed-messages.ts';
import type { SendingState } from './workspace/words-draft.ts';
import type { LayerTarget, WorkspaceRecord } from './workspace/workspace.ts';

/** A room of the catalogue, as the user's pages give it. */
export interface ChatRoom {
  readonly id: string;
  readonly url: string;
  readonly host: string;
  readonly scope: 'page' | 'site';
  /** The room of the whole site, for a page's room. */
  readonly siteId?: string;
  readonly title: string;
  /** The addresses that lead to a page's room, for the Second Layer. */
  readonly layerPages: readonly { readonly url: string; readonly title: string }[];
  readonly tabs: number;
  readonly active: boolean;
  /** Names of browsers, "Manuell" or "Diese Sitzung". */
  readonly sources: readonly string[];
  readonly manual: boolean;
}

export interface ListedRoom extends ChatRoom {
  /** How many people are in the room. */
  readonly count: number;
  readonly unread: number;
  /** Somebody has written in the room. `unread` doesn't tell that: what stood there before one came counts as read. */
  readonly words: boolean;
}

export interface ChatTab {
  readonly id: string;
  readonly room: string;
  readonly page: string;
  /** The chat opened by itself, when the browser turned to its page, and nobody has used it yet. */
  readonly unused?: boolean;
}

export interface ListedChatTab extends ChatTab {
  readonly title: string;
  readonly scope: 'page' | 'site';
  readonly unread: number;
}

/** A browser's tab as the sidebar lists it. Of a protected one nothing but its site's home is known. */
export interface BrowserTabRow {
  readonly id: string | number;
  readonly active: boolean;
  readonly pageId: string | null;
  readonly siteId: string | null;
  readonly layerId: string | null;
  readonly url: string;
  readonly host: string;
  readonly title: string;
  readonly visible: boolean;
  /** The user hid the page for good, in every browser. */
  readonly permanentHidden: boolean;
  readonly excluded: boolean;
  readonly privacyRestricted: boolean;
  readonly privacyReason?: string;
  /** A private tab that shows as its site's public home. */
  readonly publicHomeProjection?: boolean;
}

/** A browser's tabs, or the pages that were added by hand ("manual"). */
export interface BrowserGroup {
  readonly id: string;
  readonly name: string;
  readonly collapsed: boolean;
  /** The app may send commands to this browser. */
  readonly controls: boolean;
  readonly tabs: readonly BrowserTabRow[];
  readonly count: number;
  readonly visibleCount: number;
}

/** The tab that the user turned to in a browser; the app may go along. */
export interface FollowTarget {
  /** Grows with every new target. */
  readonly key: number;
  readonly browser: string;
  readonly tab: string | number;
  readonly url: string;
  readonly title: string;
}

/** How the sidebar's groups stand: their order, and which are folded. */
export interface BrowserView {
  readonly order: readonly string[];
  readonly collapsed: Readonly<Record<string, boolean>>;
}

/** The extension in a connected browser. */
export interface ConnectedPlugin {
  readonly id: string;
  /** The extension can open its own update view. */
  readonly updateControl: boolean;
  /** Empty when the extension doesn't say. */
  readonly version: string;
  readonly platform: 'chromium' | 'firefox';
  /** The browser's name. */
  readonly name: string;
}

/** The extension versions that the browsers' stores offer. */
export interface PluginVersionState {
  readonly versions: { readonly chromium: string | null; readonly firefox: string | null };
  /** 0 before the first successful check. */
  readonly checkedAt: number;
  readonly source: 'bundled-confirmed-store-catalog' | 'official-store-catalog';
}

export interface OpenLayer {
  readonly key: string;
  readonly title: string;
  readonly url: string;
  readonly active: boolean;
}

export interface SettingsView {
  readonly followBrowser: boolean;
  readonly name: string;
  readonly serverUrl: string;
  readonly allowInsecure: boolean;
  readonly excluded: readonly string[];
  readonly autoStart: boolean;
  readonly maximizeOnMessage: boolean;
  readonly messageSound: boolean;
  readonly chatSounds: ChatSoundPreferences;
  readonly updateSound: boolean;
  readonly notificationSound: string;
  readonly recoveryZipAuto: boolean;
  readonly hiddenPages: readonly string[];
  readonly hasServerToken: boolean;
}

export interface UpdateState {
  readonly status:
    | 'idle'
    | 'checking'
    | 'available'
    | 'current'
    | 'error'
    | 'downloading'
    | 'prepared'
    | 'ready'
    | 'deferred'
    | 'installing';
  /** A German text, or one that is translated already. */
  readonly message: string;
  /** "handoff-failed" after an installation that didn't begin. */
  readonly phase?: string;
  readonly percent?: number;
  readonly bytesDone?: number;
  readonly bytesTotal?: number;
  readonly startedAt?: number;
  readonly progressAt?: number;
  readonly elapsedSeconds?: number;
  /** How long no more bytes have come. */
  readonly waitingSeconds?: number;
  /** When the app restarts by itself. */
  readonly restartAt?: number;
  /** A failure's code, "UPDATE_…", and the step that failed. */
  readonly code?: string;
  readonly failedPhase?: string;
  /** The label of a newer release. */
  readonly availableVersion?: string;
  readonly canInstall?: boolean;
  readonly downloaded?: boolean;
}

/** A post that its author wanted to write before they had signed in, or had begun earlier. */
export interface FirstPost {
  readonly id: string;
  /** The page in whose Second Layer the post shall stand. */
  readonly url: string;
  /** The post that is being changed, where it is no new one. */
  readonly editPost?: string;
}

export interface LayerWish {
  readonly number: number;
  /**
   * Whose stars to show, or which part of the board. That happens once, and not whenever the layer comes in front
   * again.
   */
  readonly rating?: LayerTarget['rating'];
  readonly section?: string;
}

/** "main", "embedded", "websites", "inbox" or the id of a Second Layer. */
export type WindowKey = string;

export interface AppState {
  readonly firstPost: FirstPost | null;
  readonly browserView: BrowserView;
  readonly browserFollowTarget: FollowTarget | null;
  readonly surface: WindowKey;
  readonly profileKey: string;
  readonly rendererPrefs: Readonly<Record<string, string>>;
  readonly migratePreferences: boolean;
  readonly workspace: WorkspaceRecord;
  readonly workspaceFavorites: readonly Favourite[];
  readonly chatIdentity: 'account' | 'guest';
  readonly chatDisabled: boolean;
  /** What the main window's frame shows: the frame gets no snapshot of its own. */
  readonly embeddedLayer: LayerViewState;
  /**
   * Somebody came for one thing in a Second Layer, or followed a link to it from another one. Each time has its own
   * number, also when the thing is shown already.
   */
  readonly layerWish: LayerWish | null;
  readonly version: string;
  readonly displayVersion: string;
  readonly config: SettingsView;
  readonly capabilities: {
    readonly platform: string;
    readonly nativeWindows: boolean;
    readonly appRepair: 0 | 1;
    readonly operatorMessages: 0 | 1;
    readonly sessionVersion: string;
    readonly tray: boolean;
    readonly autoStart: boolean;
  };
  readonly plugins: readonly ConnectedPlugin[];
  readonly pluginVersionCatalog: PluginVersionState | null;
  readonly expectedPluginVersion: string;
  readonly pluginConnected: boolean;
  readonly pluginConnections: number;
  readonly bridgeReady: boolean;
  readonly bridgeError: string;
  readonly update: UpdateState;
  readonly browserSetupPending: boolean;
  readonly unreadTotal: number;
  readonly layers: LayerViewState;
  /** The open Second Layers: tabs of the main window, and windows of their own. */
  readonly layerWindows: readonly OpenLayer[];
  readonly anonymous: boolean;
  /** The operators' messages that were confirmed in any window. */
  readonly confirmedMessages: readonly ConfirmedMessage[];
  readonly chatTabs: readonly ListedChatTab[];
  readonly globalChat: {
    readonly open: boolean;
    readonly messages: readonly ChatMessage[];
    readonly unread: number;
    readonly count: number;
  };
  readonly sending: SendingState;
  readonly dashboardRevision: number;
  readonly dashboardVisible: boolean;
  readonly mainView: 'websites' | 'messages';
  readonly connected: boolean;
  readonly connectionText: string;
  readonly needsSignIn: false;
  readonly paused: boolean;
  readonly selfId: string;
  readonly selected: string | null;
  readonly selectedPage: string | null;
  readonly error: string;
  readonly account: AccountRecord | null;
  readonly accountSessionExpired: boolean;
  /** Why the app pauses, where that came with the end of a sign-in. */
  readonly signInEnd: SignInEnd | '';
  readonly local: boolean;
  readonly browsers: readonly BrowserGroup[];
  readonly rooms: readonly ListedRoom[];
  readonly messages: readonly ChatMessage[];
}
