/** Whether news would disturb: somebody types, reads a dialogue, or has left something unsaved. */
export function isEditing(content: Element): boolean {
  const { activeElement } = document;
  return (
    document.querySelector('dialog[open]') !== null ||
    content.querySelector('[data-unsaved="true"]') !== null ||
    (content.contains(activeElement) && activeElement?.matches('input, textarea, select') === true)
  );
}
