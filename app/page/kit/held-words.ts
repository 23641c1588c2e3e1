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
  held = own;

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
    const { key, defaultPrevented } = event;
    const at = (selector: string) => document.activeElement?.matches(selector) === true;
    // Among words, these press nothing: `blind-keys.ts` has seen to that.
    const isPress = (key === 'Enter' || key === ' ') && !defaultPrevented && at('button, a, summary');
    // The field of a form that is on its way takes no letters.
    if (!wish.stands() || (takesWords() && !at('[readonly]'))) leave();
    else if (key === 'Backspace') words = words.slice(0, -1);
    else if (key === 'Enter' && !isPress) words += '\n';
    else if (isLetter(event) && !isPress) words += key;
    if (held !== own) return;
    clearTimeout(patience);
    patience = setTimeout(leave, PATIENCE);
  }
  const listening = { capture: true, signal: over.signal };
  document.addEventListener('keydown', hold, listening);
  // What was pressed may ask for the same place, and then it holds them.
  document.addEventListener('click', ({ detail }) => detail > 1 || setTimeout(leave), listening);
  window.addEventListener('pagehide', leave, listening);
  return { ...wish, typed: () => take(place) };
}
