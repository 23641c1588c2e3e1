import { timers } from '../time/timers.ts';

/** Whoever always clicks twice does it within this time, in milliseconds. */
const DOUBLE_CLICK = 500;

/** A double click on a link opens one tab: the second click gets the answer to the first. */
export function openOnce(open: (target: string) => Promise<void>, clock = timers): (target: string) => Promise<void> {
  const opening = new Map<string, Promise<void>>();
  return (target) => {
    const opened = opening.get(target) ?? open(target);
    if (!opening.has(target)) clock.after(DOUBLE_CLICK, () => opening.delete(target));
    opening.set(target, opened);
    return opened;
  };
}
