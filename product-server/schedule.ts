// The scheduler: what the server does again and again.
//   scheduleEvery(look, () => MINUTE)          now, and so long after each end
//   createSchedule(assessSome, clock.now)      there may be much to do: some of it at a time, so that everybody is
//                                              answered in between. `go` says that something came
import type { BackgroundWork } from './background-work.ts';

export interface Schedule extends BackgroundWork {
  /** How the last round went; `at` is in milliseconds. */
  readonly last: { readonly ok: boolean; readonly at: number | null };
  /** Works now, and once a minute from then on. */
  begin(): void;
  /** To be called when something came. */
  go(): void;
  close(): void;
}

/** `pace` in milliseconds. What goes wrong is noted, and tried again. */
export function scheduleEvery(work: () => unknown, pace: () => number): BackgroundWork {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let closed = false;
  async function runAndRepeat(): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (!closed) console.error(error);
    }
    if (!closed) timer = setTimeout(runAndRepeat, pace()).unref();
  }
  return {
    begin: () => void runAndRepeat(),
    close() {
      closed = true;
      clearTimeout(timer);
    },
  };
}

const MINUTE = 60_000;
const PAUSE = 20;

/** `round` tells whether there is more. */
export function createSchedule(round: () => Promise<boolean>, now: () => number): Schedule {
  let last: Schedule['last'] = { ok: false, at: null };
  let running = false;
  let isAskedAgain = false;
  let timer: ReturnType<typeof setInterval> | undefined;
  let closed = false;

  async function run(): Promise<void> {
    isAskedAgain = true;
    if (running || closed) return;
    running = true;
    isAskedAgain = false;
    let more = false;
    try {
      more = await round();
      last = { ok: true, at: now() };
    } catch (error) {
      // The next minute tries again.
      last = { ok: false, at: now() };
      if (!closed) console.error(error);
    } finally {
      running = false;
    }
    if (more || isAskedAgain) setTimeout(run, PAUSE).unref();
  }
  return {
    get last() {
      return last;
    },
    begin() {
      timer ??= setInterval(run, MINUTE).unref();
      void run();
    },
    go: () => void run(),
    close() {
      closed = true;
      clearInterval(timer);
    },
  };
}
