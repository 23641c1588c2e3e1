// What the operating system does for the app, beside its windows. One file for each system stands behind it.

export interface Notice {
  readonly title: string;
  readonly body: string;
  readonly silent: boolean;
  /** A `tivora:` link that a click opens, also when the app has ended meanwhile. */
  readonly link?: string;
  onClick(): void;
}

export interface TrayMenuItem {
  /** Absent for a dividing line. */
  readonly label?: string;
  readonly enabled?: boolean;
  run?(): void;
}

export interface TrayOptions {
  /** PNG, 32 × 32. */
  readonly icon: Uint8Array;
  readonly tooltip: string;
  onClick(): void;
  onDoubleClick(): void;
  onBalloonClick(): void;
}

export interface Tray {
  setIcon(png: Uint8Array): void;
  setTooltip(text: string): void;
  setMenu(items: readonly TrayMenuItem[]): void;
  balloon(options: { title: string; body: string }): boolean;
  destroy(): void;
}

/** Seals texts so that only this user, on this machine, reads them again. */
export interface Secrets {
  available(): boolean;
  seal(plain: string): Uint8Array;
  /** Throws for anything that this user's storage did not seal. */
  unseal(sealed: Uint8Array): string;
}

export interface LoginItem {
  readonly name: string;
  readonly on: boolean;
  readonly args: readonly string[];
}

export interface Shortcut {
  readonly target: string;
  readonly folder: string;
  readonly description: string;
  readonly icon: string;
  readonly appId: string;
}

/** What only Windows has: where a program says who it is. */
export interface Identities {
  /** One argument of a command line. */
  quote(argument: string): string;
  /** A text of the present user. */
  writeRegistry(key: string, name: string | null, text: string): void;
  writeShortcut(file: string, shortcut: Shortcut): void;
}

export interface System {
  readonly platform: 'linux' | 'win32' | 'darwin';
  readonly can: { readonly tray: boolean; readonly loginItem: boolean };
  readonly secrets: Secrets;
  readonly identities?: Identities;
  /**
   * True for the first app on this profile folder. A later one hands its arguments to the first
   * and gets false.
   */
  firstInstance(dataDir: string, args: readonly string[], onArgs: (args: readonly string[]) => void): Promise<boolean>;
  /** The languages that the user prefers, first choice first. */
  languages(): readonly string[];
  folders(): {
    readonly appData: string;
    readonly home: string;
    readonly downloads: string;
    readonly temporary: string;
  };
  openExternal(url: string): Promise<void>;
  openFolder(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  notify(notice: Notice): Promise<boolean>;
  tray(options: TrayOptions): Tray | null;
  loginItem(item: LoginItem): Promise<void>;
  /** The machine woke from sleep. */
  onResume(listener: () => void): () => void;
}
