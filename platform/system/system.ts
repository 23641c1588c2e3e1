// What the operating system does for the app, beside its windows. One file for each system stands behind it.

export interface Notice {
  readonly title: string;
  readonly body: string;
  readonly silent: boolean;
  /** A picture's path. */
  readonly icon?: string | undefined;
  /**
   * Windows' own form of the notification. Its click opens the `tivora:` link in it, also when the app has ended
   * meanwhile, and that link is all that the app hears.
   */
  readonly toastXml?: string | undefined;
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
  /** Whether the icon is there to be clicked: only then may the last window be hidden. */
  readonly standing: boolean;
  setIcon(png: Uint8Array): void;
  setTooltip(text: string): void;
  setMenu(items: readonly TrayMenuItem[]): void;
  /** False when there is no icon to show it at. */
  balloon(options: { readonly title: string; readonly body: string }): boolean;
  destroy(): void;
}

/** Seals texts so that only this user, on this machine, reads them again. */
export interface Secrets {
  /**
   * Where the key is: with the system, which guards it, or in a file of the profile. That file is a headless start's
   * own storage, and all there is on a desktop without a keyring.
   */
  readonly kept: 'system' | 'headless' | 'file';
  /** Whether texts can be sealed now. It asks nobody. */
  available(): boolean;
  seal(plain: string): Uint8Array;
  /** Throws for anything that this user's storage did not seal. */
  unseal(sealed: Uint8Array): string;
  /** What can't be unsealed now may still be sound: a keyring has sealed it, and isn't open. */
  readonly locked?: boolean;
  /** Gets the key, where an open keyring has it. Nobody is asked for that. */
  look?(): Promise<void>;
  /**
   * Asks somebody to open the keyring, if that is needed, and settles with their answer, however long they take. They are
   * asked only once, and once more with `again`.
   */
  open?(again?: boolean): Promise<void>;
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
  /** The name under which the task bar and the notifications know this process. */
  useAppId(appId: string): void;
  /** Writes one argument of a command line so that the program gets exactly this text back. */
  quote(argument: string): string;
  /** Writes a text into the present user's part of the registry. */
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
   * and gets false. Where `onArgs` says false, it waits for the first one's end, and takes its place.
   */
  firstInstance(
    dataDir: string,
    args: readonly string[],
    onArgs: (args: readonly string[]) => unknown,
  ): Promise<boolean>;
  /** The languages that the user prefers, first choice first. */
  languages(): readonly string[];
  folders(): {
    readonly appData: string;
    readonly home: string;
    readonly downloads: string;
    readonly temporary: string;
  };
  /** Opens a web page, a new mail or a page of the system's settings. Fails when no program takes the address. */
  openExternal(url: string): Promise<void>;
  /** Opens a folder, or a file of the app's own, with the program that the user has for it. */
  openPath(path: string): Promise<void>;
  showInFolder(path: string): Promise<void>;
  /** Gives the way to take the notification back, or nothing when the desktop did not take it. */
  notify(notice: Notice): Promise<(() => void) | undefined>;
  /** Puts an icon beside the clock. Gives null on systems where the app can't have one. */
  tray(options: TrayOptions): Tray | null;
  loginItem(item: LoginItem): Promise<void>;
  /** From now on, links of this scheme start this program, with the link as an argument. */
  handleLinks(scheme: string, name: string): Promise<void>;
  /** The program at the other end of a connection within this machine, such as "chrome.exe". Only Windows tells. */
  programBehind?(itsPort: number, ourPort: number): string | undefined;
  /** The program of a browser that people have: "chrome", "brave", "edge" or "firefox". */
  browserExecutable(id: string): string | undefined;
  /** Shows a page in that browser, whichever is the usual one. Fails when it doesn't start. */
  startBrowser(program: string, address: string): Promise<void>;
  /** All programs end: the machine shuts down, or its user signs out. Only Windows tells. */
  sessionEnds?(): boolean;
  /** The machine woke from sleep. */
  onResume(listener: () => void): () => void;
}
