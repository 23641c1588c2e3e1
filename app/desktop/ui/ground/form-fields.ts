// What stands in the fields of a form, by their names.

type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** These fields are never kept: passwords are secret, files can't be put back, and nobody typed a hidden value. */
const NEVER = ['hidden', 'file', 'password'];

export const controlsOf = (form: Element) =>
  [...form.querySelectorAll<Control>('input, textarea, select')].filter(
    // A disabled field holds what was sent already.
    ({ name, type, disabled }) => name && !disabled && !NEVER.includes(type),
  );

function valuesOf(control: Control): readonly string[] {
  if (control instanceof HTMLSelectElement) return [...control.selectedOptions].map(({ value }) => value);
  const isChosen = control instanceof HTMLInputElement && /checkbox|radio/.test(control.type);
  return isChosen && !control.checked ? [] : [control.value];
}
export function fill(control: Control, values: readonly string[]): void {
  if (control instanceof HTMLSelectElement) {
    for (const option of control.options) option.selected = values.includes(option.value);
  } else if (control instanceof HTMLInputElement && /checkbox|radio/.test(control.type)) {
    control.checked = values.includes(control.value);
  } else control.value = values[0] ?? '';
}

export const fieldsIn = (form: Element): ReadonlyMap<string, readonly string[]> =>
  new Map(
    Array.from(
      Map.groupBy(controlsOf(form), ({ name }) => name),
      ([field, all]) => [field, all.flatMap(valuesOf)],
    ),
  );

/** Whether somebody has written or chosen something in the form. */
export const isTouched = (form: Element): boolean =>
  controlsOf(form).some((control) => {
    if (control instanceof HTMLSelectElement) return false;
    const isChosen = control instanceof HTMLInputElement && /checkbox|radio/.test(control.type);
    return isChosen ? control.checked !== control.defaultChecked : control.value !== control.defaultValue;
  });
