/**
 * A field is wrong once its form says so. The browser has its own view of that, and nobody sees it: screen readers called
 * an address wrong from its first letter on, and a date before anything was typed.
 */
export function onlyMarkedFieldsAreWrong(): void {
  const judge = ({ target: field }: Event) => {
    if (!(field instanceof Element) || !field.matches('input, textarea, select')) return;
    if (!field.hasAttribute('aria-invalid')) field.ariaInvalid = 'false';
  };
  // A mark goes with the next letter.
  for (const type of ['focusin', 'input']) document.addEventListener(type, judge);
}
