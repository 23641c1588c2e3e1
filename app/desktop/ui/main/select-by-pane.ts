// Ctrl+A outside a field. The browser would select the whole window, with every button in it.

const PARTS = '.dock-pane, .dialog';
const FIELDS =
  'textarea, [contenteditable], input:not([type=checkbox], [type=radio], [type=range], [type=button], [type=submit])';

/** Selects the pane or dialogue that somebody has clicked last: that is all that they mean. */
export function selectByPane(): void {
  let clickedPart: Element | null = null;
  const remember = ({ target }: PointerEvent) => {
    clickedPart = (target as Element).closest(PARTS);
  };
  document.addEventListener('pointerdown', remember, true);
  document.addEventListener('keydown', (event) => {
    const isSelectingAll = (event.ctrlKey || event.metaKey) && !event.altKey && event.key.toLowerCase() === 'a';
    if (!isSelectingAll || (event.target as Element).closest(FIELDS)) return;
    event.preventDefault();
    // Behind an open dialogue, nothing can be reached.
    const isReachable = !document.querySelector(':modal') || clickedPart?.closest(':modal');
    if (isReachable && clickedPart?.checkVisibility()) getSelection()?.selectAllChildren(clickedPart);
  });
}
