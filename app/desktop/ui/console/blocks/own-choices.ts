// After a conflict nobody chooses twice: the dialogue opens anew with what holds now, and what its reader had changed is
// set in it again, marked as not saved.
//   reload: withOwnChoices(async () => {
//     const newest = await page.ask('…', {});
//     return () => editTariff(page, newest);          nothing where the newest state didn't come
//   })
import type { Edit, EditContent } from './dialogs.ts';
import { type Control, controlsIn, isTyped } from './follow.ts';

interface Choice {
  readonly name: string;
  readonly value: string;
  /** Whether a tick or a radio button was set. */
  readonly checked?: boolean;
}

/** Secrets are left out: they are typed anew. */
const isKept = (control: Control) => control.name !== '' && !control.disabled && control.type !== 'password';
const isTick = (control: Control): control is HTMLInputElement =>
  control.type === 'checkbox' || control.type === 'radio';

function choiceOf(control: Control): Choice {
  const { name, value } = control;
  return isTick(control) ? { name, value, checked: control.checked } : { name, value };
}

/** Sets one choice in the new dialogue, and leaves out what is no longer offered. */
function setAgain(place: Element, { name, value, checked }: Choice): void {
  const control = controlsIn(place)
    .filter(isKept)
    .find((each) => each.name === name && (checked === undefined || each.value === value));
  if (!control) return;
  if (checked === undefined) control.value = value;
  else (control as HTMLInputElement).checked = checked;
  for (const type of ['input', 'change']) control.dispatchEvent(new Event(type, { bubbles: true }));
}

function markUnsaved(place: Element): void {
  for (const control of controlsIn(place).filter(isKept)) {
    control.closest('label')?.toggleAttribute('data-unsaved', isTyped(control));
  }
}

export const withOwnChoices = (
  load: () => Promise<(() => Edit | undefined) | undefined>,
): NonNullable<EditContent['reload']> => ({
  label: 'Aktuellen Stand laden',
  async run({ element, close }) {
    const open = await load();
    if (!open) return;
    const own = controlsIn(element)
      .filter((control) => isKept(control) && isTyped(control))
      .map(choiceOf);
    close();
    const edit = open();
    if (!edit || own.length === 0) return;
    for (const choice of own) setAgain(edit.element, choice);
    markUnsaved(edit.element);
    edit.element.addEventListener('input', () => markUnsaved(edit.element), { signal: edit.signal });
    edit.say('Das ist der aktuelle Stand. Deine Änderungen sind wieder eingetragen, aber noch nicht gespeichert.');
  },
});
