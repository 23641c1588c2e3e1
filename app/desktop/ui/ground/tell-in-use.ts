// A window that could go, or show another page, by itself tells as long as somebody writes in it.
import { request } from './bridge.ts';
import { isEditing } from './editing.ts';
import { onState } from './state.ts';

export function tellInUse(): void {
  let told: boolean | undefined;
  function tell(): void {
    const now = isEditing();
    if (now === told) return;
    told = now;
    void request('in-use', now).catch(() => {});
  }
  // The cursor is in its next field only after it has left the last one, and a composer is empty once that is drawn.
  const soon = () => setTimeout(tell);
  for (const type of ['input', 'focusin', 'focusout']) document.addEventListener(type, soon);
  for (const type of ['focus', 'blur']) window.addEventListener(type, soon);
  onState(soon);
  tell();
}
