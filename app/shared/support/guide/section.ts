// A section of the user guide. The pages, the help assistant's topics and its answers are all made of it.
//
// `[…]` names a button, a field or a menu entry of the app by its German text; each language shows its own form, and one
// that the app doesn't have fails the build. `*…*` are words of the browser extension, in the language of the sentence.
import type { Language } from '../../texts/language.ts';

export interface GuideWords {
  readonly title: string;
  /**
   * What the subject is good for, in a sentence or two. Answers put the reader's name before it: it begins with no
   * other.
   */
  readonly lead: string;
  /** Questions as people ask them, also in words that stand nowhere else in the section. */
  readonly questions: readonly string[];
  readonly steps: readonly string[];
  readonly notes?: readonly string[];
}

export interface GuideSection extends Readonly<Record<Language, GuideWords>> {
  /** Links of the app, of messages and of answers lead to this id: it stays. */
  readonly id: string;
  /** The topic that it belongs to; without one, it is a topic itself. */
  readonly under?: string;
}
