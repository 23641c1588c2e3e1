// A chat may have the cursor only because its page was pressed in a list. Whoever has done that may mean the page, where one
// signs in, and look at the keyboard: until it is known, what they type there reaches nobody, and then it may be gone.
import { t } from '../texts.ts';
import { toast } from './toast.ts';
import type { UnsentWords } from './unsent-words.ts';

/** Tells whether they mean the chat. Nothing if nobody will know: then their words come back to its field. */
export type Meant = Promise<boolean | undefined>;

interface Doubt {
  readonly meant: Meant;
  place: string;
  /** What they have typed that still stands in the field. Nothing before the first letter. */
  typed?: string;
  isRefused?: boolean;
}

/** `leave` takes the cursor out of the field, if it is there. */
export function createDoubtfulWords(words: () => UnsentWords, leave: () => void) {
  let doubt: Doubt | undefined;

  function refuse(own: Doubt): void {
    own.isRefused = true;
    const { place, typed } = own;
    if (typed && words().field(place).text === typed) words().typed(place, '');
    if (typed !== undefined)
      toast(t('Diese Webseite fragt nach einer Anmeldung. Was du eben getippt hast, hat der Chat nicht behalten.'));
    leave();
  }

  return {
    /** They have asked for the cursor. */
    begin(meant?: Meant): void {
      const own: Doubt | undefined = meant && { meant, place: '' };
      doubt = own;
      void meant?.then((isMeant) => {
        if (doubt !== own || !own) return;
        if (isMeant === false) refuse(own);
        else doubt = undefined;
      });
    },
    /** Whether they get the cursor. Half a sentence that stands there says that they mean the chat. */
    takes(text: string): boolean {
      if (text.trim()) doubt = undefined;
      return !doubt?.isRefused;
    },
    /** They press there, and see what they have typed: it is theirs. */
    end(): void {
      doubt = undefined;
    },
    typed(place: string, text: string): void {
      if (doubt) Object.assign(doubt, { place, typed: text });
    },
    /** For words that are on their way. */
    isMeant: (): Meant | undefined => doubt?.meant,
  };
}
