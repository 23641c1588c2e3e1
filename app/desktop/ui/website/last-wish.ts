// What the address bar does for its reader: one thing at a time, and always what they asked for last.
import { failureText } from '../../../page/kit/failure.ts';
import { tellTurned } from '../ground/tell-writing.ts';
import type { AddressState } from './address-state.ts';

/**
 * Carries out a wish, in place of the one before. `run` gives what there is to tell once it has come true, and nothing if
 * it led nowhere. Its signal ends with the wish: then `run` may change nothing any more.
 */
export type Operate = (
  saying: string,
  refused: string,
  run: (signal: AbortSignal) => Promise<string | undefined>,
) => Promise<boolean>;

export interface LastWishParts {
  readonly bar: AddressState;
  say(status: string): void;
  /** Nothing has come of a wish. */
  ledNowhere(): void;
}

export function createLastWish({ bar, say, ledNowhere }: LastWishParts) {
  let wishes = 0;
  let running = new AbortController();

  /** Lets go of what is under way. */
  const abort = () => running.abort();

  /** Its reader wants something else: pages that they asked for before only wait behind their tabs, as for who writes. */
  function overtake(): void {
    wishes++;
    tellTurned();
    abort();
  }

  const operate: Operate = async (saying, refused, run) => {
    overtake();
    const own = new AbortController();
    const { signal } = own;
    const { pinned } = bar;
    running = own;
    let told: string | undefined;
    let why = '';
    signal.addEventListener('abort', () => {
      // Somebody else sits here by now, and the bar is theirs.
      if (!bar.busy) return;
      bar.busy = false;
      if (told === undefined) bar.pinned = pinned;
      // Nothing is under way any more, and whoever let go of it may have nothing to say.
      if (bar.status === saying) bar.status = '';
    });
    bar.busy = true;
    say(saying);
    try {
      told = await run(signal);
    } catch (error) {
      if (!signal.aborted) why = failureText(error, refused);
    }
    if (signal.aborted) return false;
    own.abort();
    if (told === undefined) ledNowhere();
    say(told ?? why);
    return told !== undefined;
  };

  return {
    operate,
    abort,
    overtake,
    /** Tells later whether the bar was asked for nothing since. */
    isLast(): () => boolean {
      const before = wishes;
      return () => wishes === before;
    },
  };
}
