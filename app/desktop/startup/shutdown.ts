// The end of the app, as a list: each part says how it ends, and in which place.
import { type Timers, timers } from '../../../platform/time/timers.ts';

/** The places of the parts at the end, whatever the order in which they started. */
const ORDER = [
  'settings',
  'updates',
  'second-layer',
  'windows',
  'website',
  'timers',
  'tray',
  'chat',
  'browsers',
  'relay',
  'sign-in',
  'shell',
] as const;
type Place = (typeof ORDER)[number];

/** How long each part may take to end, in milliseconds: the windows of a browser that hangs never close. */
const TIMEOUT = 3000;

export interface Shutdown {
  readonly quitting: boolean;
  /** From now on nothing new begins; the app is about to end. */
  begin(): void;
  add(place: Place, end: () => unknown): void;
  /** Ends all parts once, however often it is asked for. One that fails or hangs doesn't keep the others. */
  run(): Promise<void>;
}

export function createShutdown(report: (place: Place, error: unknown) => void, clock: Timers = timers): Shutdown {
  const parts: { place: Place; end: () => unknown }[] = [];
  let quitting = false;
  let done: Promise<void> | undefined;

  const endAll = async () => {
    for (const place of ORDER) {
      for (const part of parts.filter((each) => each.place === place)) {
        try {
          await Promise.race([part.end(), new Promise<void>((done) => clock.after(TIMEOUT, done))]);
        } catch (error) {
          report(place, error);
        }
      }
    }
  };
  return {
    get quitting() {
      return quitting;
    },
    begin() {
      quitting = true;
    },
    add: (place, end) => void parts.push({ place, end }),
    run() {
      quitting = true;
      done ??= endAll();
      return done;
    },
  };
}
