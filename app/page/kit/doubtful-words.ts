// A chat may have the cursor only because its page was pressed in a list. Whoever has done that may mean the page, where one
// signs in, and look at the keyboard: until it is known, what they type in the chat reaches nobody, and then it goes.
import type { UnsentWords, UnsentWordsParts } from './unsent-words.ts';

/** Tells whether they mean the chat. Nothing if nobody could find out: then their words wait in the field. */
export type Meant = Promise<boolean | undefined>;

interface Doubt {
  readonly meant: Meant;
  /** Where they type, and what. */
  place: string;
  typed: string;
}

export function createDoubtfulWords(send: UnsentWordsParts['send'], words: () => UnsentWords, changed: () => void) {
  let doubt: Doubt | undefined;

  function takeBack({ place, typed }: Doubt): void {
    const { text } = words().field(place);
    if (typed && text.endsWith(typed)) words().typed(place, text.slice(0, -typed.length));
    changed();
  }

  return {
    begin(meant: Meant): void {
      const own: Doubt = { meant, place: '', typed: '' };
      doubt = own;
      void meant.then((isMeant) => {
        if (doubt !== own) return;
        doubt = undefined;
        if (isMeant === false) takeBack(own);
      });
    },
    /** They press there, and see what they have typed. */
    end(): void {
      doubt = undefined;
    },
    /** To be called before the field's new text is taken. */
    typed(place: string, next: string): void {
      if (!doubt) return;
      const { text } = words().field(place);
      const isSame = place === doubt.place && text.endsWith(doubt.typed);
      const before = isSame ? text.slice(0, text.length - doubt.typed.length) : text;
      Object.assign(doubt, { place, typed: next.startsWith(before) ? next.slice(before.length) : '' });
    },
    async send(...sent: Parameters<typeof send>): Promise<boolean | 'dropped'> {
      const isMeant = doubt ? await doubt.meant : true;
      return isMeant ? send(...sent) : isMeant === false && 'dropped';
    },
  };
}
