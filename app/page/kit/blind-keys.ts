// Buttons take no letters: whoever types at one looks at the keyboard, and means something else.

/** Milliseconds between two keys of somebody who writes. */
const PAUSE = 1500;

export const isLetter = (event: KeyboardEvent): boolean =>
  event.key.length === 1 && (!(event.ctrlKey || event.metaKey || event.altKey) || event.getModifierState('AltGraph'));

/** Runs once for each page: neither the blanks among such words nor the Enter behind them press anything. */
export function ignoreBlindKeys(): void {
  let wordsUntil = 0;
  const hear = (event: KeyboardEvent) => {
    if (!(event.target as Element).matches('button, a, summary')) return;
    const presses = event.key === 'Enter' || event.key === ' ';
    if (presses && performance.now() < wordsUntil) event.preventDefault();
    // The next one is meant for the button.
    if (event.key === 'Enter') wordsUntil = 0;
    else if (!presses && isLetter(event)) wordsUntil = performance.now() + PAUSE;
  };
  window.addEventListener('keydown', hear, true);
}
