// What a browser's extension and the app say to each other: one JSON object at a time, told apart by its type.
import type { PublicTab, SanitizedTab } from '../addresses/tab-sanitizer.ts';

export type Platform = 'chromium' | 'firefox';

export interface ProtocolMetadata {
  readonly protocolVersion: number;
  readonly capabilityVersion: number;
  readonly capabilities: readonly string[];
}

/** The tab that the user looks at. */
export interface TabFocus {
  readonly id: number;
  /** Grows each time that another tab, or another address in it, comes to the front. */
  readonly revision: number;
  readonly at?: number;
  readonly windowActive?: boolean;
}

interface TabsReport extends ProtocolMetadata {
  readonly type: 'tabs';
  readonly protocol: 2;
  /** The public tabs that the user didn't hide. */
  readonly tabs: readonly PublicTab[];
  readonly allTabs: readonly SanitizedTab[];
  readonly focus: TabFocus | null;
  readonly followEnabled: boolean;
  readonly webAllowed: boolean;
  readonly updateControl: boolean;
  readonly version: string;
  readonly platform: Platform;
  readonly browser: string;
}

export type FromExtension =
  | (ProtocolMetadata & { readonly type: 'auth'; readonly token: string; readonly clientId: string })
  | TabsReport
  /** The user no longer shares this browser's tabs. */
  | { readonly type: 'tabs'; readonly browser: string; readonly tabs: readonly [] }
  | { readonly type: 'ping' }
  | { readonly type: 'control-result'; readonly requestId: string; readonly ok: boolean }
  | { readonly type: 'web-hub'; readonly enabled: boolean; readonly refresh?: true }
  | { readonly type: 'web-login'; readonly requestId: string; readonly challenge: string }
  | {
      readonly type: 'web-control';
      readonly requestId: string;
      readonly clientId: string;
      readonly action: 'visibility' | 'plugin-update';
      readonly tabId?: number;
      readonly visible?: boolean;
    }
  | { readonly type: 'plugin-package'; readonly requestId: string; readonly platform: Platform }
  | {
      readonly type: 'open-target';
      readonly requestId: string;
      readonly url: string;
      readonly title: string;
      readonly view: 'layer' | 'chat';
      readonly section: string;
    };

/** A browser as the web app sees it, in whichever browser that runs. */
export interface HubBrowser {
  readonly clientId: string;
  readonly name: string;
  readonly version: string;
  readonly platform: Platform;
  readonly updateControl: boolean;
  readonly followEnabled: boolean;
  readonly focus?: TabFocus | null;
  readonly tabs: readonly SanitizedTab[];
}

/** What the app asks of a browser, which answers with `control-result`. */
export type BrowserCommand =
  | { readonly type: 'tab-visibility'; readonly tabId: number; readonly visible: boolean }
  | { readonly type: 'plugin-update' };

export type FromApp =
  | { readonly type: 'ready' | 'pong' | 'browser-hub-refresh' }
  | (BrowserCommand & { readonly requestId: string })
  | { readonly type: 'presence-policy'; readonly allowed: readonly number[] }
  | { readonly type: 'browser-hub'; readonly browsers: readonly HubBrowser[] }
  | { readonly type: 'web-login-result'; readonly requestId: string; readonly ok: boolean; readonly ticket?: unknown }
  | {
      readonly type: 'web-control-result';
      readonly requestId: string;
      readonly ok: boolean;
      readonly version?: string | null;
    }
  | { readonly type: 'open-target-result'; readonly requestId: string; readonly ok: boolean };

type FieldOf<Message> = Message extends unknown ? Exclude<keyof Message, 'type'> : never;

/** The same messages at the other end: the names of their fields are known, and nothing of what they hold. */
export type UntrustedMessage<Message extends { readonly type: string }> = {
  [Type in Message['type']]: { readonly type: Type } & {
    readonly [Field in FieldOf<Extract<Message, { readonly type: Type }>>]?: unknown;
  };
}[Message['type']];

export type HeardTabs = Extract<UntrustedMessage<FromExtension>, { readonly type: 'tabs' }>;
