// When the app looks for updates by itself: soon after the start and whenever the network is back, else every minute.
import type { Timers } from '../../../platform/time/timers.ts';

export interface CheckSchedule {
  (): void;
  checkSoon(): void;
}

/** Gives the way to end it. Chance keeps all apps of the world from asking at once. */
export function scheduleUpdateChecks(
  check: () => Promise<unknown>,
  onResume: (listener: () => void) => () => void,
  clock: Timers,
): CheckSchedule {
  let stopped = false;
  let cancel = () => {};
  const plan = (least: number, spread: number) => {
    cancel();
    if (!stopped) cancel = clock.after(least + Math.random() * spread, () => void run());
  };
  const checkSoon = () => plan(2000, 3000);
  async function run(): Promise<void> {
    // A check that fails has shown that already.
    await check().catch(() => {});
    plan(60_000, 30_000);
  }
  checkSoon();
  const off = onResume(checkSoon);
  const stop = () => {
    stopped = true;
    cancel();
    off();
  };
  return Object.assign(stop, { checkSoon });
}
