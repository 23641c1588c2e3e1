// A chat may have the cursor only because its page was pressed in a list. Whoever has done that may mean the page, where one
// signs in, and look at the keyboard. Until it is known, what they type stays in the chat's field, and Enter only begins a
// line; then their words go out, or are gone.
import { t } from '../texts.ts';
import { toast } from './toast.ts';
import type { UnsentWords } from './unsent-words.ts';

/** Tells whether they mean the chat. Nothing if nobody could find out: then their words wait in the field. */
export type Meant = Promise<boolean | undefined>;

/** The texts of the field. */
interface Doubt {
  place: string;
  before: string;
  typed?: string;
  entered?: string;
}

/** `stayed` tells of words that somebody wanted to send, and that still stand in their field. */
export function createDoubtfulWords(words: UnsentWords, changed: () => void, stayed: (place: string) => void) {
  let doubt: Doubt | undefined;

  function settle({ place, before, typed, entered }: Doubt, isMeant: boolean | undefined): void {
    const { text } = words.field(place);
    if (isMeant && text === entered) {
      words.typed(place, text.trimEnd());
      words.submit(place);
    } else if (isMeant === undefined && text === entered && text.trim()) stayed(place);
    else if (isMeant === false && text === typed) {
      words.typed(place, before);
      toast(t('Diese Webseite fragt nach einer Anmeldung. Was du eben getippt hast, hat der Chat nicht behalten.'));
    }
    changed();
  }

  return {
    /** Somebody asks for the cursor. Without doubt, they mean the chat. */
    begin(meant?: Meant): void {
      const own: Doubt = { place: '', before: '' };
      doubt = meant && own;
      void meant?.then((isMeant) => {
        if (doubt === own) doubt = undefined;
        if (own.place) settle(own, isMeant);
      });
    },
    /** They press there, and see what they have typed: it is theirs. */
    end(): void {
      if (doubt) doubt.place = '';
      doubt = undefined;
    },
    /** To be called before the field's new text is taken. */
    typed(place: string, next: string): void {
      if (!doubt) return;
      if (place !== doubt.place) Object.assign(doubt, { place, before: words.field(place).text });
      doubt.typed = next;
    },
    /** Whether the words that somebody wants to send have to wait. */
    holds(place: string): boolean {
      if (!doubt) return false;
      if (words.field(place).text.trim()) document.execCommand('insertText', false, '\n');
      Object.assign(doubt, { place, entered: words.field(place).text });
      return true;
    },
  };
}
