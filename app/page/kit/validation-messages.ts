// Validation messages in the page's language. The browser says at the field itself what is missing there, but in its
// own language, unless the form has this:
//   html`<form @invalid=${translateValidation} …>`
import { complaint, type Field } from './sending.ts';

export const translateValidation = {
  // The event doesn't bubble.
  capture: true,
  handleEvent({ target }: Event): void {
    const field = target as Field;
    // Our message from before would count as a fault of its own.
    const forget = () => field.setCustomValidity('');
    forget();
    if (field.validity.valid) return;
    field.setCustomValidity(complaint(field));
    field.addEventListener('input', forget, { once: true });
  },
};
