// What the main process and the windows say to each other when browsers get their extension.

export interface BrowserChoice {
  readonly id: string;
  readonly name: string;
  /** Where the extension stands in the store that this browser installs from. */
  readonly storeUrl: string | null;
  readonly installed: boolean;
  readonly storeVersion: string | null;
  /** The store's version works with the web app. */
  readonly storeWebApp: boolean;
}

export interface BrowserSetup {
  readonly selected: readonly string[];
  readonly choices: readonly BrowserChoice[];
  /** Somebody ticked browsers in the installer. */
  readonly pending: boolean;
  /** The web app's host alone says this: the store opens in the browser that shows the page. */
  readonly sameBrowser?: boolean;
}

/** Texts name the browser as `{name}`. */
export type StoreOpened = { readonly ok: true; readonly message: string } | StoreRefused;
interface StoreRefused {
  readonly ok: false;
  readonly error: string;
  readonly storeUrl?: string;
}

export interface SetupResults {
  readonly selected: readonly string[];
  readonly results: readonly (StoreOpened & { readonly id: string; readonly name: string })[];
}
