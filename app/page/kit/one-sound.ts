// Of two voices at once nobody understands a word: what begins to play ends what played before, also in a frame.
import { hearEverywhere, reachableFrames } from './reachable-frames.ts';

/** Pauses all that plays on this page and in its frames. */
export function hush(exceptFor?: EventTarget | null): void {
  for (const { document } of [window, ...reachableFrames()]) {
    for (const medium of document.querySelectorAll<HTMLMediaElement>('audio, video')) {
      if (medium !== exceptFor) medium.pause();
    }
  }
}

export const playOneAtATime = (): void => hearEverywhere(['play'], ({ target }) => hush(target));
