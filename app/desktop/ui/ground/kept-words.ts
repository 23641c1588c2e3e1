// What somebody typed and didn't send stands there again when the same form opens, unless a button closed it.
//   keepWords(form, `profile-post:${id}`)      for a dialogue, once its fields are there
//   keepWords(form, 'feedback', (field) => field === 'text')      the rest begins anew
//   keptWords(name)                            for a form that isn't a dialogue of the kit
import { DISMISSED, type OpenDialog } from '../../../page/kit/dialog.ts';
import { makeWayBy } from './around-frame.ts';
import { draftKeptAs, letGo } from './drafts.ts';
import { controlsOf, fieldsIn, fill } from './form-fields.ts';
import { profileNow } from './state.ts';

type Values = ReadonlyMap<string, readonly string[]>;
interface KeptValues {
  readonly values: Values;
  /** What stood there before somebody wrote. */
  readonly before?: Values | undefined;
  /** The draft that has the same words: the next form goes on with it, and makes no second one. */
  readonly draft: string | undefined;
}

const keptForms = new Map<string, KeptValues>();
const MOST = 50;
export interface KeptWords {
  note(form: HTMLElement, isKept?: (field: string) => boolean, before?: Values): void;
  /**
   * The words come back once: anyone who takes them away then has decided. Where another device has written since, its
   * words stay; the drafts still have the others.
   */
  bring(form: HTMLElement): void;
}

/** The words belong to whoever is here now, also when somebody else is here by the time that the form closes. */
export function keptWords(name: string): KeptWords {
  const key = `${profileNow()} ${name}`;
  return {
    note(form, isKept = () => true, before) {
      const values = new Map([...fieldsIn(form)].filter(([field]) => isKept(field)));
      keptForms.delete(key);
      keptForms.set(key, { values, before, draft: form.dataset.draftId });
      const [oldest = ''] = keptForms.keys();
      if (keptForms.size > MOST) keptForms.delete(oldest);
    },
    bring(form) {
      const controls = controlsOf(form);
      // Anyone who may not write just now only reads why.
      if (!controls.length) return;
      const found: KeptValues | undefined = keptForms.get(key) ?? draftKeptAs(name);
      if (!found) return;
      keptForms.delete(key);
      const { values, before, draft } = found;
      const now = fieldsIn(form);
      const isNewer = (field: string) => before?.has(field) === true && `${before.get(field)}` !== `${now.get(field)}`;
      if (draft && ![...values.keys()].some(isNewer)) form.dataset.draftId = draft;
      for (const control of controls) {
        const typed = values.get(control.name);
        if (typed && !isNewer(control.name)) fill(control, typed);
      }
      // The form treats the words as if they were typed just now, so that no stray click closes it.
      form.dispatchEvent(new Event('input'));
    },
  };
}

/** To whom something is open, from the most people to the fewest. */
const OPEN_TO = ['public', 'everyone', 'friends', 'private', 'nobody'];

/** Escape may have meant "no", and nobody looks through all choices again: none comes back that opens more than before. */
function takeBackWiderChoices(form: Element): void {
  for (const choice of form.querySelectorAll('select')) {
    const before = [...choice.options].find(({ defaultSelected }) => defaultSelected)?.value ?? '';
    const now = OPEN_TO.indexOf(choice.value);
    if (now >= 0 && now < OPEN_TO.indexOf(before)) choice.value = before;
  }
}

/**
 * Dismissed by Escape, or because somebody turned to another Second Layer, a dialogue finds its words again. What is on its
 * way by then comes back if it is refused.
 */
export function keepWords(
  { element, signal, dismiss }: Pick<OpenDialog, 'element' | 'signal' | 'dismiss'>,
  name: string,
  isKept?: (field: string) => boolean,
): void {
  const words = keptWords(name);
  const untouched = fieldsIn(element);
  words.bring(element);
  element.addEventListener('make-way', makeWayBy(dismiss), { signal });
  signal.addEventListener('abort', () => {
    const isSent = element.querySelector('[data-held]') !== null;
    if (!isSent) takeBackWiderChoices(element);
    const now = fieldsIn(element);
    // A field that nobody touched isn't kept: its value may be another one when the form opens again.
    const isTyped = (field: string) => `${now.get(field)}` !== `${untouched.get(field)}`;
    const note = () => words.note(element, (field) => isTyped(field) && (isKept?.(field) ?? true), untouched);
    if (isSent) element.addEventListener('refused', note);
    else if (signal.reason !== DISMISSED) letGo(element);
    else if ([...now.keys()].some(isTyped)) note();
  });
}
