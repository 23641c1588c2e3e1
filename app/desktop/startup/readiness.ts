// Whether the main window's page is up, and what happens when it never comes up.
//
//   loading ──confirmed──▶ ready ──new document──▶ loading
//      └──45 s, a crash or a failed load──▶ recovery (once for each run of the app)
import { type Timers, timers } from '../../../platform/time/timers.ts';

const TIMEOUT = 45_000;

export interface Readiness {
  readonly ready: boolean;
  /** No page is there, nor a browser for one: that has a time limit of its own. */
  suspend(): void;
  /** A new document stands in the main window: it has to confirm anew. */
  reset(): void;
  confirm(): void;
  /** Hands over to the start-up recovery, which ends this run. */
  recover(): void;
  stop(): void;
}

export function createReadiness(
  app: { isQuitting(): boolean; recover(): Promise<void> },
  clock: Timers = timers,
): Readiness {
  let ready = false;
  let recovering = false;
  let stopWatching = () => {};

  const recover = () => {
    if (recovering || app.isQuitting()) return;
    recovering = true;
    stopWatching();
    void app.recover();
  };
  const suspend = () => {
    ready = false;
    stopWatching();
  };
  return {
    get ready() {
      return ready;
    },
    suspend,
    reset() {
      suspend();
      stopWatching = clock.after(TIMEOUT, () => {
        if (!ready) recover();
      });
    },
    confirm() {
      ready = true;
      stopWatching();
    },
    recover,
    stop: () => stopWatching(),
  };
}
