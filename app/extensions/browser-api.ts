// The part of the browsers' extension interface that we use. Chromium and Firefox agree on all of it.

export interface BrowserTab {
  readonly id?: number;
  readonly windowId: number;
  readonly url?: string;
  readonly title?: string;
  readonly active: boolean;
  readonly incognito: boolean;
}

export interface Sender {
  readonly id?: string;
  readonly url?: string;
  readonly tab?: BrowserTab;
  /** 0 is the page itself. */
  readonly frameId?: number;
}

/** What somebody chose an entry of the context menu for. */
export interface MenuClick {
  readonly menuItemId: unknown;
  readonly pageUrl?: string;
  readonly frameId?: number;
  readonly frameUrl?: string;
  readonly editable?: boolean;
  readonly selectionText?: string;
}

/** Host access, and what Firefox's users are asked beside it. */
export interface Permissions {
  readonly origins?: readonly string[];
  readonly data_collection?: readonly string[];
}

interface Signal<Told extends readonly unknown[], Answer = void> {
  addListener(listener: (...told: Told) => Answer): void;
}

type StoredValues = Readonly<Record<string, unknown>>;
interface Store {
  get(keys: readonly string[]): Promise<StoredValues>;
  set(values: StoredValues): Promise<void>;
}
export type Changes = Readonly<Record<string, { readonly newValue?: unknown }>>;

export interface BrowserApi {
  readonly runtime: {
    readonly id: string;
    getManifest(): {
      readonly version: string;
      readonly browser_specific_settings?: unknown;
      /** Written by the store that installed the extension. */
      readonly update_url?: string;
    };
    getURL(path: string): string;
    getPlatformInfo(): Promise<unknown>;
    sendMessage(message: object): Promise<unknown>;
    sendNativeMessage(host: string, message: object): Promise<unknown>;
    reload(): void;
    /** Tells which of our own pages are open. Not every browser can. */
    getContexts?(which: { readonly contextTypes: readonly string[] }): Promise<readonly unknown[]>;
    /** Only Chromium asks its store when it is told to. */
    requestUpdateCheck?(): Promise<{ readonly status: string }>;
    readonly lastError?: unknown;
    readonly onMessage: Signal<
      [message: unknown, sender: Sender, answer: (value: unknown) => void],
      boolean | undefined
    >;
    readonly onInstalled: Signal<[{ readonly reason: string; readonly previousVersion?: string }]>;
    readonly onStartup: Signal<[]>;
    readonly onUpdateAvailable: Signal<[]>;
  };
  readonly storage: {
    readonly local: Store;
    /** Lasts while the browser runs, in its memory alone. */
    readonly session: Store;
    readonly onChanged: Signal<[changes: Changes, area: string]>;
  };
  readonly alarms: {
    create(name: string, how: { readonly periodInMinutes: number }): unknown;
    readonly onAlarm: Signal<[{ readonly name: string }]>;
  };
  readonly tabs: {
    query(which: { readonly active?: boolean; readonly lastFocusedWindow?: boolean }): Promise<readonly BrowserTab[]>;
    get(id: number): Promise<BrowserTab>;
    create(tab: { readonly url: string }): Promise<unknown>;
    sendMessage(id: number, message: object, to: { readonly frameId: number }): Promise<unknown>;
    readonly onCreated: Signal<[BrowserTab]>;
    readonly onUpdated: Signal<[id: number, change: { readonly url?: string }, tab: BrowserTab]>;
    readonly onRemoved: Signal<[id: number]>;
    readonly onActivated: Signal<[]>;
    readonly onReplaced: Signal<[added: number, removed: number]>;
  };
  readonly windows: {
    getLastFocused(which: { readonly windowTypes: readonly string[] }): Promise<{
      readonly id?: number;
      readonly focused: boolean;
    }>;
    create(window: {
      readonly url: string;
      readonly type: 'popup';
      readonly width: number;
      readonly height: number;
    }): Promise<unknown>;
    readonly onFocusChanged: Signal<[]>;
    readonly onRemoved: Signal<[]>;
  };
  readonly action: {
    setBadgeText(badge: { readonly text: string; readonly tabId?: number }): Promise<void>;
    setBadgeBackgroundColor(badge: { readonly color: string }): Promise<void>;
    setTitle(title: { readonly title: string; readonly tabId?: number }): Promise<void>;
    setIcon(icon: { readonly path: string; readonly tabId: number }): Promise<void>;
    getUserSettings?(): Promise<{ readonly isOnToolbar?: boolean }>;
  };
  readonly scripting: {
    executeScript(what: {
      readonly target: { readonly tabId: number; readonly frameIds: readonly number[] };
      readonly files: readonly string[];
    }): Promise<unknown>;
  };
  readonly contextMenus: {
    create(
      entry: {
        readonly id: string;
        readonly title: string;
        readonly contexts: readonly string[];
        readonly documentUrlPatterns: readonly string[];
      },
      done: () => void,
    ): unknown;
    removeAll(): Promise<void> | undefined;
    readonly onClicked: Signal<[click: MenuClick, tab: BrowserTab | undefined]>;
  };
  readonly permissions: {
    contains(permissions: Permissions): Promise<boolean>;
    /** May only be called within a click, before anything is waited for. */
    request(permissions: Permissions): Promise<boolean>;
    readonly onAdded: Signal<[Permissions]>;
    readonly onRemoved: Signal<[Permissions]>;
  };
  readonly i18n: { getUILanguage(): string; getMessage(key: string, values: readonly string[]): string };
}

/** The browser's interface; nothing where a page of ours was opened as a plain file. */
export function browserApi(): BrowserApi | undefined {
  const { browser, chrome } = globalThis as { browser?: Partial<BrowserApi>; chrome?: Partial<BrowserApi> };
  const api = browser?.runtime ? browser : chrome;
  return api?.storage && api.runtime?.id ? (api as BrowserApi) : undefined;
}
