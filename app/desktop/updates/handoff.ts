// An installer replaces the app's own files, so it runs when the app has ended. A worker that outlives the app waits
// for that. Here stands what the app tells it, and what it hears.

export interface Installation {
  readonly installed: boolean;
  /** The program that starts the app. */
  readonly starter: string;
  /** The worker's folder. */
  readonly worker: string;
  /** Runs Windows programs where the system doesn't. */
  readonly runner: string;
}

/** A checkout has nothing to replace, and not every system runs the installer. */
export const updatesItself = ({ installed, starter, worker, runner }: Installation, platform: string): boolean =>
  installed && starter !== '' && worker !== '' && (platform === 'win32' || runner !== '');

export type UpdateWorker = 'native-v1' | 'powershell-v1';

/** How far the hand-over is. */
export interface HandoffStatus {
  /** Such as "start-native-worker": lower-case words, joined by hyphens. */
  readonly phase: string;
  readonly worker?: UpdateWorker;
  /** Why another worker is tried. */
  readonly code?: string;
}

/** What a worker has to do, with an installer that was proven a moment ago. */
export interface HandoffTask {
  readonly size: number;
  readonly sha256: string;
  /** The program that is opened, with "--update-failed", when the worker fails before the installer has started. */
  readonly restartExecutable: string;
  onStatus(status: HandoffStatus): void;
}

export interface HandedOver {
  /** The file in which the worker tells what became of it. */
  readonly receipt: string;
  readonly worker: UpdateWorker;
}

/**
 * Settles once a worker waits for the end of this app: from then on the app has to end. Fails, mostly with a
 * `HandoffError`, when nobody waits; then nothing is installed, and the app goes on.
 */
export type LaunchInstaller = (installer: string, task: HandoffTask) => Promise<HandedOver>;

export class HandoffError extends Error {
  /** "UPDATE_" and more upper-case words, joined by underscores. */
  readonly code: string | undefined;
  /** The step that failed. */
  readonly phase: string | undefined;
  /** No worker of this attempt is left, so another one may be tried. */
  readonly nativeStopped: boolean;
  constructor(
    message: string,
    { code, phase, nativeStopped = false }: { code?: string; phase?: string; nativeStopped?: boolean } = {},
  ) {
    super(message);
    this.code = code;
    this.phase = phase;
    this.nativeStopped = nativeStopped;
  }
}
