// Whoever has asked for a chat looks at the keyboard, and may type before its field is there. Their words wait for it.
//   const wish = wishToWrite(place, keep);     at the press
//   await …
//   wish.give(field);                          the cursor comes
//   wish.typed?.()                             gives the words, for whoever draws that field
// Whoever presses for the same place once more goes on in the middle of a word. `keep` gets the words of somebody who has
// turned to something else.
import { isLetter } from './blind-keys.ts';
import { type CursorWish, takesWords, wishForCursor } from './cursor.ts';

/** Milliseconds after the last letter. Whoever still sees no field by then has looked up. */
const PATIENCE = 10_000;

interface Held {
  readonly place: string;
  /** Gives the words, and holds no more. */
  end(): string;
  leave(): void;
}
/** There is only one writer. */
let held: Held | undefined;
/** The place that they have asked for last. */
let wanted = '';

/** The words for this place. Those for another one stay there. */
function take(place: string): string {
  if (held?.place === place) return held.end();
  held?.leave();
  return '';
}

export function wishToWrite(place: string, keep: (words: string) => void): CursorWish {
  const wish = wishForCursor();
  const over = new AbortController();
  let words = take(place);
  let patience = setTimeout(leave, PATIENCE);
  const own: Held = { place, end, leave };
  [held, wanted] = [own, place];
  // Whoever chooses one place after another by keyboard writes in the last.
  const stands = () => wish.stands() && wanted === place;

  function end(): string {
    clearTimeout(patience);
    over.abort();
    held = undefined;
    return words;
  }
  function leave(): void {
    if (held !== own) return;
    end();
    if (words.trim()) keep(words);
  }
  function hold(event: KeyboardEvent): void {
    const { key } = event;
    const at = (selector: string) => document.activeElement?.matches(selector) === true;
    const mayPress = (key === 'Enter' || key === ' ') && at('button, a, summary');
    // Among words they press nothing, after whatever pause: `blind-keys.ts` sees to the shorter ones.
    if (mayPress && words && stands()) event.preventDefault();
    // The field of a form that is on its way takes no letters.
    if (!stands() || (takesWords() && !at('[readonly]'))) leave();
    else if (mayPress && !event.defaultPrevented) return;
    else if (key === 'Backspace') words = words.slice(0, -1);
    else if (key === 'Enter') words += '\n';
    else if (isLetter(event)) words += key;
    if (held !== own) return;
    clearTimeout(patience);
    patience = setTimeout(leave, PATIENCE);
  }
  const listening = { capture: true, signal: over.signal };
  document.addEventListener('keydown', hold, listening);
  // What was pressed may ask for the same place, and then it holds them.
  document.addEventListener('click', ({ detail }) => detail > 1 || setTimeout(leave), listening);
  window.addEventListener('pagehide', leave, listening);
  return {
    ...wish,
    stands,
    give: (element, options) => (stands() ? wish.give(element, options) : undefined),
    typed: () => take(place),
  };
}
