// The way back and forward on a website, as the browser's own buttons go it. They pass over pages that led on before their
// reader did anything there, such as those in the middle of a sign-in: back there, one would be led on again, for ever.
import { createSerialQueue } from '../../app/shared/serial-queue.ts';
import type { DevTools } from './devtools-pipe.ts';
import type { Command } from './page-objects.ts';
import { within } from './view-pictures.ts';

/** The arrow that does the same as the button, together with Alt. */
const KEYS = { '-1': 37, 1: 39 };

/**
 * Nobody can press the buttons of an unseen window, but its keys go the same way. They are pressed on an empty page
 * `beside` the website, in the same window: the website's own page may hang, and would take a key for its reader's.
 */
export function createHistoryButtons(devtools: DevTools, page: Command, target: string, beside: string) {
  const inTurn = createSerialQueue();
  let moves = 0;
  devtools.on('Page.frameStartedNavigating', ({ navigationType }) => {
    if (/^history/i.test(navigationType)) moves++;
  });
  return (steps: -1 | 1): Promise<void> =>
    inTurn(async () => {
      const { windowId } = await devtools.send('Browser.getWindowForTarget', { targetId: target });
      const turn = (windowState: string) =>
        devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
      const movesBefore = moves;
      // A minimised window has no keys of its own.
      await turn('normal');
      const key = { windowsVirtualKeyCode: KEYS[steps], nativeVirtualKeyCode: KEYS[steps], modifiers: 1 };
      await within(devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...key }, beside));
      await turn('minimized');
      // Whether the browser moves is told before it answers the next question.
      if (moves !== movesBefore) return;
      const { currentIndex, entries } = await page('Page.getNavigationHistory');
      const next = entries[currentIndex + steps];
      // All pages there led on by themselves. One too many is better than none.
      if (next) await page('Page.navigateToHistoryEntry', { entryId: next.id });
    });
}
