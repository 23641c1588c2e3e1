// What the worker tells the extension's script in the web app's pages.
import type { SanitizedTab } from '../../shared/addresses/tab-sanitizer.ts';
import type { HubBrowser, Platform, ProtocolMetadata, TabFocus } from '../../shared/browsers/extension-messages.ts';

/** What a page learns of this browser. */
export interface OwnBrowser extends ProtocolMetadata {
  readonly clientId: string;
  readonly version: string;
  readonly platform: Platform;
  readonly updateControl: true;
  readonly followEnabled: boolean;
}

export type Push =
  /** Asks the page to say hello again. The script answers with its own version. */
  | (ProtocolMetadata & { readonly type: 'bridge-refresh' })
  | (OwnBrowser & { readonly type: 'tabs'; readonly focus: TabFocus | null; readonly tabs: readonly SanitizedTab[] })
  | { readonly type: 'disconnected' }
  | { readonly type: 'hub'; readonly browsers: readonly HubBrowser[] }
  /** `key` is the layer's id. */
  | { readonly type: 'site-alert'; readonly key: string };
