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
}

interface Signal<Told extends readonly unknown[], Answer = void> {
  addListener(listener: (...told: Told) => Answer): void;
}

type Stored = Readonly<Record<string, unknown>>;
interface Store {
  get(keys: readonly string[]): Promise<Stored>;
  set(values: Stored): Promise<void>;
}
export type Changes = Readonly<Record<string, { readonly newValue?: unknown }>>;

export interface BrowserApi {
  readonly runtime: {
    readonly id: string;
    getManifest(): { readonly version: string; readonly browser_specific_settings?: unknown };
    getURL(path: string): string;
    getPlatformInfo(): Promise<unknown>;
    sendMessage(message: object): Promise<unknown>;
    sendNativeMessage(host: string, message: object): Promise<unknown>;
    readonly onMessage: Signal<
      [message: unknown, sender: Sender, answer: (value: unknown) => void],
      boolean | undefined
    >;
    readonly onInstalled: Signal<[{ readonly reason: string; readonly previousVersion?: string }]>;
    readonly onStartup: Signal<[]>;
  };
  readonly storage: {
    readonly local: Store;
    /** Lasts while the browser runs, in its memory alone. */
    readonly session: Store;
    readonly onChanged: Signal<[changes: Changes, area: string]>;
  };
  readonly alarms: {
    create(name: string, how: { readonly periodInMinutes: number }): unknown;
    readonly onAlarm: Signal<[]>;
  };
  readonly tabs: {
    query(which: { readonly active?: boolean; readonly lastFocusedWindow?: boolean }): Promise<readonly BrowserTab[]>;
    get(id: number): Promise<BrowserTab>;
    create(tab: { readonly url: string }): Promise<unknown>;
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
    readonly onFocusChanged: Signal<[]>;
    readonly onRemoved: Signal<[]>;
  };
  readonly action: {
    setBadgeText(badge: { readonly text: string; readonly tabId?: number }): Promise<void>;
    setBadgeBackgroundColor(badge: { readonly color: string }): Promise<void>;
    setTitle(title: { readonly title: string }): Promise<void>;
    getUserSettings?(): Promise<{ readonly isOnToolbar?: boolean }>;
  };
  readonly i18n: { getUILanguage(): string; getMessage(key: string, values: readonly string[]): string };
}

/** Nothing where a page of ours was opened as a plain file. */
export function browserApi(): BrowserApi | undefined {
  const { browser, chrome } = globalThis as { browser?: Partial<BrowserApi>; chrome?: Partial<BrowserApi> };
  const api = browser?.runtime ? browser : chrome;
  return api?.storage && api.runtime?.id ? (api as BrowserApi) : undefined;
}
