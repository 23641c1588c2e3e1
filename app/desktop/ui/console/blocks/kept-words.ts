// What was written in a dialogue and not sent stands there again when the same one opens for the same thing, however it
// was closed: after a conflict, people are told to close it. Only texts of several lines are kept: no secret is among
// them, and all else shows what holds now.
//   const words = keepWords(dialog.element, row.id)      once its fields are there
//   words.forget()                                       once they are saved

import { isSecret, outlast } from './outlasting.ts';

export interface Words {
  /** What stood in the field before somebody typed. */
  readonly given: string;
  readonly typed: string;
}

/** Words by dialogue and field. They all belong to one person: whoever signs in as somebody else gets a new page. */
const wordsByDialog = new Map<string, Map<string, Words>>();

outlast('dialogues', {
  written() {
    const all = Array.from(wordsByDialog, ([key, words]) => {
      const typed = [...words].filter(([name, { given, typed }]) => typed !== given && !isSecret(name));
      return [key, typed] as const;
    }).filter(([, words]) => words.length > 0);
    return all.length > 0 ? all : undefined;
  },
  bring(all) {
    for (const [key, words] of all) if (!wordsByDialog.get(key)?.size) wordsByDialog.set(key, new Map(words));
  },
});

/** Joins kept words with what holds now: what others have saved meanwhile stays, with the new words below it. */
export function joined({ given, typed }: Words, now: string): string {
  if (now === given) return typed || now;
  const added = (typed.startsWith(given) ? typed.slice(given.length) : typed).trim();
  // The words may have been saved, and only the answer was lost.
  return now.includes(added) ? now : `${now}\n${added}`.trim();
}

export interface KeptWords {
  /** Whether unsent words stand in the dialogue: they look as if they were saved, so it has to say that they aren't. */
  readonly cameBack: boolean;
  forget(): void;
}

export function keepWords(element: HTMLElement, about: string): KeptWords {
  const key = `${element.ariaLabel} ${about}`;
  const words = wordsByDialog.get(key) ?? new Map<string, Words>();
  wordsByDialog.set(key, words);
  let cameBack = false;
  for (const field of element.querySelectorAll('textarea')) {
    const { name, value: given } = field;
    const left = words.get(name);
    if (left) field.value = joined(left, given);
    cameBack ||= field.value !== given;
    field.addEventListener('input', () => words.set(name, { given, typed: field.value }));
  }
  return { cameBack, forget: () => words.clear() };
}
